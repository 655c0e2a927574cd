import { TestBed } from '@angular/core/testing';
import { AppUpdate } from '#platform/phone/app-update';
import { Device } from '#platform/phone/device';
import { AppLog } from '#core/records/app-log';
import { frame, settle, told } from '#testing/page';
import { InappUpdateService } from './inapp-update.service.ts';

const about = { current: '7', update: '8' };
const updates = { offered: vi.fn(), start: vi.fn() };

beforeEach(() => Object.values(updates).forEach(call => call.mockReset()));

async function check(platform: string, offered: unknown, answer: unknown, times = 1) {
  updates.offered.mockImplementation(async () => offered);
  updates.start.mockResolvedValue(answer);
  TestBed.configureTestingModule({
    providers: [
      ...frame(),
      { provide: AppUpdate, useValue: updates },
      { provide: Device, useValue: { platform, platforms: [], onResume: () => () => undefined } },
    ],
  });
  Object.defineProperty(TestBed.inject(AppLog), 'appData', { value: { versionCode: '7' } });
  for (let time = 0; time < times; time++) await TestBed.inject(InappUpdateService).checkUpdate();
  await settle();
  return told().log.map(({ title, subtitle }) => [title, subtitle]);
}

it.each([
  ['android', undefined, 0],
  ['ios', '8', 0],
  ['web', '8', 0],
])('asks nothing on %s when %s is offered', async (platform, offered, questions) => {
  expect(await check(platform, offered, false)).toEqual([]);
  expect(updates.start).toHaveBeenCalledTimes(questions);
});

it('asks once, however often a panel is opened, and logs what became of it', async () => {
  expect(await check('android', '8', 'UPDATE_CANCELED', 2)).toEqual([
    ['UPDATE_AVAILABLE', about],
    ['UPDATE_CANCELED', about],
    ['UPDATE_AVAILABLE', about],
  ]);
  expect(updates.start).toHaveBeenCalledTimes(1);
});

it('logs that the offer could not be shown', async () => {
  expect(await check('android', '8', false)).toContainEqual(['UPDATE_NOT_STARTED', about]);
});
