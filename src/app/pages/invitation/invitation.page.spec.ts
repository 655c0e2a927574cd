import { BackendAuth } from '#platform/network/backend-auth';
import { Documents, type Query } from '#platform/network/documents';
import { Http, HttpFailure } from '#platform/network/http';
import { Scanner } from '#platform/phone/scanner';
import { VendorSignIn } from '#core/accounts/vendor-sign-in.service';
import { emptyAccount, type InvitationRecord, type SystemRecord } from '#core/records/records';
import { Navigation } from '#core/screen/navigation';
import { VendorModals } from '#core/signed-in/vendor-modals';
import { SdkService } from '#sdk/sdk.service';
import { click, enterPage, find, settle, told, type } from '#testing/page';
import { InvitationPage } from './invitation.page.ts';

const KARI = { ...emptyAccount(), uid: 'kari', email: 'kari@example.com', firstname: 'Kari', lastname: 'Lund', firebasePassword: 'same' };
const ANNA = { email: 'anna@example.com', emailStatus: 'Active', owner: true, userCode: '1111' } as const;
const invited = { email: KARI.email, emailStatus: 'Pending', userCode: '2345', owner: false } as const;

const systemOf = (id: string, fields: Partial<SystemRecord>): SystemRecord => ({
  id,
  serialNumber: id.toUpperCase(),
  contractState: 'Accepted',
  oIds: ['north', '', '', ''],
  users: [invited, ANNA],
  activeUsers: [ANNA.email],
  ...fields,
});
const invitationOf = (panelId: string, pin: string, fields: Partial<InvitationRecord>): InvitationRecord => ({
  email: KARI.email,
  pin,
  token: `code of ${panelId}`,
  expired: new Date(Date.now() + 60_000).toISOString(),
  panelId,
  vendor: 'crow',
  serialNumber: panelId.toUpperCase(),
  ...fields,
});

// ── The backend and the vendors' clouds: each step may fail once, and nothing happens twice ──

let records: Record<string, Record<string, object>>;
let failing: string[];
let done: string[];
const step = (name: string) => {
  done.push(name);
  if (!failing.includes(name)) return;
  failing = failing.filter(other => other !== name);
  throw new HttpFailure('Refused with 500', 500, { detail: 'Out of order' });
};
const refuse = (error: unknown) => {
  throw new HttpFailure('Refused with 400', 400, error);
};

const documents = {
  find: async (collection: string, { where = [] }: Query) => {
    step(`find ${collection}`);
    const fits = (record: object) =>
      where.every(([field, comparison, value]) => {
        const actual = (record as Record<string, unknown>)[field];
        return comparison === '>=' ? String(actual) >= String(value) : actual === value;
      });
    return Object.values(records[collection] ?? {}).filter(fits);
  },
  get: async (collection: string, id: string) => {
    step(`get ${collection}`);
    return records[collection]?.[id];
  },
  change: async (collection: string, id: string, edit: (record?: object) => object) => {
    const changed = edit(records[collection]?.[id]);
    step(`change ${collection}`);
    records[collection]![id] = changed;
  },
};

let crowPanels: string[];
let slots: number[];
const sdk = {
  addPanel: async ({ body }: { body: { control_panel: { mac: string } } }) => {
    step('addPanel');
    if (crowPanels.includes(body.control_panel.mac)) refuse({ control_panel: { mac: ['This panel already exists in your account.'] } });
    crowPanels.push(body.control_panel.mac);
    step('answer of addPanel');
  },
  getPanelById: async ({ control_panel_mac }: { control_panel_mac: string }) => crowPanels.find(mac => mac === control_panel_mac) ?? refuse('Not found.'),
  updatePanelName: async () => step('rename'),
  updateTycoPanelName: async () => step('rename'),
};
const http = {
  send: async ({ body }: { body: { json: { action: string; slotId: number } } }) => {
    const { action, slotId } = body.json;
    step(action);
    if (slots.includes(slotId)) return { data: null, error: 'Already linked' };
    slots.push(slotId);
    return { data: { status: 'success' }, error: null };
  },
};
const signIn = { crow: vi.fn(), tyco: vi.fn(), hub: vi.fn() };
const modals = { openCrowAuth: vi.fn(), openTycoAuth: vi.fn(), openAjaxAuth: vi.fn() };
const scan = vi.fn();
const toRoot = vi.fn();

beforeEach(() => {
  localStorage.setItem('app.user', JSON.stringify(KARI));
  sessionStorage.setItem('signed-in', KARI.uid);
  [failing, done, crowPanels, slots] = [[], [], [], []];
  for (const mock of [...Object.values(signIn), ...Object.values(modals), scan, toRoot]) mock.mockReset();
  signIn.crow.mockResolvedValue({ token: 'C' });
  signIn.tyco.mockResolvedValue({ token: 'P' });
  const server = { vendorName: 'TYCO', serverUrl: 'pm.example.com' };
  records = {
    Authentications_v2: { kari: KARI },
    Customers: {},
    Systems: {
      home: systemOf('home', { vendorName: 'CROW', mac: '00:1D:94:06:1A:01', remoteAccessPw: '123456' }),
      cabin: systemOf('cabin', { ...server, serverVersions: ['4.0', '9.0', '8.0'] }),
      workshop: systemOf('workshop', { ...server, serverVersions: ['3.0', '4.0'] }),
      farm: systemOf('farm', { ...server, serverVersions: [] }),
    },
    Invitations: {
      home: invitationOf('home', '100001', {}),
      cabin: invitationOf('cabin', '100002', { vendor: 'Tyco', tycoPanelId: 'CABIN', slotId: 0 }),
      workshop: invitationOf('workshop', '100003', { vendor: 'TYCO', tycoPanelId: 'WORKSHOP', slotId: 1 }),
      farm: invitationOf('farm', '100004', { vendor: 'tyco' }),
    },
  };
});

let page: HTMLElement;
async function enter(): Promise<void> {
  page = await enterPage(InvitationPage, {
    providers: [
      { provide: BackendAuth, useValue: { idToken: async () => ({ token: 'ID' }) } },
      { provide: Documents, useValue: documents },
      { provide: Http, useValue: http },
      { provide: Navigation, useValue: { toRoot } },
      { provide: Scanner, useValue: { scan } },
      { provide: SdkService, useValue: sdk },
      { provide: VendorModals, useValue: modals },
      { provide: VendorSignIn, useValue: signIn },
    ],
  });
}

async function typePin(pin: string): Promise<void> {
  await type(page, 'ion-input', pin);
  find(page, 'form').dispatchEvent(new Event('submit'));
  await settle();
}

const isAsked = () => !!document.querySelector('ion-modal:not(.overlay-hidden) app-panel-name');
const isBusy = () => !!page.querySelector('ion-spinner');
const until = (isSo: () => boolean) => vi.waitFor(() => expect(isSo()).toBe(true), { timeout: 4000 });

/** Types the PIN and, when it comes to that, a name. */
async function join(pin: string): Promise<void> {
  await typePin(pin);
  await until(() => isAsked() || !isBusy());
  if (!isAsked()) return;
  await type(document.body, 'app-panel-name ion-input', 'Berg');
  find(document.body, 'app-panel-name form').dispatchEvent(new Event('submit'));
  await until(() => !isAsked() && !isBusy());
}
const system = (id: string) => records['Systems']![id] as SystemRecord;
const joined = { ...invited, emailStatus: 'Active', id: 'kari', firstname: 'Kari', lastname: 'Lund', panelName: 'Berg' };
const WELCOME = 'The user has successfully added to the system.<br>Your user code is: <b>2345</b>';

describe.each([
  ['home', '100001', ['find Invitations', 'get Systems', 'find Customers', 'addPanel', 'change Systems'], [ANNA.email]],
  ['cabin', '100002', ['find Customers', 'ADD_USER_TO_PANEL', 'change Systems'], [ANNA.email, KARI.email]],
  ['workshop', '100003', ['change Systems'], [ANNA.email, KARI.email]],
])('joining %s', (id, pin, steps, activeUsers) => {
  it.each(steps)('goes on with the same PIN after this failed once: %s', async name => {
    const before = structuredClone(system(id));
    await enter();
    failing = [name];
    await join(pin);
    expect(failing).toEqual([]);
    expect(told().toasts).toEqual(['Something went wrong']);
    expect(system(id)).toEqual(before);
    expect(toRoot).not.toHaveBeenCalled();

    await join(pin);
    expect(told().toasts.slice(1)).toEqual([WELCOME]);
    expect(system(id)).toEqual({ ...before, users: [joined, ANNA], activeUsers });
    expect(toRoot.mock.calls).toEqual([['/start-panel']]);

    await join(pin);
    expect(told().toasts.slice(2)).toEqual(['The user has been already added to the system']);
    expect(JSON.stringify(told().log)).not.toMatch(new RegExp(`${pin}|code of|2345|1111|123456`));
  });
});

it('a panel whose answer was lost is joined all the same', async () => {
  await enter();
  failing = ['answer of addPanel'];
  await join('100001');
  expect([told().toasts, failing]).toEqual([[WELCOME], []]);
});

it('asks for a code that the record lacks, and keeps nobody out for that', async () => {
  const { userCode: _, ...entry } = invited;
  system('home').users = [entry, ANNA];
  const addPanel = vi.spyOn(sdk, 'addPanel');
  await enter();
  told().typed.push({ userCode: '12' }, { userCode: '2345' });
  await join('100001');
  expect(told().toasts).toEqual([expect.stringContaining('must be 4-8 digits'), expect.stringContaining('successfully added')]);
  expect(addPanel.mock.calls).toMatchObject([[{ body: { user_code: '2345' } }]]);
});

it('takes the place that the panel keeps now, not that of an older invitation', async () => {
  system('cabin').users = [{ ...invited, userSlot: 3 }, ANNA];
  await enter();
  await join('100002');
  expect([slots, told().toasts]).toEqual([[3], [WELCOME]]);
});

it('a name that the server does not take keeps nobody out', async () => {
  await enter();
  failing = ['rename'];
  await join('100002');
  expect(told().toasts).toEqual([WELCOME]);
  expect(signIn.tyco.mock.calls[0]![1]).toEqual({ url: 'pm.example.com', apiVersion: 9 });
});

it('servers before version 5 know no users: nobody signs in there', async () => {
  await enter();
  await join('100003');
  await join('100004');
  expect(told().toasts).toEqual([WELCOME, 'Something went wrong']);
  expect(signIn.tyco).not.toHaveBeenCalled();
  expect(done).not.toContain('ADD_USER_TO_PANEL');
});

it.each([
  ['', 'kari', ['The customer successfully added to the system']],
  ['kari', 'kari', ['The customer is the panel owner.', 'The customer successfully added to the system']],
  ['somebody', 'somebody', ['The user has successfully added to the system']],
])('a customer joins a system whose customer is "%s"', async (before, after, texts) => {
  records['Customers'] = { kari: { id: 'kari', cEmail: KARI.email } };
  system('home').oIds = ['north', 'a', 'b', before];
  await enter();
  await join('100001');
  expect(system('home').oIds).toEqual(['north', 'a', 'b', after]);
  expect(told().toasts.map(text => text.split('.<br>')[0])).toEqual(texts);
});

it('takes the own invitation among those with the same PIN, and nobody else’s', async () => {
  records['Invitations'] = {
    other: invitationOf('cabin', '100001', { email: 'Kari@example.com' }),
    old: invitationOf('cabin', '200002', { expired: new Date(Date.now() - 1).toISOString() }),
    foreign: invitationOf('cabin', '300003', { email: 'Kari@example.com' }),
    withdrawn: invitationOf('farm', '400004', {}),
    home: invitationOf('home', '100001', {}),
  };
  system('farm').users = [ANNA];
  await enter();
  for (const pin of ['100001', '200002', '300003', '400004']) await join(pin);
  expect(told().toasts).toEqual([
    WELCOME,
    'The PIN is incorrect and/or the token is expired!',
    'No invitation found for this account (kari@example.com)',
    'The user is not found in the invitation list',
  ]);
});

it('says why a system does not speak any more to somebody whom it has removed', async () => {
  await enter();
  vi.spyOn(documents, 'get').mockRejectedValueOnce(Object.assign(new Error('Missing permissions'), { code: 'permission-denied' }));
  await join('100001');
  expect(told().toasts).toEqual(['The user is not found in the invitation list']);
});

it('signs in to Crow with the password of the account, then the stored one, then a typed one', async () => {
  await enter();
  signIn.crow.mockResolvedValueOnce({ failure: 'refused' }).mockResolvedValueOnce({ failure: 'no-password' });
  await join('100001');
  expect(signIn.crow.mock.calls.map(([{ crowPassword }]) => crowPassword)).toEqual(['same', '']);
  expect(modals.openCrowAuth).toHaveBeenCalledOnce();
  expect([told().toasts, isAsked()]).toEqual([[], false]);

  signIn.crow.mockResolvedValueOnce({ failure: 'failed', error: new HttpFailure('No connection', 0) });
  await join('100001');
  expect(told().toasts).toEqual([expect.stringContaining('no network connection')]);

  await join('100001');
  expect(records['Authentications_v2']!['kari']).toMatchObject({ crowPassword: 'same' });
});

it('a closed scanner empties the form, a failed one says so, and an empty code joins nothing', async () => {
  const next = () => click(page, 'ion-button', 'Scan QR code');
  await enter();
  await type(page, 'ion-input', '12345');
  expect(find(page, 'ion-button', 'Next')).toHaveProperty('disabled', true);
  await next();
  expect(find(page, 'ion-input')).toHaveProperty('value', '');
  scan.mockRejectedValueOnce(new Error('No camera'));
  await next();
  expect(told().questions).toEqual(['Error\nNo camera']);
  scan.mockResolvedValueOnce('');
  await next();
  expect(told().toasts).toEqual(['Scanned successfully', 'The QR code is incorrect and/or the token is expired!']);
  expect(done).toEqual([]);
});
