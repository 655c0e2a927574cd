/*
 * Turns differences between two states of a panel into entries of its event log. `EventLog` keeps
 * a deep copy of the panels; `noteChanges` compares each panel with its copy through the rule
 * tables, writes what they return and then takes a new copy. A rule gets the old and the new value
 * and gives a code name with a text, or undefined when there is nothing to log. All differences
 * since the last copy are put down to one actor per panel, so `noteChanges` has to run before
 * somebody else changes the same panel.
 */
import { isDeepStrictEqual } from 'node:util';
import type { Clock } from '../clock.ts';
import { add } from './lists.ts';
import { armingOf, SHELL, TYPES, type CrowState, type Device, type Panel } from './state.ts';

/** Codes of the events, as the cloud numbers them. */
export const CODES = {
  armed: 3401,
  disarmed: 1401,
  stayArmed: 3441,
  stayDisarmed: 1441,
  panic: 4120,
  panicReset: 3977,
  burglary: 1130,
  burglaryRestored: 3130,
  flood: 1154,
  floodRestored: 3154,
  fire: 1111,
  fireRestored: 3111,
  opened: 4010,
  closed: 8010,
  tamper: 1383,
  tamperRestored: 3383,
  batteryLow: 1384,
  batteryRestored: 3384,
  unreachable: 1381,
  reachable: 3381,
  bypassed: 1570,
  bypassRemoved: 3570,
  on: 4001,
  off: 8001,
  locked: 4052,
  unlocked: 8052,
  pictureStarted: 5202,
  pictureTaken: 5200,
  installerAllowed: 1627,
  installerBlocked: 1628,
  configured: 5000,
  userEdited: 5030,
  userDeleted: 5031,
  userAdded: 5032,
  disconnected: 1350,
  connected: 3350,
  trouble: 1300,
  troublesReset: 3300,
} as const;

type Entry = [code: keyof typeof CODES, text: string];
interface Change {
  name: string;
  from: unknown;
  to: unknown;
  /** Who did it. */
  by: string;
}
type Rule<Item> = (change: Change, item: Item, panel: Panel) => Entry | undefined;

const configured = ({ name, by }: Change): Entry => ['configured', `Settings of ${name} changed by ${by}`];
const renamed = ({ from, to, by }: Change): Entry => ['configured', `${String(from)} renamed to ${String(to)} by ${by}`];
/**
 * Shared by zones, outputs and keypads. Keypads have no other rules, so a change of their `state`
 * is not logged.
 */
const TROUBLES: Record<string, Rule<Device>> = {
  tamper_alarm: ({ name, to }) => (to ? ['tamper', `Tamper alarm: ${name}`] : ['tamperRestored', `Tamper alarm ended: ${name}`]),
  battery_low: ({ name, to }) => (to ? ['batteryLow', `Low battery: ${name}`] : ['batteryRestored', `New battery: ${name}`]),
  supervision_alarm: ({ name, to }) => (to ? ['unreachable', `Connection lost: ${name}`] : ['reachable', `Connection restored: ${name}`]),
  name: renamed,
};

/** Which event follows when a field of a record changes, whoever changed it. */
const RULES: { [Kind in 'areas' | 'zones' | 'outputs' | 'keypads']: Record<string, Rule<Panel[Kind][string]>> } = {
  areas: {
    state({ name, from, to, by }) {
      // Compares armings, not the raw states: `arm in progress` and `armed` are both armed, so the
      // step from one to the other adds no second entry.
      const [before, now] = [armingOf(String(from)), armingOf(String(to))];
      if (before === now) return undefined;
      // The old arming picks the code: leaving stay gives 1441, leaving armed gives 1401.
      if (now === 'disarmed') return [before === 'stay' ? 'stayDisarmed' : 'disarmed', `${name} disarmed by ${by}`];
      return now === 'stay' ? ['stayArmed', `${name} stay armed by ${by}`] : ['armed', `${name} armed by ${by}`];
    },
    panic_alarm: ({ name, to, by }) => (to ? ['panic', `Panic alarm in ${name} by ${by}`] : ['panicReset', `Panic alarm in ${name} reset by ${by}`]),
    name: renamed,
    exit_delay: configured,
    stay_exit_delay: configured,
  },
  zones: {
    state({ name, to }, zone, panel) {
      // Flood and smoke are decided before bypass and areas are looked at, so they count as alarms
      // in a bypassed zone or a disarmed area too.
      if (zone.type === TYPES.flood) return to ? ['flood', `Water leak: ${name}`] : ['floodRestored', `Water leak ended: ${name}`];
      if (zone.type === TYPES.smoke) return to ? ['fire', `Smoke detected: ${name}`] : ['fireRestored', `Smoke cleared: ${name}`];
      // One guarding area is enough. Its state is the current one: a door opened while armed logs
      // a burglary, but if the area is disarmed before the door closes, the closing is logged as a
      // plain `closed`.
      const isGuarded = !zone.bypass && (zone.areas ?? []).some(id => guards(panel.areas[id]?.state, zone.type));
      if (isGuarded) return to ? ['burglary', `Burglar alarm: ${name}`] : ['burglaryRestored', `Burglar alarm ended: ${name}`];
      // Unguarded, only the shell types are worth an entry; a motion detector ends here without
      // one.
      if (!SHELL.includes(zone.type)) return undefined;
      return to ? ['opened', `${name} opened`] : ['closed', `${name} closed`];
    },
    bypass: ({ name, to, by }) => (to ? ['bypassed', `${name} bypassed by ${by}`] : ['bypassRemoved', `Bypass of ${name} removed by ${by}`]),
    ...TROUBLES,
  },
  outputs: {
    state({ name, to, by }, { type }) {
      if (Number(type) === TYPES.lock) return to ? ['locked', `${name} locked by ${by}`] : ['unlocked', `${name} unlocked by ${by}`];
      return to ? ['on', `${name} switched on by ${by}`] : ['off', `${name} switched off by ${by}`];
    },
    ...TROUBLES,
  },
  keypads: TROUBLES,
};

/** Not yet while the people are still on their way out. */
function guards(area = '', type: number): boolean {
  // A motion zone (49) counts in `armed` but not in `stay_armed`, a magnet (50) in both. `arm in
  // progress` matches neither, and an area id without a record arrives as undefined and guards
  // nothing.
  return area === 'armed' || (area === 'stay_armed' && SHELL.includes(type));
}

const PANEL_RULES: { [Field in keyof Panel]?: (change: Change) => Entry | undefined } = {
  state: ({ to }) => (to === 'OFFLINE' ? ['disconnected', 'Panel disconnected'] : ['connected', 'Panel connected']),
  maintenance_until: ({ to, by }) => (to ? ['installerAllowed', `Installer access allowed by ${by}`] : ['installerBlocked', `Installer access ended by ${by}`]),
  phone: ({ by }) => ['configured', `Emergency phones changed by ${by}`],
  recipients: ({ by }) => ['configured', `E-mail notifications changed by ${by}`],
  latitude: ({ by }) => ['configured', `Location of the panel changed by ${by}`],
  troubles({ from, to, by }) {
    const isOn = (key: string, troubles: unknown) => (troubles as Panel['troubles'])[key] === true;
    // The first key that turned true names the entry. When none did, the change is logged as a
    // reset.
    const started = Object.keys(to as object).find(key => isOn(key, to) && !isOn(key, from));
    return started ? ['trouble', `Trouble: ${started.replaceAll('_', ' ')}`] : ['troublesReset', `Troubles reset by ${by}`];
  },
};

/** Compares the panels with what they were, and writes their event logs. */
export class EventLog {
  readonly #state: CrowState;
  readonly #clock: Clock;
  #known: Record<string, Panel> = {};

  constructor(state: CrowState, clock: Clock) {
    this.#state = state;
    this.#clock = clock;
    this.#remember();
  }

  write(panel: Panel, code: keyof typeof CODES, text: string): void {
    add(panel.events, { cid: CODES[code], text, created: this.#clock.iso() });
  }

  /** `actor`: who changed this panel since the last call. */
  noteChanges(actor: (panel: Panel) => string): void {
    for (const [mac, panel] of Object.entries(this.#state.panels)) {
      const before = this.#known[mac];
      // A panel added since the last call has no copy to compare with. It gets one at the end of
      // this call and is logged from then on.
      if (!before) continue;
      // `Anna` becomes `user Anna`; otherwise the last two words of the text would be `by Anna`.
      const by = nameInText(actor(panel));
      const entries = [...recordChanges(before, panel, by), ...userChanges(before, panel, by), ...panelChanges(before, panel, by)];
      for (const [code, text] of entries) this.write(panel, code, text);
    }
    this.#remember();
  }

  #remember(): void {
    // Panels are changed in place, so without the clone the old and new values would be the same
    // objects and never differ. Events and pictures are emptied in the copy only; no rule compares
    // them.
    this.#known = Object.fromEntries(Object.entries(this.#state.panels).map(([mac, panel]) => [mac, structuredClone({ ...panel, events: {}, pictures: {} })]));
  }
}

/** The app takes the last two words of an arming event as the name. */
export const nameInText = (name: string): string => (name.trim().includes(' ') ? name.trim() : `user ${name.trim()}`);

function* recordChanges(before: Panel, panel: Panel, by: string): Iterable<Entry> {
  for (const kind of Object.keys(RULES) as (keyof typeof RULES)[]) {
    for (const [id, now] of Object.entries(panel[kind])) {
      const [old, item] = [before[kind][id], now] as unknown[] as [Record<string, unknown> | undefined, Record<string, unknown>];
      const codes = new Set<string>();
      // A new record has no old one and gets no entries. A removed record is not visited at all,
      // since the loop runs over the current ones.
      for (const [field, rule] of Object.entries(old ? RULES[kind] : {})) {
        if (old![field] === item[field]) continue;
        const entry = (rule as Rule<unknown>)({ name: String(item['name']), from: old![field], to: item[field], by }, item, panel);
        // One entry per code and record: an area renamed and given another `exit_delay` at once
        // logs only the renaming, because `name` stands before `exit_delay` in its rules and both
        // give `configured`.
        if (entry && !codes.has(entry[0])) yield entry;
        if (entry) codes.add(entry[0]);
      }
    }
  }
}

function* userChanges({ users: before }: Panel, { users: now }: Panel, by: string): Iterable<Entry> {
  // The union of both id sets reaches added and deleted users alike. A user replaced under the
  // same id between two calls shows up as edited.
  for (const id of new Set([...Object.keys(before), ...Object.keys(now)])) {
    if (!before[id]) yield ['userAdded', `User ${now[id]!.name} added by ${by}`];
    else if (!now[id]) yield ['userDeleted', `User ${before[id].name} deleted by ${by}`];
    else if (!isDeepStrictEqual(before[id], now[id])) yield ['userEdited', `User ${now[id].name} changed by ${by}`];
  }
}

function* panelChanges(before: Panel, panel: Panel, by: string): Iterable<Entry> {
  for (const [field, rule] of Object.entries(PANEL_RULES)) {
    const [from, to] = [before[field as keyof Panel], panel[field as keyof Panel]];
    // Phones, recipients and troubles are objects that the copy does not share with the live
    // panel, so `===` would report them as changed on every call.
    const entry = isDeepStrictEqual(from, to) ? undefined : rule({ name: '', from, to, by });
    if (entry) yield entry;
  }
}
