// What a panel tells about itself, its devices and its history.
import type { Answers } from '../table.ts';
import { camerasOf, findDevice, troublesOf } from './devices.ts';
import { addEvent, eventReply, languageOf } from './events.ts';
import type { PowerManage } from './powermanage.ts';
import { badField, textOf, timeOf } from './reply.ts';
import type { Panel } from './state.ts';

const HOUR = 3600_000;
/** How long a home device takes to do as it is told. */
const SWITCHING = 4000;
/**
 * Eleven bits, so 2047 is the highest mode that `registerEmailNotification` accepts.
 */
const ALL_MAILS = 0b111_1111_1111;

/**
 * A panel without partitions keeps its whole state under the key -1.
 */
const hasPartitions = ({ partitions }: Panel) => !partitions[-1];

/**
 * Readings go through `inSession`, and so does the mail mode, which belongs to the slot. Renaming
 * and switching, which act on the panel's own equipment, go through `onPanel`.
 */
export function panelAnswers(pm: PowerManage): Answers {
  return {
    getPanelInfo: pm.inSession(({ panel }, request) => {
      const { serial, model, bypassMode, devices, alarms } = panel;
      const general = {
        serial,
        model,
        bypass_mode: bypassMode,
        partitions: Object.values(panel.partitions).map(({ id, name, exitDelay }) => ({ id, name, exit_delay_time: exitDelay })),
      };
      // One handler serves two addresses: the general one gets counts, the other gets the
      // features.
      if (request.path.endsWith('/general_panel_info')) {
        return {
          ...general,
          enabled_partition_mode: hasPartitions(panel),
          alarm_amount: Object.keys(alarms).length,
          alert_amount: 0,
          camera_amount: camerasOf(panel).length,
          trouble_amount: troublesOf(panel).length,
        };
      }
      return {
        ...general,
        manufacturer: 'Visonic',
        features: {
          alerts: true,
          disabling_siren: true,
          enabling_siren: true,
          outputs_setup: Object.keys(panel.outputs).length > 0,
          set_date_time: false,
          video_on_demand: camerasOf(panel).length > 0,
          wi_fi_connection: Object.values(devices).some(({ device_type }) => device_type === 'POWER_LINK'),
        },
      };
    }),

    getFeatureSet: pm.inSession(({ panel }) => ({
      events: { is_enabled: true },
      partitions: { is_enabled: hasPartitions(panel), max_partitions: hasPartitions(panel) ? 3 : 1 },
    })),

    getDevices: pm.inSession(({ panel }) =>
      Object.values(panel.devices).map(({ open, ...device }) =>
        open ? { ...device, warnings: [{ type: 'OPEN', severity: 'NORMAL' }, ...device.warnings] } : device,
      ),
    ),

    setPanelName: pm.onPanel(({ panel }, request) => {
      // An unknown device and one that may not be renamed get the same refusal.
      const device = findDevice(panel, textOf(request.body, 'class'), textOf(request.body, 'id'));
      if (!device?.renamable) throw badField('id', 'incorrect');
      device.name = textOf(request.body, 'name');
    }),

    getTycoEvents: pm.inSession(({ panel }, request) => panel.events.map(event => eventReply(event, languageOf(request.headers['accept-language'])))),

    emailNotifications: pm.inSession(({ slot }) => ({ mode: ALL_MAILS, recipient_mode: slot.mailMode })),

    registerEmailNotification: pm.inSession(({ slot }, request) => {
      // Without `NaN`, an empty mode would become 0, which is in range. A mode of "0" is a
      // non-empty string and still passes.
      const mode = Number(textOf(request.body, 'mode') || NaN);
      // Written as a negation because `NaN` fails both comparisons and so is refused too.
      if (!(mode >= 0 && mode <= ALL_MAILS)) throw badField('mode', 'incorrect');
      slot.mailMode = mode;
    }),

    homeAutomationDevices: pm.inSession(({ panel }) =>
      Object.values(panel.outputs).map(({ location, ...output }) => ({ ...output, location: { name: location } })),
    ),

    sendHomeAutCommand: pm.onPanel(({ panel, slot }, request) => {
      const output = panel.outputs[textOf(request.body, 'id')];
      const state = textOf(request.body, 'value');
      if (!output) throw badField('id', 'incorrect');
      if (state !== 'On' && state !== 'Off') throw badField('value', 'incorrect');
      // The answer goes out before anything is switched; a reading within the next four seconds
      // shows the old state.
      pm.surroundings.clock.after(SWITCHING, () => {
        // Compared when the time is up, not when asked: two equal commands in quick succession
        // switch and log once.
        if (output.state === state) return;
        output.state = state;
        addEvent(panel, pm.now(), { kind: state === 'On' ? 'switchedOn' : 'switchedOff', partitions: [1], appointment: slot.name });
      });
    }),

    meteoInfo: pm.inSession(({ panel }, request) => {
      const zones = (request.query.get('zones') ?? '').split(',');
      const days = Number(request.query.get('period'));
      // A missing period becomes 0 and is refused here.
      if (!(days >= 1 && days <= 90)) throw badField('period', 'incorrect');
      return zones.flatMap(zone => {
        const value = findDevice(panel, 'ZONE', zone)?.traits.meteo_info?.temperature.value;
        // Zones that are unknown or measure no temperature are left out. Testing for undefined
        // keeps a reading of 0 degrees.
        return value === undefined ? [] : [{ zone: Number(zone), temperature: temperatures(pm.now(), days, value) }];
      });
    }),
  };
}

/** Newest first, about a hundred for each period; they end in what the sensor says now. */
function temperatures(now: number, days: number, current: number): { date: string; value: number }[] {
  // For 7 days a step is 168 / 96 = 1.75 hours.
  const step = (days * 24 * HOUR) / 96;
  // A daily swing of 1.5 degrees with a slower and a quicker wave on top. It depends on the time
  // alone, so the curve has the same shape in every request.
  const at = (time: number) =>
    1.5 * Math.sin((time / (24 * HOUR)) * 2 * Math.PI - 2) + Math.sin(time / (6.3 * 24 * HOUR)) + 0.3 * Math.sin(time / (1.7 * HOUR));
  // One more than the 96 steps, so that both ends of the period are included.
  return Array.from({ length: 97 }, (_, index) => {
    const time = now - index * step;
    // Subtracting `at(now)` makes the first value the current one, rounded to half degrees: 21.3
    // gives Math.round(42.6) / 2 = 21.5.
    return { date: timeOf(time), value: Math.round((current + at(time) - at(now)) * 2) / 2 };
  });
}
