import { TestBed } from '@angular/core/testing';
import { TranslatePipe } from '#core/texts/translate.pipe';
import { frame } from '#testing/page';
import { conditionOf, needsAttention, type CrowZone } from './crow-zone.ts';

const [WINDOW, FLOOD, MOTION] = [50, 56, 49];

// Words in danger colour stand between "!", those in success colour between "+".
it.each<[string, Partial<CrowZone>, condition: string, border: boolean]>([
  ['closed window', { type: WINDOW, temperature: 21, rssi: 71 }, '+Closed+ · 21 °C · 71 %', false],
  ['open window', { type: WINDOW, state: true, rssi: 71 }, '!OPEN! · 71 %', true],
  ['open window, weak battery', { type: WINDOW, state: true, battery_low: true, rssi: 71 }, '!OPEN! · !Low battery! / 71 %', true],
  ['closed window, weak battery', { type: WINDOW, battery_low: true, temperature: 21 }, '!Low battery! / 21 °C', false],
  ['closed window, tampered', { type: WINDOW, tamper_alarm: true }, '+Closed+', true],
  ['dry floor', { type: FLOOD }, '+Ready+', false],
  ['wet floor', { type: FLOOD, state: true, rssi: 40 }, '!Water leak detected!! / 40 %', true],
  ['still room', { type: MOTION, rssi: 0 }, '+Ready+ · No signal', false],
  ['somebody in the room', { type: MOTION, state: true }, '!Not ready!', false],
  ['somebody in the room, weak battery', { type: MOTION, state: true, battery_low: true }, '!Not ready! · !Low battery!', false],
  ['tampered detector', { type: MOTION, tamper_alarm: true, rssi: 74 }, '74 %', true],
  ['frost', { type: MOTION, temperature: -4 }, '+Ready+', false],
  ['lost device', { type: WINDOW, supervision_alarm: true, rssi: 0 }, '!Supervision alarm! / No signal', false],
  ['device that may be lost', { type: WINDOW, supervision_alarm: undefined, rssi: 71 }, '!Supervision alarm!', false],
])('%s', (_, known, expected, border) => {
  TestBed.configureTestingModule({ providers: frame() });
  const zone: CrowZone = { id: 1, name: 'Hall', type: WINDOW, state: false, supervision_alarm: false, ...known };
  const marks = { danger: '!', success: '+' };
  const lines = conditionOf(zone, TestBed.inject(TranslatePipe)).map(line =>
    line.map(({ text, color }) => (color ? marks[color] + text + marks[color] : text)).join(' · '),
  );
  expect([lines.join(' / '), needsAttention(zone)]).toEqual([expected, border]);
});
