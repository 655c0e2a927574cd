/*
 * Makes up the events and pictures that a panel has at the start. The daily routine and the rare
 * incidents are collected in any order, cut off 200 minutes before now and sorted; entries that
 * lead to the present state follow. No chance is involved: the same panel, time, days and people
 * give the same result.
 */
import { CODES } from './log.ts';
import { ALWAYS_ACTIVE, TYPES, type CrowEvent, type Panel, type Picture } from './state.ts';

const MINUTE = 60_000;

type Entry = [code: keyof typeof CODES, text: string];

/**
 * What happened in a home before the clouds started: days that resemble each other, pictures, some trouble. Each start gives the
 * same history, moved to now, and it ends with what the panel shows.
 */
export function historyOf(panel: Panel, now: number, { days, people }: { days: number; people: string[] }): Pick<Panel, 'events' | 'pictures'> {
  // Wraps around, so any day number picks somebody; people must not be empty.
  const person = (number: number) => people[number % people.length]!;
  const found: { at: number; entry: Entry; picture?: Omit<Picture, 'created'> }[] = [];
  const note = (at: number, code: Entry[0], text: string, picture?: Omit<Picture, 'created'>) => found.push({ at, entry: [code, text], picture });
  const [main, second] = Object.values(panel.areas).map(({ name }) => name) as [string, string?];
  const [appliance, lights] = [TYPES.socket, TYPES.relay].map(type => Object.values(panel.outputs).find(output => output.type === type)?.name);
  const lock = Object.values(panel.outputs).find(({ type }) => type === TYPES.lock)?.name;
  const cameras = Object.entries(panel.zones).filter(([, { device_config }]) => device_config.camera === 1);

  for (let day = days; day >= 0; day--) {
    // Gives a local time on the day that lies this many days back. Minutes wrap within the hour
    // and don't carry over: 6:31 becomes 6:52:22 for day 3 and 6:06:56 for day 5.
    const at = (hour: number, minute: number) => {
      const date = new Date(now);
      date.setDate(date.getDate() - day);
      return date.setHours(hour, (minute + day * 7) % 60, (day * 17 + minute) % 60, 0);
    };
    note(at(6, 31), 'stayDisarmed', `${main} disarmed by ${person(day)}`);
    if (appliance) note(at(6, 38), 'on', `${appliance} switched on by ${person(day + 1)}`);
    if (lock) note(at(8, 4), 'locked', `${lock} locked by ${person(day)}`);
    note(at(8, 5), 'armed', `${main} armed by ${person(day)}`);
    note(at(15, 42), 'disarmed', `${main} disarmed by ${person(day + 2)}`);
    if (lock) note(at(15, 43), 'unlocked', `${lock} unlocked by ${person(day + 2)}`);
    if (second) note(at(19, 12), 'armed', `${second} armed by ${person(day + 1)}`);
    if (lights) note(at(21, 3), 'on', `${lights} switched on by ${person(day)}`);
    if (lights) note(at(22, 58), 'off', `${lights} switched off by ${person(day + 1)}`);
    note(at(23, 5), 'stayArmed', `${main} stay armed by ${person(day + 1)}`);
    // The first two cameras take turns: even days use the first, odd days the second. With a
    // single camera, odd days have no picture.
    const camera = cameras[day % 2];
    if (camera) note(at(13, 20), 'pictureTaken', `${camera[1].name}: picture taken for ${person(day)}`, { zone: Number(camera[0]), type: 0 });
    // True for days 4, 13, 22 and so on.
    if (camera && day % 9 === 4) {
      note(at(2, 47), 'burglary', `Burglar alarm: ${camera[1].name}`, { zone: Number(camera[0]), type: 1 });
      note(at(2, 48), 'burglaryRestored', `Burglar alarm ended: ${camera[1].name}`, { zone: Number(camera[0]), type: 1 });
    }
  }
  incidents(panel, now, note);

  // Also drops what today's routine would place in the future.
  const past = found.filter(({ at }) => at < now - 200 * MINUTE).sort((a, b) => a.at - b.at);
  // Entries stand 6 minutes apart and the last is 31 minutes old. Ten entries begin 85 minutes
  // ago; up to 29 begin at most 199 minutes ago and so stay behind the cut of the past.
  const recent = latest(panel, person).map((entry, index, all) => ({ at: now - (25 + (all.length - index) * 6) * MINUTE, entry, picture: undefined }));
  const events = [...past, ...recent].map(({ at, entry: [code, text] }): CrowEvent => ({ cid: CODES[code], text, created: new Date(at).toISOString() }));
  // A picture gets the very time of its event, as both come from one entry.
  const pictures = past.flatMap(({ at, picture }) => (picture ? [{ ...picture, created: new Date(at).toISOString() }] : []));
  // Numbers start at 1 with the oldest record, so a higher number means a later one.
  const numbered = <R>(records: R[]) => Object.fromEntries(records.map((record, index) => [index + 1, record]));
  return { events: numbered(events), pictures: numbered(pictures) };
}

/** Rare things, each on a day of its own. */
function incidents({ zones, keypads, outputs }: Panel, now: number, note: (at: number, ...entry: Entry) => void): void {
  // A home without outputs gets no incidents.
  if (!Object.keys(outputs).length) return;
  // Counts in days of 24 hours back from now, not by the calendar as the routine does. The number
  // of days asked for doesn't limit these entries.
  const ago = (days: number, minutes: number) => now - days * 24 * 60 * MINUTE - minutes * MINUTE;
  const flood = Object.values(zones).find(({ type }) => type === ALWAYS_ACTIVE[0]);
  if (flood) {
    note(ago(17, 300), 'flood', `Water leak: ${flood.name}`);
    note(ago(17, 280), 'floodRestored', `Water leak ended: ${flood.name}`);
  }
  for (const { name } of [...Object.values(zones), ...Object.values(keypads)].filter(({ battery_low }) => battery_low))
    note(ago(2, 340), 'batteryLow', `Low battery: ${name}`);
  note(ago(1, 260), 'trouble', 'Trouble: mains power lost');
  note(ago(12, 400), 'installerAllowed', 'Installer access allowed by Anna Berg');
  note(ago(11, 500), 'installerBlocked', 'Installer access ended by Anna Berg');
}

/** The last hours lead to what the panel shows now. */
function latest({ areas, zones, outputs }: Panel, person: (number: number) => string): Entry[] {
  // Oldest first, as the caller gives out times by position. Areas are reversed so that the first
  // one comes last among them, and open zones end up as the newest events.
  return [
    ...Object.values(areas)
      .reverse()
      .map(({ name, state }): Entry => (state === 'armed' ? ['armed', `${name} armed by ${person(0)}`] : ['disarmed', `${name} disarmed by ${person(0)}`])),
    ...Object.values(outputs).flatMap(({ name, type, state }): Entry[] =>
      type === TYPES.lock ? [['locked', `${name} locked by ${person(1)}`]] : state ? [['on', `${name} switched on by ${person(1)}`]] : [],
    ),
    ...Object.values(zones).flatMap(({ name, state }): Entry[] => (state ? [['opened', `${name} opened`]] : [])),
  ];
}
