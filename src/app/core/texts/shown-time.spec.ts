import { tycoTime, shownTime } from './shown-time.ts';

const { TZ } = process.env;
afterEach(() => (TZ === undefined ? delete process.env['TZ'] : (process.env['TZ'] = TZ)));

it.each([
  ['UTC', '2026-03-14 07:42:10', '07:42:10 · 14.03.2026'],
  ['Asia/Kolkata', '2026-03-14 09:05:00', '14:35:00 · 14.03.2026'],
  ['America/St_Johns', '2026-01-01 01:15:00', '21:45:00 · 31.12.2025'],
  ['Europe/Oslo', '2026-03-29 00:59:59', '01:59:59 · 29.03.2026'],
  ['Europe/Oslo', '2026-03-29 01:00:00', '03:00:00 · 29.03.2026'],
  ['Europe/Oslo', '2026-10-25 00:30:00', '02:30:00 · 25.10.2026'],
  ['Europe/Oslo', '2026-10-25 01:30:00', '02:30:00 · 25.10.2026'],
])("shows PowerManage's time by the clock of %s: %s", (zone, text, shown) => {
  process.env['TZ'] = zone;
  expect(shownTime(tycoTime(text))).toBe(shown);
});

it('shows nothing in place of a time that it cannot read', () => {
  expect(shownTime(tycoTime('yesterday'))).toBe('');
});
