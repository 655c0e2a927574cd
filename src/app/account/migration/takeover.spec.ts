import { TestBed } from '@angular/core/testing';
import { HttpFailure } from '#platform/network/http';
import { AuthService } from '#core/accounts/auth.service';
import { VendorSignIn } from '#core/accounts/vendor-sign-in.service';
import { InvitationService } from '#core/homes/invitation.service';
import { TycoFunctions } from '#core/homes/tyco-functions';
import { FirebaseService } from '#core/records/firebase.service';
import { emptyAccount } from '#core/records/records';
import { VendorModals } from '#core/signed-in/vendor-modals';
import { frame, settle, told } from '#testing/page';
import { Takeover, type Outcome } from './takeover.ts';

const refusal = (words: string) => new HttpFailure('The panel was not changed', 200, words);
const NO_REPLY = new HttpFailure('No connection', 0);
const NOT_YOURS = Object.assign(new Error('Missing or insufficient permissions'), { code: 'permission-denied' });

const older = { email: 'olav@example.com', firstName: 'Olav', lastName: 'Moe', address: { zipcode: '0155', country: 'Norway', street: 'Storgata 1' } };
const farm = { panelId: 'f4a310', panelName: 'Farm', userCode: '4711', distributor: 'North Alarm' };

/** What each step does, in the order in which they have to come. `fails` holds the failure of a step. */
function surroundings(fails: Record<string, unknown> = {}) {
  const steps: string[] = [];
  const written: Record<string, object> = {};
  const step = async <T>(name: string, result?: T): Promise<T> => {
    steps.push(name);
    if (name in fails) throw fails[name];
    return result as T;
  };
  const record = (name: string) => (fields: object) => {
    written[name] = fields;
    return step(name, 'new-id');
  };
  TestBed.configureTestingModule({
    providers: [
      ...frame(),
      Takeover,
      { provide: AuthService, useValue: { currentUser: async () => (fails['signed out'] ? null : { uid: 'olav' }) } },
      {
        provide: FirebaseService,
        useValue: {
          getDistributorByName: () =>
            step('distributor', fails['no server'] ? { id: 'north', name: 'North Alarm' } : { id: 'north', name: 'North Alarm', ipmp: { address: 'pm9' } }),
          getCustomerByEmail: () => step('customer'),
          addCustomer: record('add customer'),
          addSystem: record('add system'),
          addSystemStat: record('add statistics'),
        },
      },
      {
        provide: InvitationService,
        useValue: {
          findOwnSystem: () => step('look up', fails['is there'] ? { id: 'farm' } : undefined),
        },
      },
      {
        provide: TycoFunctions,
        useValue: {
          getServerVersions: () => step('versions', ['8.0', '9.0']),
          call: (action: string) => step(action, { status: fails[`${action} says`] ?? 'success' }),
          installZWave: () => step('Z-Wave'),
        },
      },
      {
        provide: VendorSignIn,
        useValue: { userTokenOf: async () => (fails['no account'] ? undefined : 'token'), tyco: async () => ({ failure: 'refused' }) },
      },
      { provide: VendorModals, useValue: { openTycoAuth: () => step('ask for the account') } },
    ],
  });
  return { steps, written };
}

const takeOver = async (isAgain = false): Promise<Outcome> => {
  const outcome = await TestBed.inject(Takeover).takeOver(farm, { ...emptyAccount(), uid: 'olav' }, older, isAgain);
  await settle();
  return outcome;
};

it('changes the panel only after all else has been tried, and writes its record last', async () => {
  const { steps, written } = surroundings();
  expect(await takeOver()).toEqual({ result: 'done' });
  expect(steps).toEqual(
    ['look up', 'distributor', 'versions', 'customer', 'add customer'].concat(
      ['PROVIDE_CONFIG', 'CLEAR_ALL_USER_SLOTS', 'CREATE_SLOTS_FOR_USERS', 'ADD_USER_TO_PANEL'],
      ['look up', 'add system', 'add statistics', 'Z-Wave'],
    ),
  );
  expect(written['add system']).toMatchObject({
    serialNumber: 'F4A310',
    serialNumberSearchField: ['f', 'f4', 'f4a', 'f4a3', 'f4a31', 'f4a310'],
    oIds: ['north', '', '', 'new-id'],
    cName: 'Olav Moe',
    location: null,
    users: [{ email: 'olav@example.com', userCode: '4711', userSlot: 0, owner: true, partitions: [0, 1, 2] }],
  });
  expect(written['add statistics']).toMatchObject({ panelId: 'F4A310', address: '0155 Norway  Storgata 1' });
  expect(JSON.stringify(told().log)).not.toContain('4711');
});

it.each<[what: string, fails: Record<string, unknown>, outcome: Outcome, last: string]>([
  ['a look-up without an answer', { 'look up': NO_REPLY }, { result: 'failed', text: 'FAILED_CONNECT' }, 'look up'],
  ["somebody else's system", { 'look up': NOT_YOURS }, { result: 'exists' }, 'look up'],
  ['the end of the sign-in', { 'look up': NOT_YOURS, 'signed out': true }, { result: 'failed', text: 'SOMETHING_WRONG' }, 'look up'],
  ['a distributor without a server', { 'no server': true }, { result: 'failed', text: 'NO_DISTRIBUTOR_NAME' }, 'distributor'],
  ['a customer who cannot be written', { 'add customer': NO_REPLY }, { result: 'failed', text: 'FAILED_CONNECT' }, 'add customer'],
  ['nobody at the server', { 'no account': true }, { result: 'cancelled' }, 'ask for the account'],
  ['an unknown panel', { PROVIDE_CONFIG: refusal('getUntId') }, { result: 'failed', text: 'SYS_NOT_FOUND_ON_SERVER' }, 'PROVIDE_CONFIG'],
  [
    'a panel that keeps its codes',
    { CLEAR_ALL_USER_SLOTS: refusal('waitForConfigApply') },
    { result: 'failed', text: 'SYS_CONFIG_FAILED' },
    'CLEAR_ALL_USER_SLOTS',
  ],
  [
    'one that keeps them, and says so without an error',
    { 'CLEAR_ALL_USER_SLOTS says': 'waitForConfigApply' },
    { result: 'failed', text: 'SYS_CONFIG_FAILED' },
    'CLEAR_ALL_USER_SLOTS',
  ],
  ['one that does not tell', { CLEAR_ALL_USER_SLOTS: NO_REPLY }, { result: 'failed', text: 'FAILED_CONNECT', codes: 'unsure' }, 'CLEAR_ALL_USER_SLOTS'],
  [
    'a code that is taken',
    { CREATE_SLOTS_FOR_USERS: refusal('Failed to upload user slot configuration') },
    { result: 'code-taken', text: 'SYS_MIGRATION_FAIL', codes: 'gone' },
    'CREATE_SLOTS_FOR_USERS',
  ],
  ['another refusal', { CREATE_SLOTS_FOR_USERS: refusal('?') }, { result: 'failed', text: 'SYS_MIGRATION_FAIL', codes: 'gone' }, 'CREATE_SLOTS_FOR_USERS'],
  ['an owner who is not bound', { ADD_USER_TO_PANEL: NO_REPLY }, { result: 'failed', text: 'SYS_MIGRATION_FAIL', codes: 'new' }, 'ADD_USER_TO_PANEL'],
  ['a record that is refused', { 'add system': NOT_YOURS }, { result: 'failed', text: 'SYS_MIGRATION_FAIL', codes: 'new' }, 'add system'],
  ['no Z-Wave gateway', { 'Z-Wave': NO_REPLY }, { result: 'done' }, 'Z-Wave'],
])('stops there, and knows which codes the panel has: %s', async (_, fails, outcome, last) => {
  const { steps } = surroundings(fails);
  expect(await takeOver()).toEqual(outcome);
  expect(steps.at(-1)).toBe(last);
});

it('leaves a known system alone, unless an earlier try was interrupted: then only the rest is done', async () => {
  const { steps } = surroundings({ 'is there': true });
  expect(await takeOver()).toEqual({ result: 'exists' });
  steps.length = 0;
  expect(await takeOver(true)).toEqual({ result: 'done' });
  expect(steps).toEqual(['look up', 'distributor', 'versions', 'customer', 'add customer', 'add statistics', 'Z-Wave']);
});
