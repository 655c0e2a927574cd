import { carryOutOnce } from '#core/changing/carry-out-once';
import { tail } from '#sdk/address';
import { AjaxDevice } from './hub-records.ts';
import type { OpenHub } from './open-hub.ts';

export const isSwitchedOn = ({ switchState }: AjaxDevice): boolean => !!switchState?.includes('SWITCHED_ON');

/** When the answer is lost, the socket itself tells whether it was switched. */
export async function switchSocket(hub: OpenHub, deviceId: string, isOn: boolean): Promise<void> {
  const address = tail`devices/${deviceId}`;
  await carryOutOnce()(
    () => hub.order('sendCommandToDeviceAjax', { deviceId, deviceType: 'Socket', command: isOn ? 'SWITCH_ON' : 'SWITCH_OFF' }),
    async () => isSwitchedOn(await hub.told.read(address, AjaxDevice)) === isOn,
  );
  await hub.expect<AjaxDevice>(address, socket =>
    isSwitchedOn(socket) === isOn ? socket : { ...socket, switchState: [isOn ? 'SWITCHED_ON' : 'SWITCHED_OFF'] },
  );
  hub.lookLater(address);
}
