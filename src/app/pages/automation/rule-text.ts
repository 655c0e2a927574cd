import { DateTime } from 'luxon';
import type { TranslatePipe } from '#core/texts/translate.pipe';
import type { TextKey } from '#core/texts/translate.service';
import type { RuleDraft } from './draft.ts';
import { clock, isElsewhere } from './home-time.ts';
import { sunModeOf } from './next-run.ts';
import { isSchedule, isTimeWindow, type Action, type Condition, type DeviceStates, type Happening, type Schedule } from './rule.ts';

type Texts = Pick<TranslatePipe, 'transform' | 'word'>;

/** From Sunday on. */
const DAYS = ['SUN', 'MON', 'TUE', 'WED', 'THU', 'FRI', 'SAT'] as const satisfies readonly TextKey[];
/** With the numbers that stand for the days in rules. */
export const WEEK = DAYS.map((text, value) => ({ value, text }));
const SUN = { sunrise: 'SUNRISE', sunset: 'SUNSET' } as const;

const daysText = (tp: Texts, days: readonly number[], between: string) => days.map(day => tp.transform(DAYS[day]!)).join(between);
const lower = (tp: Texts, key: TextKey) => tp.transform(key).toLowerCase();
const zoneText = (tp: Texts, timezone: string) => ` · ${lower(tp, 'TIMEZONE')}: ${timezone}`;

/** When it runs next; before it is saved, the time that was chosen. All times are those of the home. */
const timeOf = ({ nextDate, timezone, hours, minutes }: Schedule): string =>
  nextDate ? DateTime.fromISO(nextDate, { zone: timezone }).toFormat('HH:mm') : clock(hours, minutes);

function happeningText(tp: Texts, { name: { action, device, state } }: Pick<Happening, 'name'>): string {
  return `${tp.word(action)} (${state ? `${tp.word(state)}: ` : ''}${device})`;
}

// The wizard makes rules that do one thing, under one condition. Rules from elsewhere may hold more, and all of it must be shown.
const each = (texts: readonly string[]) => [...new Set(texts)].join(', ');
const actionText = (tp: Texts, actions: readonly Action[]) => each(actions.map(({ function: name }) => tp.word(name)));
const statesText = (tp: Texts, { all }: DeviceStates) => each(all.map(state => happeningText(tp, state)));

/** The three lines of a rule while people put it together. Empty: nothing was chosen, no condition is wanted, or this app doesn't understand it. */
export function wizardTexts(tp: Texts, { trigger, actions, condition }: RuleDraft): Record<keyof RuleDraft, string> {
  const when = (schedule: Schedule) => {
    const mode = sunModeOf(schedule);
    const days = daysText(tp, schedule.days, ',');
    return `${tp.transform(mode ? SUN[mode] : 'SCHEDULE')} (${timeOf(schedule)}) · ${lower(tp, 'REPEAT')}: ${days}${zoneText(tp, schedule.timezone)}`;
  };
  const onlyIf = (condition: Condition) => {
    if (!isTimeWindow(condition)) return statesText(tp, condition);
    const [start, end, days] = condition.all;
    return `${tp.transform('SCHEDULE')} (${start.value} - ${end.value}) · ${daysText(tp, days.value, ',')}${zoneText(tp, condition.timezone)}`;
  };
  return {
    trigger: !trigger ? '' : isSchedule(trigger) ? when(trigger) : happeningText(tp, trigger),
    actions: actions?.length ? `${actionText(tp, actions)} (${actions.map(({ deviceName }) => deviceName).join(', ')})` : '',
    condition: condition ? onlyIf(condition) : '',
  };
}

/** A rule as its card tells it. What this app doesn't understand reads "unknown". The time zone stands there when the phone is in another one. */
export function cardTexts(tp: Texts, { trigger, actions, condition }: RuleDraft, locale: string) {
  const unknown = tp.transform('UNKNOWN');
  const zone = (timezone: string) => (isElsewhere(timezone) ? zoneText(tp, timezone) : '');
  const when = (): string[] => {
    if (!trigger) return [`${tp.transform('TRIGGER')}: ${unknown}`];
    if (!isSchedule(trigger)) return [`${tp.transform('TRIGGER')}: ${happeningText(tp, trigger)}`];
    const mode = sunModeOf(trigger);
    const date = trigger.nextDate && DateTime.fromISO(trigger.nextDate, { zone: trigger.timezone }).setLocale(locale).toLocaleString(DateTime.DATE_SHORT);
    return [
      `${tp.transform('AT')}: ${date ? `${date} · ` : ''}${timeOf(trigger)}${mode ? ` (${tp.transform(SUN[mode])})` : ''}${zone(trigger.timezone)}`,
      `${tp.transform('REPEAT')}: ${daysText(tp, trigger.days, ', ')}`,
    ];
  };
  const onlyIf = () => {
    if (condition === null) return tp.transform('NONE');
    if (!condition) return unknown;
    if (!isTimeWindow(condition)) return statesText(tp, condition);
    const [start, end, days] = condition.all;
    return `${tp.transform('SCHEDULE')} (${start.value} - ${end.value} · ${daysText(tp, days.value, ', ')})${zone(condition.timezone)}`;
  };
  return {
    title: actions ? actionText(tp, actions) : unknown,
    devices: actions?.map(({ deviceName }) => deviceName).join(', ') ?? '',
    when: when(),
    condition: `${tp.transform('CONDITION')}: ${onlyIf()}`,
  };
}
