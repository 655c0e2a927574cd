/*
 * Answers measurement requests with a series made up on demand, since no past values are stored.
 * The handler turns the duration into a span, keeps the quantities that both the interface and the
 * zone's climate know, and series builds the records. Past values are a pure function of time, the
 * usual values and the start time.
 */
import type { Clock } from '../clock.ts';
import type { Answers } from '../table.ts';
import { forPanel, Refusal } from './access.ts';
import type { Climate, CrowState, Readings } from './state.ts';

type Quantity = keyof Readings;

/** What the measuring units of a sensor measure. */
const INTERFACES: Record<string, readonly Quantity[]> = {
  32533: ['temperature'],
  32532: ['humidity'],
  32535: ['air_pressure'],
  61: ['temperature', 'humidity', 'air_pressure', 'gas_value'],
};

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;
const UNITS = { hour: HOUR, day: DAY, week: 7 * DAY, month: 30 * DAY } as const;
const POINTS = 60;

/** How far a quantity moves up and down in a day. */
const SWINGS: Record<Quantity, number> = { temperature: 90, humidity: 450, air_pressure: 6, gas_value: 28 };

export function climateAnswers(state: CrowState, clock: Pick<Clock, 'now'>): Answers {
  const start = clock.now();
  return {
    getMeasurementsByDevice: forPanel(state, ({ panel }, { place, query }) => {
      const [, count, unit] = /^(\d+)(hour|day|week|month)s?$/.exec(query.get('duration') ?? '') ?? [];
      if (!count) throw new Refusal(400, { duration: ['This is not a valid choice.'] });
      const climate = place['type'] === 'zone' ? panel.climate[place['output_id']!] : undefined;
      const quantities = (INTERFACES[place['interface_id']!] ?? []).filter(quantity => climate?.[quantity] !== undefined);
      // A place without a climate, or an interface that measures nothing there, gives an empty
      // list and no refusal.
      if (!climate || !quantities.length) return { body: [] };
      const span = Number(count) * UNITS[unit as keyof typeof UNITS];
      return { body: series(climate, quantities, Number(place['interface_id']), span, start, clock.now()) };
    }),
  };
}

/** Newest first. The newest is the current value; the others stand at fixed times, so that the past doesn't change. */
function series(climate: Climate, quantities: readonly Quantity[], dect_interface: number, span: number, start: number, now: number): object[] {
  const step = span / POINTS;
  const record = (time: number, valueOf: (quantity: Quantity) => number) => ({
    _id: { panel_time: new Date(time).toISOString(), dect_interface },
    ...Object.fromEntries(quantities.map(quantity => [quantity, valueOf(quantity)])),
  });
  // Past times are whole multiples of the step, strictly before now. One day gives steps of 24
  // minutes; at 10.5 steps the newest past point is 10, at exactly 10 it is 9, so the present
  // isn't repeated.
  const past = Array.from({ length: POINTS }, (_, index) => (Math.ceil(now / step) - 1 - index) * step);
  return [
    record(now, quantity => climate[quantity]!),
    ...past.map(time => record(time, quantity => Math.max(quantity === 'gas_value' ? 0 : -Infinity, pastValue(climate, quantity, time, start)))),
  ];
}

/**
 * At the start time the waves cancel out and the usual value remains. With usual 2100, swing 1 and
 * a wave difference of 0.5, a temperature becomes 2100 + 90 * 0.5 = 2145.
 */
const pastValue = ({ usual }: Climate, quantity: Quantity, time: number, start: number): number =>
  Math.round(usual[quantity]! + SWINGS[quantity] * usual.swing * (wave(time) - wave(start)));

/** Days and nights, slower weather, and a little unrest. */
function wave(time: number): number {
  const days = time / DAY;
  // The terms repeat after one day, about 7 days, 93 minutes and 22 minutes. The daily one peaks
  // at 0.63 of a UTC day, soon after 15:00.
  return Math.sin((days - 0.38) * 2 * Math.PI) + 0.6 * Math.sin(days * 0.9) + 0.08 * Math.sin(days * 97) + 0.05 * Math.sin(days * 411);
}
