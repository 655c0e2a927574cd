// Arming, sirens and alarms.
import type { Answers } from '../table.ts';
import { addEvent } from './events.ts';
import { signsIn, type PowerManage } from './powermanage.ts';
import { badField, Refusal, textOf, timeOf } from './reply.ts';
import type { Device, Panel, Partition, State } from './state.ts';

type Target = 'AWAY' | 'HOME' | 'DISARM';

/** The last part of the address, up to version 4.0. */
const STATES: Record<string, Target> = { arm_away: 'AWAY', arm_home: 'HOME', disarm: 'DISARM' };
const KIND = { AWAY: 'armedAway', HOME: 'armedHome', DISARM: 'disarmed' };

/** The state that the partition is in or, during the exit delay, on its way to. */
const targetOf = ({ state }: Partition) => state.replace('EXITDELAY_', '') as Target;
/** Devices and events of a panel without partitions belong to partition 1. */
const numberOf = ({ id }: Partition) => (id === -1 ? 1 : id);

const standsOpen = ({ open, traits }: Device) => !!open && !traits.bypass?.enabled;
const isReady = (panel: Panel, partition: Partition) =>
  !Object.values(panel.devices).some(device => standsOpen(device) && device.partitions?.includes(numberOf(partition)));

export const findDevice = (panel: Panel, type: string, number: string): Device | undefined =>
  Object.values(panel.devices).find(device => device.device_type === type && String(device.device_number) === number);

export function securityAnswers(pm: PowerManage): Answers {
  const arm = (panel: Panel, partition: Partition, target: Target, who: string) => {
    if (targetOf(partition) === target) return;
    // The server accepts the command all the same; only the next status tells.
    if (target !== 'DISARM' && panel.bypassMode !== 'force_arm' && !isReady(panel, partition)) return;
    addEvent(panel, pm.now(), { kind: KIND[target], partitions: [numberOf(partition)], appointment: who });
    if (target === 'DISARM') {
      partition.state = 'DISARM';
      panel.sirenOn = false;
      return;
    }
    const since = (partition.leavingSince = pm.now());
    partition.state = `EXITDELAY_${target}`;
    pm.surroundings.clock.after(partition.exitDelay * 1000, () => {
      if (partition.state === `EXITDELAY_${target}` && partition.leavingSince === since) partition.state = target;
    });
  };

  const siren = (isOn: boolean) =>
    pm.onPanel(({ panel, slot }) => {
      if (panel.sirenOn === isOn) return;
      panel.sirenOn = isOn;
      addEvent(panel, pm.now(), { kind: isOn ? 'sirenOn' : 'sirenOff', partitions: Object.values(panel.partitions).map(numberOf), appointment: slot.name });
    });

  return {
    getPanelStatus: pm.inSession(({ panel }, request) => {
      const partitions = Object.values(panel.partitions).map(partition => ({ id: partition.id, state: partition.state, ready: isReady(panel, partition) }));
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
      const target = word ? STATES[word] : textOf(request.body, 'state');
      if (target !== 'AWAY' && target !== 'HOME' && target !== 'DISARM') throw badField('state', 'incorrect');
      const id = Number(textOf(request.body, 'partition') || NaN);
      const partitions = Object.values(panel.partitions).filter(partition => id === -1 || partition.id === id);
      if (!partitions.length) throw badField('partition', 'incorrect');
      for (const partition of partitions) arm(panel, partition, target, slot.name);
    }),

    activateSiren: siren(true),
    disabelSiren: siren(false),

    BypassTyco: pm.onPanel(({ panel, slot }, request) => {
      const device = findDevice(panel, 'ZONE', request.query.get('zone') ?? '');
      if (!device?.traits.bypass) throw badField('zone', 'incorrect');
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
          const device = panel.devices[id];
          return device
            ? {
                evt_id: event,
                datetime: timeOf(at),
                alarm_type: type,
                zone: device.device_number,
                zone_type: device.zone_type ?? '',
                device_type: device.device_type,
                location: placeOf(device),
                partitions: device.partitions ?? ['ALL'],
              }
            : [];
        }),
    ),

    getTroublesTyco: pm.inSession(({ panel }) =>
      Object.values(panel.devices).flatMap(device =>
        device.warnings
          .filter(({ severity }) => severity === 'TROUBLE')
          .map(({ type }) => ({
            trouble_type: type,
            device_type: device.device_type,
            location: placeOf(device),
            zone_type: device.zone_type ?? '',
            zone: device.zone_type ? device.device_number : null,
            partitions: device.partitions ?? ['ALL'],
          })),
      ),
    ),
  };
}

/** `Living room` → LIVING_ROOM */
const placeOf = ({ traits }: Device) => (traits.location?.name ?? '').toUpperCase().replaceAll(' ', '_');

// ── What happens in the house itself ────────────────────────────────────────────────────────────────────────────────

/** What people in the house can change, by place. */
export type Snapshot = Record<string, string | boolean>;

export const snapshotOf = ({ panels }: State): Snapshot =>
  Object.fromEntries(
    Object.values(panels).flatMap(({ serial, connected, partitions, devices }) => [
      [serial, connected],
      ...Object.values(partitions).map(partition => [`${serial}/partition/${partition.id}`, targetOf(partition)]),
      ...Object.values(devices).map(device => [`${serial}/device/${device.id}`, standsOpen(device)]),
    ]),
  );

/** Logs what was changed from outside; an opened window raises the alarm when its partition is armed. */
export function follow(pm: PowerManage, before: Snapshot): void {
  for (const panel of Object.values(pm.state.panels)) {
    const { serial, connected, partitions, devices } = panel;
    if (before[serial] !== connected) addEvent(panel, pm.now(), { kind: connected ? 'online' : 'offline', partitions: [], appointment: 'Control panel' });
    for (const partition of Object.values(partitions)) {
      const target = targetOf(partition);
      if (before[`${serial}/partition/${partition.id}`] !== target)
        addEvent(panel, pm.now(), { kind: KIND[target], partitions: [numberOf(partition)], appointment: 'Keypad' });
    }
    for (const device of Object.values(devices)) {
      const isArmed = Object.values(partitions).some(
        partition => partition.state !== 'DISARM' && !partition.state.startsWith('EXITDELAY') && device.partitions?.includes(numberOf(partition)),
      );
      if (isArmed && standsOpen(device) && !before[`${serial}/device/${device.id}`]) raiseAlarm(pm.now(), panel, device);
    }
  }
}

function raiseAlarm(now: number, panel: Panel, device: Device): void {
  const clips = Object.values(panel.devices)
    .filter(({ subtype, partitions }) => subtype.includes('CAMERA') && partitions?.some(id => device.partitions!.includes(id)))
    .map(camera => camera.device_number);
  const { event, at } = addEvent(panel, now, { kind: 'burglary', partitions: device.partitions!, appointment: device.name, zone: device.device_number, clips });
  panel.alarms[event] = { event, at, device: device.id, type: 'INTRUSION' };
  device.warnings.push({ type: 'ALARM_IN_MEMORY', severity: 'ALARM' });
  panel.sirenOn = true;
}
