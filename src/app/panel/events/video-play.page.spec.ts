import { HttpFailure } from '#platform/network/http';
import { Store } from '#platform/store';
import { SdkService } from '#sdk/sdk.service';
import { click, enterPage, inModal, settle, told } from '#testing/page';
import { VideoPlayPage } from './video-play.page.ts';

const sdk = { getAlarmVideo: vi.fn(), makeVideo: vi.fn() };
const dismiss = vi.fn();
const video = (camera_id: number, location: string) => ({ camera_id, location, preview_path: `/${camera_id}.jpg`, timestamp: '2026-03-14 10:15:00' });
const clip = (number: number) => ({ path: `/media/${number}.mp4`, location: 'Hall', timestamp: '2026-03-14 10:15:00' });

async function open(inputs: object): Promise<HTMLElement> {
  const providers = [{ provide: SdkService, useValue: sdk }, inModal(dismiss)];
  await new Store().write({ macAndName: 'Cabin-tyco-1', userToken: 'u', sessionToken: 's', serverUrl: 'pm.example.com', serverVersion: 9 });
  return enterPage(VideoPlayPage, { providers, inputs: { ...inputs } });
}
const source = (page: HTMLElement) => page.querySelector('source')?.src;

beforeEach(() => {
  for (const call of [...Object.values(sdk), dismiss]) call.mockReset();
});

it('plays the clip that was chosen last, whichever comes last', async () => {
  const replies: ((clip: object) => void)[] = [];
  sdk.getAlarmVideo.mockImplementation(() => new Promise(resolve => replies.push(resolve)));
  const page = await open({ event: { event: 7, text: 'Burglary alarm' }, videos: [video(3, 'Hall'), video(4, 'Garden')] });
  expect(page.textContent).not.toContain('No video yet');
  await click(page, 'button', 'Garden');
  replies[1]!(clip(4));
  replies[0]!(clip(3));
  await settle();
  expect(source(page)).toBe('https://pm.example.com/media/4.mp4');
  expect(sdk.getAlarmVideo.mock.calls.map(([{ id, id2, format }]) => [id, id2, format])).toEqual([
    [7, 3, 'webm'],
    [7, 4, 'webm'],
  ]);
});

it('asks a camera for another clip, and stays when the panel is away', async () => {
  const page = await open({ cam: { zone_name: 'Hall camera' }, zone: 3, url: '/media/3.mp4', location: 'Hall', timestamp: new Date() });
  expect(source(page)).toBe('https://pm.example.com/media/3.mp4');
  sdk.makeVideo.mockRejectedValueOnce(new HttpFailure('Refused with 409', 409, { error: 'PanelNotConnected' }));
  await click(page, 'app-busy-button ion-button');
  expect(dismiss).not.toHaveBeenCalled();
  await click(page, 'app-busy-button ion-button');
  expect(dismiss).toHaveBeenCalledWith('CHANGED');
  expect(told().toasts).toEqual(['Panel is not connected', 'Video requested']);
});
