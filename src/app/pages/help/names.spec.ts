import type { ChatMessageRecord } from './help-records.ts';
import { namesIn } from './names.ts';

const written = (senderEmail: string, senderName: string, minute: number) =>
  ({ senderEmail, senderName, timeStamp: `2026-05-01T08:0${minute}:00.000Z` }) as ChatMessageRecord;

it('puts the address beside a name that somebody else bears, too, and beside the names of who writes under several', () => {
  const messages = [written('jonas@a', 'Jonas', 1), written('kari@a', 'Jonas', 2), written('kari@a', 'Kari', 3), written('anna@a', 'Anna', 4)];
  const nameOf = namesIn(messages, { email: 'emil@a', name: 'Emil' });
  expect([nameOf('anna@a', 'Anna'), nameOf('new@a', 'Emma'), nameOf('new@a', '')]).toEqual(['Anna', 'Emma', 'new@a']);
  expect([nameOf('jonas@a', 'Jonas'), nameOf('kari@a', 'Jonas'), nameOf('kari@a', 'Kari')]).toEqual(['Jonas (jonas@a)', 'Jonas (kari@a)', 'Kari (kari@a)']);
  expect([nameOf('new@a', 'Anna'), nameOf('new@a', 'Emil')]).toEqual(['Anna (new@a)', 'Emil (new@a)']);
});
