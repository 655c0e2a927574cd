import { HttpFailure } from '#platform/network/http';
import { SessionService } from '#core/accounts/session.service';
import { Modals } from '#core/screen/modals';
import { SdkService } from '#sdk/sdk.service';
import { click, enterPage, settle, told } from '#testing/page';
import { AlarmsPage } from './alarms.page.ts';

const sdk = {
  getTycoPanelStatusTyco: vi.fn(),
  getAlarmsTyco: vi.fn(),
  getAlarmPreviews: vi.fn(),
  getAlarmVideo: vi.fn(),
  activateSiren: vi.fn(),
  disableSiren: vi.fn(),
};
const modals = { open: vi.fn() };
const panel = { uToken: 'u', sToken: 's', url: 'pm.example.com', apiVersion: 9 };
const offline = new HttpFailure('No connection', 0);

const alarm = { evt_id: 7, datetime: '2026-03-14 10:15:00', zone: 3, zone_type: 'INTERIOR', location: 'LIVING_ROOM', alarm_type: 'INTRUSION', partitions: [1] };
const preview = (camera_id: number, name: string) => ({ camera_id, preview_path: `/previews/${name}.jpg` });

async function open(): Promise<HTMLElement> {
  const providers = [
    { provide: SdkService, useValue: sdk },
    { provide: Modals, useValue: modals },
    { provide: SessionService, useValue: { openPanel: async () => ({ type: 'tyco', tyco: panel }) } },
  ];
  return enterPage(AlarmsPage, { providers });
}

beforeEach(() => {
  for (const call of [...Object.values(sdk), modals.open]) call.mockReset();
  sdk.getAlarmsTyco.mockResolvedValue([]);
  sdk.getTycoPanelStatusTyco.mockResolvedValue({ connected: true });
});

it.each([{ connected: false }, { is_connected: false }])('does not call it quiet while the server has lost the panel: %o', async status => {
  sdk.getTycoPanelStatusTyco.mockResolvedValue(status);
  const page = await open();
  expect(page.textContent).toContain('Panel is not connected');
  expect(page.textContent).not.toContain('No alarms');
});

it('plays what the alarm’s own camera filmed', async () => {
  const previews = [preview(3, 'first'), preview(3, 'last'), preview(4, 'other')];
  sdk.getAlarmsTyco.mockResolvedValue([alarm, { ...alarm, evt_id: 8, zone: 5 }, { ...alarm, evt_id: null }]);
  sdk.getAlarmPreviews.mockResolvedValue(previews);
  sdk.getAlarmVideo.mockResolvedValue({ path: '/clips/7.mp4', location: 'Living room' });
  const page = await open();
  const pictures = [...page.querySelectorAll('app-alarm')].map(row => row.querySelector('img')!.src + row.querySelector('small:last-child')?.textContent);
  expect(pictures).toEqual([
    expect.stringContaining('/previews/last.jpg'),
    expect.stringContaining('No alarm video'),
    expect.stringContaining('No alarm video'),
  ]);
  expect(sdk.getAlarmPreviews.mock.calls).toEqual([[{ ...panel, id: 7 }], [{ ...panel, id: 8 }]]);

  await click(page, '.play');
  expect(sdk.getAlarmVideo.mock.calls).toEqual([[{ ...panel, id: 7, id2: 3, format: 'webm' }]]);
  const timestamp = new Date('2026-03-14T10:15:00Z');
  const inputs = { url: '/clips/7.mp4', timestamp, location: 'Living room', zone: 3, alarm: expect.objectContaining(alarm), videos: previews };
  expect(modals.open.mock.lastCall![1]).toEqual(inputs);
});

it.each([
  ['there is no connection', offline, 'Failed to connect to the server, or no network connection. Try again later.'],
  ['the panel is away', new HttpFailure('Refused', 400, { error: 'PanelNotConnected' }), 'Panel is not connected'],
])('tells why a clip can’t be played: %s', async (_, failure, text) => {
  sdk.getAlarmsTyco.mockResolvedValue([alarm]);
  sdk.getAlarmPreviews.mockResolvedValue([preview(3, 'last')]);
  sdk.getAlarmVideo.mockRejectedValue(failure);
  await click(await open(), '.play');
  expect(told().toasts).toEqual([text]);
});

it('says that there are no alarms, or no video, only when the server said so', async () => {
  sdk.getAlarmsTyco.mockRejectedValueOnce(offline).mockResolvedValueOnce([alarm]).mockResolvedValue([]);
  sdk.getAlarmPreviews.mockRejectedValueOnce(offline).mockResolvedValue([]);
  const page = await open();
  expect(page.textContent).not.toContain('No alarms');
  await click(page, 'app-load-failed ion-button');
  expect(page.textContent).not.toContain('No alarm');
  await click(page, 'app-alarm button', 'Retry');
  expect(page.textContent).toContain('No alarm video');
});

it('doesn’t go on saying that there are no alarms after an hour in a pocket', async () => {
  vi.useFakeTimers();
  const page = await open();
  expect(page.textContent).toContain('No alarms!');
  sdk.getAlarmsTyco.mockRejectedValueOnce(offline);
  const time = new Date().toTimeString().slice(0, 5);
  vi.setSystemTime(Date.now() + 3_600_000);
  document.dispatchEvent(new Event('visibilitychange'));
  await vi.advanceTimersByTimeAsync(100);
  await settle();
  expect(page.textContent).toContain(`Not up to date. Last read: ${time}`);
  await click(page, 'app-load-failed ion-button', 'Retry');
  expect(page.textContent).toContain('No alarms!');
});

describe('the sirens', () => {
  it('sound only after a yes', async () => {
    const page = await open();
    told().answers.push(false);
    await click(page, 'ion-button', 'Enable Siren');
    expect(told().questions.join()).toContain('The siren can be very loud!');
    expect(sdk.activateSiren).not.toHaveBeenCalled();
    await click(page, 'ion-button', 'Enable Siren');
    expect(sdk.activateSiren.mock.calls).toEqual([[panel]]);
    await click(page, 'ion-button', 'Disable Siren');
    expect(told().questions).toHaveLength(2);
    expect(sdk.disableSiren.mock.calls).toEqual([[{ ...panel, body: { mode: 'all' } }]]);
    expect(told().toasts).toEqual(['Siren enabled', 'Siren disabled']);
  });

  it.each([
    [new HttpFailure('Refused with 400', 400, { error: 'SessionTokenNotFound' }), 'Panel is not connected'],
    [new HttpFailure('Refused with 500', 500), 'Something went wrong'],
  ])('can be silenced again after a failure: %s', async (failure, text) => {
    sdk.getAlarmsTyco.mockRejectedValue(offline);
    sdk.disableSiren.mockRejectedValueOnce(failure).mockResolvedValue(undefined);
    const page = await open();
    await click(page, 'ion-button', 'Disable Siren');
    await click(page, 'ion-button', 'Disable Siren');
    expect(told().toasts).toEqual([text, 'Siren disabled']);
  });
});
