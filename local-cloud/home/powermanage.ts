/** The PowerManage panels of the demo home, and who has an account on their servers. */
import type { Account, Alarm, Device, Output, Panel, PanelEvent, Partition, Server, Slot, State } from '../powermanage/state.ts';
import { ANNA, CABIN, HARBOUR, SIGRID, JONAS, OLAV, PASSWORD, SYSTEMS, USER_CODE, WORKSHOP, type Person, type System } from './home.ts';

/** Kept free for Kari, who is invited. */
export const CABIN_INVITATION = { slotId: 1, userCode: '2345' };
/** Olav's panel from the older app: the back office doesn't know it yet. */
export const OLAVS_PANEL = { name: 'Farm', serial: 'F4A310', host: CABIN.server!.host };
/**
 * One panel on Cabin's server and one on Harbour's, so she needs an account at both;
 * `powermanageOfHome` adds them.
 */
export const SIGRIDS_PANELS = [
  { name: 'Orchard', serial: '0C4A2D', host: CABIN.server!.host },
  { name: 'Mill', serial: '3111A0', host: HARBOUR.server!.host },
] as const;
/** At the second server, where her account has a password of its own. */
const SIGRIDS_OTHER_PASSWORD = 'Windmill-7';

const HOUR = 3600_000;
const DAY = 24 * HOUR;
/**
 * A template: accounts and panels take a copy by spreading it, so that counting a failure for one
 * doesn't count it for the others.
 */
const NO_FAILURES = { count: 0, blockedUntil: 0 };
/** Alarms, restorals, notices, and whether the panel is online. */
const USUAL_MAILS = 0b111_0000_0110;

/**
 * Servers first, then panels, then accounts, because `add` expects the server to be there.
 */
export function powermanageOfHome(now: number): State {
  // Systems without a server, those of the other vendors, give an empty list and vanish in
  // `flatMap`. Servers are keyed by host, so if two systems shared one, the later system's
  // versions would stand.
  const servers = SYSTEMS.flatMap(({ server }) => (server ? [[server.host, serverOf(server.versions)] as const] : []));
  const state: State = { servers: Object.fromEntries(servers), panels: {} };
  // Keyed by serial. The panels of the older app are included, though `SYSTEMS` doesn't have them.
  for (const panel of [cabin(now), harbour(now), workshop(now), ...older(now)]) state.panels[panel.serial] = panel;
  // Kari has no account anywhere yet: joining "Cabin" begins with a registration.
  add(state, CABIN, account(ANNA), account(OLAV), account(SIGRID), account(JONAS, 'registered'));
  // The spread comes first so that the other password replaces the common one. Jonas is suspended
  // here but merely registered at Cabin's server: status belongs to the account on one server, not
  // to the person.
  add(state, HARBOUR, account(ANNA), account(JONAS, 'suspended'), { ...account(SIGRID), password: SIGRIDS_OTHER_PASSWORD });
  add(state, WORKSHOP, account(ANNA));
  return state;
}

/**
 * Starts without accounts, tokens and sessions; `add` fills in the accounts.
 */
const serverOf = (versions: readonly string[]): Server => ({ versions, accounts: {}, userTokens: {}, sessions: {} });

/**
 * With the status 'registered' the password is empty; 'verified' and 'suspended' both get the
 * common one.
 */
const account = ({ email }: Person, status: Account['status'] = 'verified'): Account => ({
  email,
  status,
  password: status === 'registered' ? '' : PASSWORD,
  accessCode: '',
  names: {},
  failures: { ...NO_FAILURES },
});

/**
 * Changes the given state. A second account with the same email on that server replaces the first,
 * and a system without a server makes it fail.
 */
const add = (state: State, { server }: System, ...accounts: Account[]) => {
  for (const each of accounts) state.servers[server!.host]!.accounts[each.email] = each;
};

/**
 * In this home, `master` is the one caller that passes an email; the other slots have just a code
 * and a name.
 */
const slot = (userCode: string, name: string, partitions: number[], email: string | null = null): Slot => ({
  userCode,
  name,
  email,
  partitions,
  mailMode: USUAL_MAILS,
});
/**
 * Lists the partitions 0, 1 and 2 whatever the panel has, and uses the user code that the panels
 * share.
 */
const master = ({ firstname, lastname, email }: Person) => slot(USER_CODE, `${firstname} ${lastname}`, [0, 1, 2], email);
const partition = (id: number, name: string, exitDelay: number): Partition => ({ id, name, state: 'DISARM', exitDelay });
/**
 * Keys are the ids as strings. With a repeated id, the last record wins.
 */
const byId = <T>(records: T[], idOf: (record: T) => number): Record<string, T> => Object.fromEntries(records.map(record => [idOf(record), record]));

/**
 * Partitions, devices and outputs are given as lists here, and `panel` turns them into records by
 * id. The optional fields are those with a default there.
 */
type Details = Pick<Panel, 'serial' | 'host' | 'model'> & { partitions: Partition[]; devices: Device[]; outputs?: Output[] } & Partial<
    Pick<Panel, 'bypassMode' | 'slots' | 'events' | 'alarms' | 'cameras'>
  >;

/**
 * Defaults first, then the details, then the three records made from lists. A detail replaces its
 * default whole: a panel that passes `slots` loses Anna's slot 0 unless it repeats it, as `cabin`
 * does.
 */
const panel = ({ partitions, devices, outputs = [], ...details }: Details): Panel => ({
  connected: true,
  bypassMode: 'force_arm',
  sirenOn: false,
  slots: { 0: master(ANNA) },
  events: [],
  alarms: {},
  cameras: {},
  failures: { ...NO_FAILURES },
  ...details,
  partitions: byId(partitions, ({ id }) => id),
  devices: byId(devices, ({ id }) => id),
  outputs: byId(outputs, ({ id }) => id),
});

// ── Devices ─────────────────────────────────────────────────────────────────────────────────────────────────────────

type Extra = Partial<Omit<Device, 'traits'>> & { temperature?: number; owner?: number };

/**
 * `temperature` and `owner` are taken out of the extras because they belong under `traits`; the
 * rest can override the defaults, as `renamable: false` does. A trait is left out when there is
 * nothing to tell, so an empty location adds none, but a temperature of 0 would still count.
 * Bypassing is offered for zones alone.
 */
const device = (
  id: number,
  deviceType: string,
  number: number,
  subtype: string,
  name: string,
  location: string,
  { temperature, owner, ...extra }: Extra = {},
): Device => ({
  id,
  device_number: number,
  name,
  device_type: deviceType,
  subtype,
  warnings: [],
  renamable: true,
  ...extra,
  traits: {
    ...(deviceType === 'ZONE' && { bypass: { enabled: false } }),
    ...(owner !== undefined && { owner: { id: owner } }),
    ...(location && { location: { name: location } }),
    ...(temperature !== undefined && { meteo_info: { temperature: { value: temperature } } }),
  },
});

/**
 * The id is 100 plus the zone's number, so zone 3 is device 103. Events and cameras go by the
 * number, alarms by the id; with 100 zones or more, ids would run into those of the sirens from
 * 201 on.
 */
const zone = (number: number, subtype: string, name: string, location: string, zoneType: string, partitions: number[], extra?: Extra) =>
  device(100 + number, 'ZONE', number, subtype, name, location, { zone_type: zoneType, partitions, ...extra });
/**
 * A function rather than a constant, so that each panel has its own object.
 */
const controlPanel = () => device(1, 'CONTROL_PANEL', 1, '', 'Control panel', '', { renamable: false });

/**
 * Makes a new object each time, so two devices never share a warning. `as const` keeps the literal
 * types, which would otherwise widen to `string`.
 */
const alarmInMemory = () => ({ type: 'ALARM_IN_MEMORY', severity: 'ALARM' }) as const;
const lowBattery = () => ({ type: 'LOW_BATTERY', severity: 'TROUBLE' }) as const;

/**
 * The richest panel: two partitions, cameras, outputs and two alarms still in memory. The alarms
 * are taken from the history itself, so that their numbers and times agree with the events.
 */
function cabin(now: number): Panel {
  // Must reach back at least to the leak four days ago. With a count of 10, just three days would
  // be made, no leakage would be found, and building the alarm would fail.
  const events = history(now, 500);
  // The unusual days repeat, so there are several break-ins; the last in the list is the newest,
  // from yesterday's batch.
  const breakIn = events.findLast(({ kind }) => kind === 'burglary')!;
  const leak = events.findLast(({ kind }) => kind === 'leakage')!;
  // Carries over the event's number and time; `id` is the device's id, not the zone's number.
  const alarm = (event: PanelEvent, id: number, type: string): Alarm => ({ event: event.event, at: event.at, device: id, type });
  // Several parts must agree. The alarms name devices 103 and 107, the zones 3 and 7 that carry
  // the warning about an alarm in memory. `cameras` is keyed by zone number, and 3, 4 and 13 are
  // the zones with a camera; the first has the time of the break-in and the last has 0 instead of
  // a time. Slot 1 has to keep the number and code of `CABIN_INVITATION`.
  return panel({
    serial: CABIN.serial,
    host: CABIN.server!.host,
    model: 'PowerMaster 360R',
    bypassMode: 'manual_bypass',
    partitions: [partition(1, 'Cabin', 5), partition(2, 'Boathouse', 10)],
    slots: {
      0: master(ANNA),
      [CABIN_INVITATION.slotId]: slot(CABIN_INVITATION.userCode, 'User 2', [0]),
      2: slot('4321', 'Cleaning', [0]),
    },
    devices: [
      controlPanel(),
      device(2, 'GSM', 1, 'GSM', '', '', { renamable: false }),
      device(3, 'POWER_LINK', 1, 'POWER_LINK', '', '', { renamable: false }),
      zone(1, 'CONTACT_V', 'Front door', 'Entrance', 'EXIT_ENTRY_1', [1]),
      zone(2, 'CONTACT', 'Terrace door', 'Living room', 'PERIMETER', [1]),
      zone(3, 'MOTION_CAMERA', 'Living room camera', 'Living room', 'INTERIOR_FOLLOW', [1], { temperature: 21.5, warnings: [alarmInMemory()] }),
      zone(4, 'MOTION_OUTDOOR_CAMERA', 'Driveway camera', 'Driveway', 'OUTDOOR', [1], { temperature: 6 }),
      zone(5, 'SHOCK_CONTACT_G3', 'Bedroom window', 'Bedroom', 'PERIMETER', [1], { temperature: 18.5, warnings: [lowBattery()] }),
      zone(6, 'S_SMOKE_AND_HEAT', '', 'Kitchen', 'FIRE', [1], { temperature: 22 }),
      zone(7, 'FLOOD_PROBE', 'Under the sink', 'Bathroom', 'FLOOD', [1], { warnings: [alarmInMemory()] }),
      zone(8, 'GLASS_BREAK', 'Veranda', 'Veranda', 'PERIMETER', [1]),
      zone(9, 'TEMPERATURE', 'Freezer', 'Storeroom', 'TEMPERATURE', [1], { temperature: -18.5 }),
      zone(10, 'CO', 'Hallway CO alarm', 'Hallway', 'CO', [1, 2]),
      zone(11, 'CONTACT_AUX', 'Boathouse gate', 'Boathouse', 'EXIT_ENTRY_1', [2]),
      zone(12, 'MOTION_DUAL', 'Boathouse motion', 'Boathouse', 'INTERIOR', [2], { temperature: 8.5 }),
      zone(13, 'MOTION_CAMERA', 'Boathouse camera', 'Boathouse', 'INTERIOR', [2]),
      device(201, 'WL_SIREN', 1, 'INDOOR', 'Hallway siren', 'Hallway', { partitions: [1, 2] }),
      device(211, 'KEYPAD', 1, 'PROXIMITY_KEYPAD', 'Entrance keypad', 'Entrance', { partitions: [1, 2] }),
      device(221, 'KEYFOB', 1, 'KEYFOB_ARM_LED', "Anna's keyfob", '', { partitions: [1], owner: 1 }),
      device(231, 'PROXIMITY_TAG', 1, 'GENERIC_PROXY_TAG', "Anna's tag", '', { partitions: [1, 2], owner: 1 }),
      device(241, 'PGM', 1, 'PGM', 'Gate opener', 'Driveway', { partitions: [1] }),
    ],
    events,
    alarms: { 1: alarm(breakIn, 103, 'INTRUSION'), 2: alarm(leak, 107, 'LEAKAGE') },
    cameras: { 3: breakIn.at, 4: now - 3 * HOUR, 13: 0 },
    outputs: [
      { id: 1, name: 'Heating cable', location: 'Bathroom', class: 'SWITCH', state: 'On' },
      { id: 2, name: 'Outdoor lights', location: 'Driveway', class: 'LIGHT', state: 'Off' },
      { id: 3, name: '', location: 'Veranda', class: 'LIGHT', state: 'Off' },
    ],
  });
}

/**
 * Leaves slots, bypass mode and alarms to the defaults of `panel`, so slot 0 is Anna's. Forty
 * events mean ten days: 40 usual events and 9 unusual ones, of which the oldest nine are cut.
 */
const harbour = (now: number): Panel =>
  panel({
    serial: HARBOUR.serial,
    host: HARBOUR.server!.host,
    model: 'PowerMaster 10',
    partitions: [partition(-1, 'ALL', 8)],
    devices: [
      controlPanel(),
      zone(1, 'CONTACT', 'Office door', 'Office', 'EXIT_ENTRY_1', [1]),
      zone(2, 'MOTION', 'Office motion', 'Office', 'INTERIOR', [1], { temperature: 20 }),
      zone(3, 'SMOKE_HEAT', 'Storeroom smoke alarm', 'Storeroom', 'FIRE', [1]),
      device(211, 'KEYPAD', 1, 'LCD_KEYPAD', 'Keypad', 'Office'),
    ],
    events: history(now, 40),
  });

/**
 * Like Harbour it relies on the defaults, but its single partition has the id 1 and the motion
 * detector reports a low battery.
 */
const workshop = (now: number): Panel =>
  panel({
    serial: WORKSHOP.serial,
    host: WORKSHOP.server!.host,
    model: 'PowerMaster 30',
    partitions: [partition(1, '1', 5)],
    devices: [
      controlPanel(),
      zone(1, 'CONTACT', 'Gate', 'Workshop', 'EXIT_ENTRY_1', [1]),
      zone(2, 'MOTION', 'Workshop motion', 'Workshop', 'INTERIOR', [1], { temperature: 14.5, warnings: [lowBattery()] }),
      device(221, 'KEYFOB', 1, 'BASIC_KEYFOB', 'Keyfob', '', { owner: 1 }),
    ],
    events: history(now, 40),
  });

/**
 * Joins Olav's panel and Sigrid's two into one list with their owners. The names of the panels are
 * dropped here, as `Panel` is built from serial and host. Slot 0 has to be given, since the
 * default would be Anna's; its email is null, so the slot holds the owner's name and code but no
 * link to an account.
 */
const older = (now: number): Panel[] =>
  [{ ...OLAVS_PANEL, owner: OLAV }, ...SIGRIDS_PANELS.map(each => ({ ...each, owner: SIGRID }))].map(({ serial, host, owner }) =>
    panel({
      serial,
      host,
      model: 'PowerMaster 10',
      partitions: [partition(-1, 'ALL', 8)],
      slots: { 0: { ...master(owner), email: null }, 1: slot('4321', 'Neighbour', [0]) },
      devices: [controlPanel(), zone(1, 'CONTACT', 'Barn door', 'Barn', 'EXIT_ENTRY_1', [1])],
      events: history(now, 10),
    }),
  );

// ── What has happened ───────────────────────────────────────────────────────────────────────────────────────────────

const ANNA_BERG = `${ANNA.firstname} ${ANNA.lastname}`;

/** Hours before the end of the day, what, and who or where. */
type Line = [hours: number, kind: string, appointment: string, zone?: number, clips?: number[]];
/**
 * Its length also tells `history` how many days to make. The hours count back from the end of a
 * day, and the newest day ends one and a half hours before `now`, so the 0 at the end is the
 * latest disarming.
 */
const USUAL_DAY: Line[] = [
  [17.8, 'armedHome', ANNA_BERG],
  [9.5, 'disarmed', ANNA_BERG],
  [8.6, 'armedAway', ANNA_BERG],
  [0, 'disarmed', ANNA_BERG],
];
/** By how many days ago they happened. */
const UNUSUAL: Record<number, Line[]> = {
  1: [
    [4.2, 'burglary', 'Living room camera', 3, [3, 4]],
    [4.1, 'restored', 'Living room camera', 3],
  ],
  2: [[12, 'lowBattery', 'Bedroom window', 5]],
  4: [
    [3, 'leakage', 'Under the sink', 7],
    [2.4, 'restored', 'Under the sink', 7],
  ],
  6: [
    [6, 'mainsFailure', 'Control panel'],
    [5.2, 'mainsRestored', 'Control panel'],
  ],
  9: [
    [20, 'offline', 'Control panel'],
    [19.8, 'online', 'Control panel'],
  ],
  13: [
    [7, 'tamper', 'Entrance keypad'],
    [6.9, 'tamperRestored', 'Entrance keypad'],
  ],
};

/** The newest `count` events of a house that is lived in, oldest first; the last is a disarming one and a half hours ago. */
function history(now: number, count: number): PanelEvent[] {
  // Counts usual events alone: 500 need 500 / 4 = 125 days. Unusual ones merely add a surplus,
  // which is cut below. They come round every 29 days, so the break-in of day 1 is there again on
  // day 30.
  const days = Array.from({ length: Math.ceil(count / USUAL_DAY.length) }, (_, daysAgo) =>
    [...USUAL_DAY, ...(UNUSUAL[daysAgo % 29] ?? [])].map(([hours, kind, appointment, zone, clips]): Omit<PanelEvent, 'event'> => {
      // Moves an event up to 40 minutes earlier, so that days don't look alike, yet the same on
      // each run. For yesterday's 17.8 hours it is (37 + 231.4) % 40 = 28.4 minutes. The newest
      // disarming isn't moved.
      const atHome = hours > 0 || daysAgo > 0 ? ((daysAgo * 37 + hours * 13) % 40) * 60_000 : 0;
      // Events with a zone keep their exact time, so the break-in and its restoral stay six
      // minutes apart. Those without one may move by different amounts: a pair less than 40
      // minutes apart could change places, so check a new one. Rounding is needed because the
      // hours are fractions.
      return {
        kind,
        at: Math.round(now - 1.5 * HOUR - daysAgo * DAY - hours * HOUR - (zone ? 0 : atHome)),
        partitions: [1],
        appointment,
        ...(zone && { zone }),
        ...(clips && { clips }),
      };
    }),
  );
  // The days were made newest first, with the unusual events at the end of each, hence the
  // sorting. The cut must follow it to keep the newest, and numbering comes after the cut, so a
  // list starts at 1001 whatever its length; 500 events end at 1500.
  return days
    .flat()
    .sort((a, b) => a.at - b.at)
    .slice(-count)
    .map((event, index) => ({ event: 1001 + index, ...event }));
}
