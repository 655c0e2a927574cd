import { TestBed } from '@angular/core/testing';
import { FirebaseService } from '#core/firebase.service';
import { Homes } from '#core/homes';
import { InvitationService } from '#core/invitation.service';
import { emptyAccount, type SystemRecord } from '#core/records';
import { VendorSignIn, type SignedIn } from '#core/vendor-sign-in.service';
import { HttpFailure } from '#platform/http';
import { Store } from '#platform/store';
import { SdkService } from '#sdk/sdk.service';
import { frame } from '#testing/page';
import { LeavingHomes } from './leaving-homes.ts';

const kari = { ...emptyAccount(), uid: 'kari', email: 'kari@example.com' };
const away = new HttpFailure('No reply in time', 504);
/** Neither the phones nor the list of active users know the first one. */
const SYSTEMS: Partial<SystemRecord>[] = [
  { id: 'home', serialNumber: '001D94061A01', users: [{ email: kari.email, emailStatus: 'Active' }] },
  { id: 'former', serialNumber: '001D94061A02', users: [{ email: 'anna@example.com', emailStatus: 'Active' }] },
];
const crow = vi.fn<() => Promise<SignedIn>>();

beforeEach(() => {
  crow.mockReset().mockImplementation(async () => {
    await TestBed.inject(Store).set('access_token', 'T');
    return { token: 'T' };
  });
  const services = [
    [FirebaseService, { getFCMtokenByEmail: async () => [{ email: kari.email, tokens: [], homesOnRecord: ['001D94061A02'] }] }],
    [
      InvitationService,
      {
        systemsOf: async () => [],
        systemsInviting: async () => [],
        findSystem: async (serial: string) => SYSTEMS.find(({ serialNumber }) => serialNumber === serial),
      },
    ],
    [SdkService, { getPanels: async () => ({ results: SYSTEMS.map(({ serialNumber: mac }) => ({ mac })) }) }],
    [VendorSignIn, { crow }],
    [Homes, { askNow: () => Promise.reject(away) }],
  ] as const;
  TestBed.configureTestingModule({ providers: [...frame(), ...services.map(([provide, useValue]) => ({ provide, useValue }))] });
});

const found = async () => (await TestBed.inject(LeavingHomes).homesOf(kari)).map(({ id }) => id);

it('finds a home that only its vendor lists, whatever became of the panel of a former one', async () => {
  expect(await found()).toEqual(['home']);
});

it('fails while the vendor cannot be asked, but not without an account there', async () => {
  crow.mockResolvedValueOnce({ failure: 'failed', error: away });
  await expect(found()).rejects.toBe(away);
  crow.mockResolvedValueOnce({ failure: 'no-password' });
  expect(await found()).toEqual([]);
});
