import { DateTime } from 'luxon';

/** Degrees from the zenith to the sun's centre when its upper edge is seen at the horizon; the air bends the light. */
const ZENITH = 90.8333;

const rad = (degrees: number) => (degrees * Math.PI) / 180;
const deg = (radians: number) => (radians * 180) / Math.PI;
const within = (value: number, range: number) => ((value % range) + range) % range;

/**
 * When the sun rises or sets on that calendar day, by the clock there. Undefined when it doesn't. As in the Almanac for Computers:
 * other ways to calculate it differ by a minute.
 */
export function sunTime(mode: 'sunrise' | 'sunset', day: DateTime, latitude: number, longitude: number): { hours: number; minutes: number } | undefined {
  const isRise = mode === 'sunrise';
  const east = longitude / 15;
  const time = day.ordinal + ((isRise ? 6 : 18) - east) / 24;
  const anomaly = 0.9856 * time - 3.289;
  const sun = within(anomaly + 1.916 * Math.sin(rad(anomaly)) + 0.02 * Math.sin(rad(2 * anomaly)) + 282.634, 360);
  const ascension = within(deg(Math.atan(0.91764 * Math.tan(rad(sun)))), 360);
  const sameQuadrant = ascension + (Math.floor(sun / 90) - Math.floor(ascension / 90)) * 90;
  const sinDeclination = 0.39782 * Math.sin(rad(sun));
  const cosDeclination = Math.cos(Math.asin(sinDeclination));
  const cosHour = (Math.cos(rad(ZENITH)) - sinDeclination * Math.sin(rad(latitude))) / (cosDeclination * Math.cos(rad(latitude)));
  if (Math.abs(cosHour) > 1) return undefined;
  const hour = (isRise ? 360 - deg(Math.acos(cosHour)) : deg(Math.acos(cosHour))) / 15;
  const universal = within(hour + sameQuadrant / 15 - 0.06571 * time - 6.622 - east, 24);
  const found = DateTime.utc(day.year, day.month, day.day).plus({ minutes: universal * 60 });
  // `found` is on the right day in Greenwich. Far from there it may be another day at home.
  const daysOff = Math.round(found.setZone(day.zone).startOf('day').diff(day.startOf('day'), 'days').days);
  const there = found.minus({ hours: 24 * daysOff }).setZone(day.zone);
  return { hours: there.hour, minutes: there.minute };
}
