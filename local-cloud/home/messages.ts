// What the alarm company has written to its customers.
import type { Data } from '../backend/values.ts';
import type { Clock } from '../clock.ts';
import { ANNA, JONAS } from './home.ts';

const DAY = 24 * 3600_000;

/**
 * As written in the list below; `age`, `to` and a missing `state` are turned into the stored form
 * by `messagesOfHome`.
 */
interface Message {
  id: string;
  /**
   * May be missing, as for the yearly visit; the stored record then has no such field either.
   */
  severity?: 'info' | 'warning' | 'alert';
  /** Days ago. */
  age: number;
  subject: string;
  message: string;
  /**
   * 'sent' if missing.
   */
  state?: string;
  /**
   * An email address; Anna's if missing.
   */
  to?: string;
}

/**
 * The last two entries set what the others leave to the defaults: one its state, the other its
 * recipient.
 */
const MESSAGES: readonly Message[] = [
  {
    id: 'connection',
    severity: 'alert',
    age: 0.1,
    subject: 'No connection to your home since 05:50',
    message: `<p>Our centre can't reach the panel at <b>Home</b>.</p>
<p>Please check:</p>
<ul><li>Is the lamp on the panel green?</li>
<li>Does the router in the hall have power?</li></ul>
<p>If the lamp stays red, call us at any hour: <a href="tel:+4790000500">+47&nbsp;900&nbsp;00&nbsp;500</a>.</p>`,
  },
  {
    id: 'battery',
    severity: 'warning',
    age: 3,
    subject: 'Battery of the workshop detector',
    message: '<p>The detector in the workshop reports a low battery. It should be changed within four weeks.</p>',
  },
  {
    id: 'maintenance',
    severity: 'info',
    age: 12,
    subject: 'Maintenance on Sunday night',
    message: '<p>Between 02:00 and 02:30 the app may show no connection. Your alarm works as always.</p>',
  },
  { id: 'visit', age: 24, subject: 'Yearly check of your system', message: 'We will visit you between 10 and 12.' },
  { id: 'draft', severity: 'alert', age: 1, subject: 'Not sent yet', message: 'A draft', state: 'draft' },
  { id: 'other', severity: 'info', age: 2, subject: 'For another customer', message: 'Not for Anna', to: JONAS.email },
];

/**
 * `age` and `to` are taken out, so they don't end up in the record: they become `date.added` and
 * the single entry of `customers`. An age of 0.1 is 2.4 hours before the clock's time. Severity,
 * subject and text pass through unchanged.
 */
export const messagesOfHome = (clock: Clock): Record<string, Data> =>
  Object.fromEntries(
    MESSAGES.map(({ id, age, state = 'sent', to = ANNA.email, ...message }) => [
      `Messages/${id}`,
      {
        id,
        ...message,
        state,
        customers: [to],
        date: { added: new Date(clock.now() - age * DAY).toISOString() },
        parent: { type: 'distributor', id: 'north' },
      },
    ]),
  );
