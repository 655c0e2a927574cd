import { TestBed } from '@angular/core/testing';
import { Store } from '#platform/store';
import { tail } from '#sdk/address';
import { SdkService } from '#sdk/sdk.service';
import { AjaxHubUser } from '#panel/hub/hub-records';
import { OpenHub } from '#panel/hub/open-hub';
import { frame } from '#testing/page';
import { allowsPhotos, photoFeatures, photoRight, rightAt, withPhotos } from './photo-privacy.ts';

it('who may take photos shows as it was ordered, though the cloud still tells what was before', async () => {
  const right = (targetDeviceId: string) => ({
    active: true,
    availabilityCondition: 'ALWAYS_AVAILABLE',
    targetDeviceId,
    targetObjectType: 'MOTION_CAM_PHOD',
  });
  const cloud: Record<string, unknown> = {
    '': { id: '00F1', state: 'DISARMED', photoOnDemandDetails: { enabledOnDemandPhotoFeatures: ['MAKE_PHOTO_COMMAND', 'OTHER'] } },
    'users/anna': { id: 'anna' },
    'users/jonas': { id: 'jonas', photoOnDemandPermissions: [right('hall'), right('garden')] },
  };
  const sdk = {
    getHubInfo: async ({ body }: { body: { more: string } }) => structuredClone(cloud[body.more]),
    sendCommandToHub: vi.fn(async () => undefined),
    sendCommandToUser: vi.fn(async () => undefined),
  };
  TestBed.configureTestingModule({ providers: [...frame(), { provide: SdkService, useValue: sdk }] });
  await TestBed.inject(Store).write({ macAndName: 'Flat-ajax-00F1', ajaxToken: 'token', ajaxUID: 'anna' });
  const hub = TestBed.inject(OpenHub);

  await hub.change(photoFeatures, features => withPhotos(features, false));
  expect(sdk.sendCommandToHub).toHaveBeenCalledOnce();
  expect(allowsPhotos(await hub.hub())).toBe(false);

  const [hall, garden, attic] = ['hall', 'garden', 'attic'].map(id => ({ id, deviceType: 'MotionCamPhod' }));
  await hub.change(photoRight('jonas', hall!), now => ({ ...now, active: false }));
  await hub.change(photoRight('jonas', attic!), now => ({ ...now, active: true }));
  const jonas = await hub.read(tail`users/jonas`, AjaxHubUser);
  expect([hall, garden, attic].map(camera => rightAt(jonas, camera!).active)).toEqual([false, true, true]);
});
