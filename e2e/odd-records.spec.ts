// Other programs write the backend's records, too, and not always as the app knows them.
import { choose, expect, signIn, test } from './journey.ts';

const ODD = {
  'Systems/cabin': { users: null, serverVersions: ['6.0'], cName: null, oIds: null, location: 'Oslo', nexa: 5 },
  'Systems/flat': { users: { 1: { emailStatus: 'Unheard of', firstname: null, ajaxUID: 7 } }, activeUsers: ['anna@example.com', null] },
  'Systems/harbour': { serialNumberSearchField: null, contractState: null, users: { 0: { owner: 'perhaps', userSlot: '0' } } },
  'Systems/home': { users: { 1: { areas: 'all', userCode: 1234, emailStatus: null } }, cUserCode: 1234, created: 7 },
  'Authentications_v2/anna': { firstname: null, lastname: 5, provider: null, active: 'true', lastUpdated: null },
  'Customers/anna': { name: null, created: 7 },
  'FCM_tokens/odd': { id: 'odd', email: 'anna@example.com', tokens: null, panels: null, panelNames: 'none', notifications: [null], dahuaNotifications: null },
  'Invitations/home': { token: null, pin: 100001, serialNumber: null },
  'Messages/connection': { subject: null, message: null, severity: 'unheard of', parent: null },
  'AutomationRules/001D94061A01/Users/jonas/Rules/welcome': { trigger: null, conditions: null, event: null, disabled: 'no' },
  'DahuaDevices/home': { devices: null, created: null },
  'DahuaSnapshots/snapshot-1': { channelName: null, downloadUrl: null, deviceId: 7 },
  'ChatRooms/group-home': { roomName: null, createdAt: null, lastUpdated: 7 },
  'ChatMessages/talk-1': { seenBy: null, senderName: null, profilePic: null, message: 7 },
};

test('a record that others have written oddly takes away its own line at most, and no alarm', async ({ newDevice, clouds }) => {
  const page = await newDevice('phone');
  await clouds.write({ documents: ODD });
  await signIn(page);
  const systems = page.locator('app-panel-card');
  for (const name of ['Home', 'Flat', 'Workshop', 'C4B1N0']) await expect(systems.filter({ hasText: name })).toBeVisible();
  const registered = async () => (await clouds.state()).documents['FCM_tokens/odd'];
  await expect.poll(registered).toMatchObject({ tokens: [expect.any(String)], panels: expect.arrayContaining(['001D94061A01', 'C4B1N0', '00F1A701']) });

  await systems.filter({ hasText: 'Home' }).getByRole('button').click();
  await expect(page.getByText('Front door').first()).toBeVisible();
  const pages = {
    Users: 'Jonas',
    Messages: 'Battery of the workshop detector',
    'Dahua devices': 'Driveway',
    'Zadazo Ra Zeru': 'jonas@example.com', // the name stood only in the odd message
  };
  for (const [entry, text] of Object.entries(pages)) {
    await choose(page, entry);
    if (entry === 'Zadazo Ra Zeru') await page.getByRole('button', { name: 'OK' }).click();
    await expect(page.getByText(text).first()).toBeVisible();
  }
  await choose(page, 'Options');
  await page.locator('app-options').getByRole('button', { name: 'Home automation' }).click();
  await expect(page.getByText('You have no home automation yet')).toBeVisible();
});
