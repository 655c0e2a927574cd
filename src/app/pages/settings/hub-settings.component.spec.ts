import { Store } from '#platform/store';
import { InvitationService } from '#core/homes/invitation.service';
import { Navigation } from '#core/screen/navigation';
import { SdkService } from '#sdk/sdk.service';
import { enterPage, find, settle } from '#testing/page';
import { HubSettingsComponent } from './hub-settings.component.ts';
import { Leaving } from './leaving.ts';

it.each([
  ['goes on there, when it is another hub', 'Cabin-ajax-2', 'token'],
  ['is signed out of the hubs’ cloud, when there is none', 'Flat-ajax-1', null],
])('who unpairs a hub and opens another home meanwhile %s', async (_, open, token) => {
  let answer = () => {};
  const sdk = {
    getHubInfo: async () => ({ id: '1', name: 'Flat', state: 'DISARMED' }),
    unbindUserFromHub: vi.fn(() => new Promise<void>(resolve => (answer = resolve))),
  };
  const store = new Store();
  await store.write({ macAndName: 'Flat-ajax-1', ajaxToken: 'token', ajaxUID: 'anna' });
  const office = { findSystem: async () => undefined };
  const toRoot = vi.fn(async () => undefined);
  const page = await enterPage(HubSettingsComponent, {
    providers: [
      Leaving,
      { provide: SdkService, useValue: sdk },
      { provide: InvitationService, useValue: office },
      { provide: Navigation, useValue: { toRoot } },
    ],
  });
  find(page, 'app-busy-button ion-button').click();
  await vi.waitFor(() => expect(sdk.unbindUserFromHub).toHaveBeenCalledOnce());
  await store.set('macAndName', open);
  answer();
  await settle();
  expect(await store.get('ajaxToken')).toBe(token);
  expect(toRoot).toHaveBeenCalledTimes(token ? 0 : 1);
});
