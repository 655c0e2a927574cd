// Arming, sirens, alarms and troubles.
import type { Answers } from '../table.ts';
import { described, findDevice, standsOpen, troublesOf } from './devices.ts';
import { addEvent } from './events.ts';
import { signsIn, type PowerManage } from './powermanage.ts';
import { badField, Refusal, textOf, timeOf } from './reply.ts';
import type { Panel, Partition } from './state.ts';

type Target = 'AWAY' | 'HOME' | 'DISARM';

/** The last part of the address, up to version 4.0. */
const STATES: Record<string, Target> = { arm_away: 'AWAY', arm_home: 'HOME', disarm: 'DISARM' };
export const KIND = { AWAY: 'armedAway', HOME: 'armedHome', DISARM: 'disarmed' };

/** The state that the partition is in or, during the exit delay, on its way to. */
export const targetOf = ({ state }: Partition) => state.replace('EXITDELAY_', '') as Target;
/** Devices and events of a panel without partitions belong to partition 1. */
export const numberOf = ({ id }: Partition) => (id === -1 ? 1 : id);

/**
 * One open device is enough to hold up its partition. A device without a list of partitions holds
 * up none.
 */
const isReady = (panel: Panel, partition: Partition) =>
  !Object.values(panel.devices).some(device => standsOpen(device) && device.partitions?.includes(numberOf(partition)));

/** Armed once people had the time to leave. */
export function leave(pm: PowerManage, partition: Partition, target: 'AWAY' | 'HOME'): void {
  // The timer is never called off, so the start time tells whether it still counts. With a delay
  // of 30 seconds, armed at 0, disarmed at 10 and armed again at 20, the first timer fires at 30,
  // finds another start time and does nothing; the second arms at 50.
  const since = (partition.leavingSince = pm.now());
  partition.state = `EXITDELAY_${target}`;
  pm.surroundings.clock.after(partition.exitDelay * 1000, () => {
    if (partition.state === `EXITDELAY_${target}` && partition.leavingSince === since) partition.state = target;
  });
}

export function securityAnswers(pm: PowerManage): Answers {
  const arm = (panel: Panel, partition: Partition, target: Target, who: string) => {
    // A partition in its exit delay already counts as armed, so repeating the command neither
    // restarts the delay nor adds an event.
    if (targetOf(partition) === target) return;
    // The server accepts the command all the same; only the next status tells.
    if (target !== 'DISARM' && panel.bypassMode !== 'force_arm' && !isReady(panel, partition)) return;
    // Recorded when the exit delay begins; its end adds no event.
    addEvent(panel, pm.now(), { kind: KIND[target], partitions: [numberOf(partition)], appointment: who });
    if (target === 'DISARM') {
      partition.state = 'DISARM';
      // The siren belongs to the panel, so disarming one partition silences it for the others,
      // too.
      panel.sirenOn = false;
      return;
    }
    leave(pm, partition, target);
  };

  const siren = (isOn: boolean) =>
    pm.onPanel(({ panel, slot }) => {
      // Asking for what is already so succeeds without an event.
      if (panel.sirenOn === isOn) return;
      panel.sirenOn = isOn;
      addEvent(panel, pm.now(), { kind: isOn ? 'sirenOn' : 'sirenOff', partitions: Object.values(panel.partitions).map(numberOf), appointment: slot.name });
    });

  return {
    getPanelStatus: pm.inSession(({ panel }, request) => {
      const partitions = Object.values(panel.partitions).map(partition => ({ id: partition.id, state: partition.state, ready: isReady(panel, partition) }));
      // Versions with sign-in get the short form. The older ones get other field names,
      // `partition` in place of `id`, and the longest exit delay of all partitions.
      if (signsIn(request)) return { connected: panel.connected, partitions };
      return {
        is_connected: panel.connected,
        bypass_mode: panel.bypassMode,
        exit_delay: Math.max(...Object.values(panel.partitions).map(({ exitDelay }) => exitDelay)),
        partitions: partitions.map(({ id, ...partition }) => ({ partition: id, ...partition })),
      };
    }),

    setState: pm.onPanel(({ panel, slot }, request) => {
      const word = request.place['urlEnd'];
      // The address of each request that isn't built looks like a state, too.
      if (word && !STATES[word]) throw new Refusal(`not built: ${word}`, 501);
      // `arm_home` at the end of the address gives HOME; without such a word the body's `state`
      // decides and must be one of the three targets itself.
      const target = word ? STATES[word] : textOf(request.body, 'state');
      if (target !== 'AWAY' && target !== 'HOME' && target !== 'DISARM') throw badField('state', 'incorrect');
      // An empty text would become 0 as a number. `NaN` equals no id, so a request without a
      // partition is refused below.
      const id = Number(textOf(request.body, 'partition') || NaN);
      // -1 selects all partitions, and also finds the single one of a panel without partitions,
      // whose id it is.
      const partitions = Object.values(panel.partitions).filter(partition => id === -1 || partition.id === id);
      if (!partitions.length) throw badField('partition', 'incorrect');
      // Decided for each partition alone: one that isn't ready stays as it is while the others
      // arm, and the reply is the same.
      for (const partition of partitions) arm(panel, partition, target, slot.name);
    }),

    activateSiren: siren(true),
    disabelSiren: siren(false),

    BypassTyco: pm.onPanel(({ panel, slot }, request) => {
      const device = findDevice(panel, 'ZONE', request.query.get('zone') ?? '');
      if (!device?.traits.bypass) throw badField('zone', 'incorrect');
      // Whatever isn't exactly `true`, even a missing value, ends the bypass.
      const enabled = request.query.get('set') === 'true';
      if (device.traits.bypass.enabled === enabled) return;
      device.traits.bypass.enabled = enabled;
      addEvent(panel, pm.now(), {
        kind: enabled ? 'bypassed' : 'bypassEnded',
        partitions: device.partitions ?? [],
        appointment: slot.name,
        zone: device.device_number,
      });
    }),

    getAlarms: pm.inSession(({ panel }) =>
      Object.values(panel.alarms)
        .sort((a, b) => b.at - a.at)
        .flatMap(({ event, at, device: id, type }) => {
          // An alarm outlives its device in the state, but without the device there is nothing to
          // describe, so it is left out.
          const device = panel.devices[id];
          return device ? [{ evt_id: event, datetime: timeOf(at), alarm_type: type, ...described(device) }] : [];
        }),
    ),

    getTroublesTyco: pm.inSession(({ panel }) => troublesOf(panel)),
  };
}
