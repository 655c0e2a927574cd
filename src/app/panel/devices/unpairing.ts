import { carryOutOnce } from '#core/changing/carry-out-once';
import { tail } from '#sdk/address';
import type { OpenHub } from '#panel/hub/open-hub';

/** For a view: takes a device from its hub. When the answer is lost, one that the hub no longer has is unpaired. */
export function unpairing(hub: OpenHub): (deviceId: string) => Promise<unknown> {
  const carryOut = carryOutOnce();
  return deviceId =>
    carryOut(
      () => hub.order('unlinkDeviceAjax', { deviceId }),
      async () => !(await hub.has(tail`devices`, deviceId)),
    );
}
