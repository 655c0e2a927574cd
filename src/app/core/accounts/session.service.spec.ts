import { TestBed } from '@angular/core/testing';
import { SETTINGS } from '#platform/settings';
import { Store } from '#platform/store';
import type { StoredValues } from '#core/records/stored-values';
import { SessionService } from './session.service.ts';

const signedIn: Partial<StoredValues> = {
  access_token: 'crow',
  userToken: 'user',
  sessionToken: 'session',
  serverUrl: 'pm9.example.com',
  serverVersion: 9,
  ajaxToken: 'hub',
  ajaxUID: 'A1',
  pType: 'ajax',
};

it.each<[key: string, panel: object]>([
  ['Lake-house (old) 50% #2|B-crow-001D94', { type: 'crow', name: 'Lake-house (old) 50% #2/B', crow: { token: 'crow', control_panel_mac: '001D94' } }],
  ['Cabin-tyco-9A', { type: 'tyco', id: '9A', tyco: { uToken: 'user', sToken: 'session', url: 'pm9.example.com', apiVersion: 9 } }],
  ['Flat-ajax-77', { type: 'ajax', hubId: '77', userId: 'A1', ajax: { token: 'hub', apiKey: SETTINGS.ajaxApiKey } }],
])('hands out the panel %s with its own credentials alone', async (key, panel) => {
  const session = TestBed.inject(SessionService);
  await TestBed.inject(Store).write({ ...signedIn, macAndName: key });
  await session.enterPanel(key);
  const open = await session.openPanel();
  expect(open).toMatchObject({ key, ...panel });
  const tokens = ['crow', 'user', 'session', 'hub'].filter(token => JSON.stringify(open).includes(`"${token}"`));
  expect(tokens).toEqual({ crow: ['crow'], tyco: ['user', 'session'], ajax: ['hub'] }[open!.type]);
  await session.leavePanel();
  expect(await session.openPanel()).toBeUndefined();
});

it('never takes the session of one PowerManage panel for another, whose address was entered', async () => {
  const [session, store] = [TestBed.inject(SessionService), TestBed.inject(Store)];
  await store.write({ macAndName: 'Old-tyco-1' });
  await session.preparePanel({ type: 'tyco', serial: '9A', url: 'pm9.example.com', apiVersion: 9, uToken: 'user', sToken: 'session' }, 'Cabin-tyco-9A');
  for (const [key, isEntered] of [
    ['Cabin-tyco-9A', true],
    ['Cabin-tyco-9A', true],
    ['Harbour-tyco-8B', false],
  ] as const) {
    expect(await session.enterPanel(key)).toBe(isEntered);
    expect(await session.openPanel()).toMatchObject({ key: 'Cabin-tyco-9A', tyco: { sToken: 'session' } });
  }
  await session.leavePanel(); // for the list
  expect(await session.enterPanel('Harbour-tyco-8B')).toBe(false);
});

const preferences: Partial<StoredValues> = {
  lang: 'se',
  darkTheme: true,
  hiddenAppleAccountDialog: true,
  zWaveDevices: [],
  zWaveGuiLayout: true,
  showZwave: true,
};

it.each<[string, before: Partial<StoredValues>, after: Partial<StoredValues>]>([
  ['keeps what belongs to the phone', preferences, preferences],
  ['drops what is off', { darkTheme: false, zWaveGuiLayout: false, bioAuth: false, bioEmail: 'anna@example.com' }, {}],
  ['keeps an address with its consent', { bioAuth: true, bioEmail: 'anna@example.com' }, { bioAuth: true, bioEmail: 'anna@example.com' }],
])('%s when the user goes', async (_, before, after) => {
  const store = TestBed.inject(Store);
  await store.write({ ...signedIn, log: [], fcm_token: 'push', 'B1:nexaSelectedRoomId': 'noRoom', ...before });
  await TestBed.inject(SessionService).clearButPreferences();
  expect(Object.fromEntries(Object.entries(localStorage).map(([key, text]) => [key.replace('app.', ''), JSON.parse(text as string)]))).toEqual(after);
});
