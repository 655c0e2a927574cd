import { enterPage, find, settle } from '#testing/page';
import { Store } from '#platform/store';
import { SdkService } from '#sdk/sdk.service';
import { TycoMailCardComponent } from './tyco-mail-card.component.ts';

it('keeps the tick before when the server tells it some seconds late: all of them go out together', async () => {
  let stored = { ALARM: false, OFFLINE: false };
  let told = stored;
  const sdk = {
    emailNotifications: async () => ({ recipient_modeData: told }),
    updateEmailNotifications: async ({ body }: { body: { data: typeof stored } }) => void (stored = body.data),
  };
  await new Store().write({ macAndName: 'Cabin-tyco-1', userToken: 'u', sessionToken: 's', serverUrl: 'pm.example.com', serverVersion: 9 });
  const page = await enterPage(TycoMailCardComponent, { providers: [{ provide: SdkService, useValue: sdk }], inputs: { email: 'anna@example.com' } });
  const tick = async (text: string) => {
    find(page, 'ion-checkbox', text).dispatchEvent(new CustomEvent('ionChange', { detail: { checked: true } }));
    await settle();
  };
  vi.useFakeTimers();
  await tick('Alarm');
  await tick('Offline');
  told = { ...stored };
  await vi.advanceTimersByTimeAsync(5000);
  expect(stored).toEqual({ ALARM: true, OFFLINE: true });
  vi.useRealTimers();
});
