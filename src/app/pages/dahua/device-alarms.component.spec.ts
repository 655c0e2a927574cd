/*
 * Tests the alarm dialog together with its date selector and day view, with just the platform, the
 * backend and the IntersectionObserver replaced. The clock stands at noon on 29 March 2026, and
 * both sources answer with nothing unless a test says otherwise. Since the fake observer reports
 * the end of the list as visible at once, older portions are asked for without scrolling. The
 * tests follow the joining of both sources, paging, stepping by days, midnight and failures; the
 * last one opens the selector by itself.
 */
import { FirebaseService } from '#core/records/firebase.service';
import { DahuaAlarmMessage } from '#panel/dahua/camera-records';
import { DahuaDevicesService } from '#panel/dahua/dahua-devices.service';
import { click, enterPage, find, settle } from '#testing/page';
import { platformTime } from './date-range.ts';
import { DateSelectorComponent } from './date-selector.component.ts';
import { DeviceAlarmsComponent } from './device-alarms.component.ts';

const getAlarmMessage = vi.fn();
/**
 * Replies go through the real parser, so the component gets its records in the parsed shape and a
 * test may answer with a bare null.
 */
const sdk = { getAlarmMessage: async (...values: unknown[]) => DahuaAlarmMessage.parse(await getAlarmMessage(...values)) };
const firebase = { getDahuaDeviceAlarms: vi.fn() };
const noon = new Date(2026, 2, 29, 12); // clocks change that night
/**
 * Seconds since 1970 for a local time in March 2026. Parts out of range roll over: 9 hours and -5
 * seconds is 08:59:55.
 */
const seconds = (day: number, hours: number, minutes = 0, second = 0) => new Date(2026, 2, day, hours, minutes, second).getTime() / 1000;
const alarm = (time: number, localDate: string, type: string) => ({ alarmId: String(time), name: 'Hall', time, localDate, type });
/**
 * The backend's form: the type is a number here and a text in the platform's alarms, and there is
 * no local date.
 */
const event = (time: number, type: number) => ({ id: `e${time}`, did: 'cam', cname: 'Hall', time, type });

/** What stands at its end is always in sight. */
class Sight {
  private readonly told: (entries: { isIntersecting: boolean }[]) => void;
  constructor(told: Sight['told']) {
    this.told = told;
  }
  /**
   * Answers as soon as something is observed, which sets off readOlder() whenever the end of the
   * list is rendered.
   */
  observe(): void {
    this.told([{ isIntersecting: true }]);
  }
  unobserve(): void {}
  disconnect(): void {}
}

async function open(): Promise<HTMLElement> {
  return enterPage(DeviceAlarmsComponent, {
    inputs: { device: { deviceId: 'cam' }, channelId: '0' },
    providers: [
      { provide: DahuaDevicesService, useValue: { ask: async (work: (calls: typeof sdk) => unknown) => work(sdk) } },
      { provide: FirebaseService, useValue: firebase },
    ],
  });
}
/**
 * One text per row, heading and details joined, such as "99: Hall · 10:00:00".
 */
const rows = (page: HTMLElement) => [...page.querySelectorAll('ion-label')].map(row => [...row.children].map(({ textContent }) => textContent).join(': '));
const [BACK, ON] = ['[aria-label="-1 Day"]', '[aria-label="+1 Day"]'];

beforeEach(() => {
  // Has to be in place before a page is opened, as the list creates its observer while rendering.
  vi.stubGlobal('IntersectionObserver', Sight);
  vi.setSystemTime(noon);
  // mockReset also drops one-time answers that an earlier test left unused.
  getAlarmMessage.mockReset().mockResolvedValue({ count: 0, alarms: [] });
  firebase.getDahuaDeviceAlarms.mockReset().mockResolvedValue([]);
});

it('joins what the platform and the backend know of a day, the newest first', async () => {
  getAlarmMessage.mockResolvedValue({
    count: 2,
    alarms: [alarm(seconds(29, 8), '2026-03-29 08:00:00', '1'), alarm(seconds(29, 10), '2026-03-29 10:00:00', '99')],
  });
  // One second before the day and the first second after it: neither may appear, while 00:00:00
  // and 23:59:59 of the day itself must.
  const others = [event(seconds(28, 23, 59, 59), 12), event(seconds(30, 0), 12)];
  firebase.getDahuaDeviceAlarms.mockResolvedValue([event(seconds(29, 8), 120), event(seconds(29, 0), 11), event(seconds(29, 23, 59, 59), 1029), ...others]);
  const page = await open();
  // Two alarms and five events make four rows: two events lie outside the day, and the event and
  // the alarm of 8 o'clock are shown as one.
  expect(rows(page)).toEqual(['Low battery: Hall · 23:59:59', '99: Hall · 10:00:00', 'Motion detected: Hall · 08:00:00', 'Device online: Hall · 00:00:00']);
});

it('goes on to the older alarms of a busy day until nothing new comes; older events wait for them', async () => {
  // Seventy alarms a second apart, from 09:00:00 back to 08:58:51, the newest first.
  const all = Array.from({ length: 70 }, (_, index) => alarm(seconds(29, 9, 0, -index), platformTime(new Date(2026, 2, 29, 9, 0, -index)), '1'));
  let isConnected = false;
  getAlarmMessage.mockImplementation(async (_camera, _channel, begin: string, end: string) => {
    // The first question ends at 23:59:59 and gets through. Those for older alarms end at an
    // alarm's own time, so they fail until the connection is back.
    if (!isConnected && !end.endsWith('23:59:59')) throw new Error('offline');
    // Both bounds are inclusive, so each further portion begins with an alarm already shown: 30
    // rows grow to 59, then to 70, and the next answer brings nothing new. The texts can be
    // compared because their order is that of time.
    return { alarms: all.filter(({ localDate }) => localDate >= begin && localDate <= end).slice(0, 30) };
  });
  firebase.getDahuaDeviceAlarms.mockResolvedValue([event(seconds(29, 1), 11)]);
  const page = await open();
  await settle();
  // The event of 1 o'clock is held back: the platform's alarms are known just down to 08:59:31,
  // and others might belong in between.
  expect([rows(page).length, page.textContent.includes('Device online')]).toEqual([30, false]);
  isConnected = true;
  await click(page, 'app-load-failed ion-button');
  for (let pages = 0; pages < 4; pages++) await settle();
  // 70 alarms and one event; the Set shows that the repeated alarms made no second rows.
  expect([rows(page).length, new Set(rows(page)).size, rows(page).at(-1)]).toEqual([71, 71, 'Device online: Hall · 01:00:00']);
});

it('steps from day to day, and not into the future', async () => {
  const page = await open();
  expect((find(page, ON) as HTMLButtonElement).disabled).toBe(true);
  await click(page, BACK);
  await click(page, BACK);
  await click(page, ON);
  await click(page, ON);
  // Five readings for the opening and four steps: each step brings a view that reads its own day,
  // from the first to the last second in local time.
  expect(getAlarmMessage.mock.calls.map(([, , begin, end]) => `${begin} ${end}`)).toEqual(
    ['29', '28', '27', '28', '29'].map(day => `2026-03-${day} 00:00:00 2026-03-${day} 23:59:59`),
  );
  expect((find(page, ON) as HTMLButtonElement).disabled).toBe(true);
});

it('calls no day today that is over', async () => {
  // Just the clock and the intervals are faked; other timers keep running, so the page can still
  // settle.
  vi.useFakeTimers({ now: noon, toFake: ['Date', 'setInterval', 'clearInterval'] });
  const page = await open();
  // Thirteen hours after noon it is 1 o'clock on the 30th, and the selector's minute timer has
  // noticed it.
  vi.advanceTimersByTime(13 * 3600_000);
  await settle();
  expect([find(page, 'strong').textContent.trim(), (find(page, ON) as HTMLButtonElement).disabled]).toEqual(['29.03.2026Today', false]);
});

it('says that there were no alarms only when both have said so', async () => {
  // The backend fails for the opening and for the step back, and answers from the third reading
  // on.
  firebase.getDahuaDeviceAlarms.mockRejectedValueOnce(new Error('offline')).mockRejectedValueOnce(new Error('offline')).mockResolvedValue([]);
  // In order: one alarm for the opening, nothing for the older portion, a failure for the step
  // back. The retry then gets the empty default.
  getAlarmMessage
    .mockResolvedValueOnce({ count: 1, alarms: [alarm(seconds(29, 8), '2026-03-29 08:00:00', '1')] })
    .mockResolvedValueOnce(null) // nothing older
    .mockRejectedValueOnce(new Error('offline'));
  const page = await open();
  expect(page.textContent).toContain('Some alarms are missing');
  expect(rows(page)).toHaveLength(1);
  await click(page, BACK);
  // Now both sources have failed, so an empty list must not be passed off as a day without alarms.
  expect([rows(page), page.textContent.includes('No alarms')]).toEqual([[], false]);
  await click(page, 'app-load-failed ion-button');
  await settle();
  expect(page.textContent).toContain('No alarms');
});

it('shows several days together, and steps by as many', async () => {
  const ranges: string[] = [];
  const page = await enterPage(DateSelectorComponent);
  const select = find(page, 'ion-select') as HTMLIonSelectElement;
  // Sent by hand, as Ionic would after the choice in its alert.
  select.dispatchEvent(new CustomEvent('ionChange', { detail: { value: 7 } }));
  await settle();
  ranges.push(find(page, 'strong').textContent.trim());
  await click(page, '[aria-label="-7 Day"]');
  ranges.push(find(page, 'strong').textContent.trim());
  // The texts run together because textContent adds no blanks. Before the date "Today" is the
  // label; after it, it is the button that leads back.
  expect(ranges).toEqual(['Today23.03.2026 – 29.03.2026', '16.03.2026 – 22.03.2026Today']);
});
