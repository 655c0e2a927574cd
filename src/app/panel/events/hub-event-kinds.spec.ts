import en from '../../../assets/i18n/en.json';
import { HUB_EVENT_KINDS, type HubEventKind } from './hub-event-kinds.ts';

const is = (text: string) => (event: string) => event === text;
const has =
  (...words: string[]) =>
  (event: string) =>
    words.every(word => event.includes(word));

/** The first that fits. */
const WORDS: [HubEventKind, (event: string) => boolean][] = [
  ['armed', is('armed')],
  ['motion', is('motion detected')],
  ['disarmed', is('disarmed')],
  ['nightOn', is('night mode activated')],
  ['nightOff', is('night mode deactivated')],
  ['reset', has('reset')],
  ['accessAsked', has('PRO user has requested')],
  ['accessAllowed', has('allowed access')],
  ['accessDenied', has('denied access')],
  ['userAdded', has('user', 'add')],
  ['userRemoved', has('user', 'remove')],
  ['removed', has('removed')],
  ['added', has('added')],
  ['online', has('online')],
  ['offline', has('offline')],
  ['switchedOn', has('switch', 'on')],
  ['switchedOff', has('switch')],
  ['opened', is('opening detected')],
  ['closed', is('closed')],
  ['pressed', has('pressed')],
];

it('is what the English texts say', () => {
  const events = Object.entries(en).filter(([key]) => key.startsWith('M_'));
  expect(events).toHaveLength(437);
  const kindOf = (text: string) => WORDS.find(([, fits]) => fits(text))?.[0];
  const codes = (kind: HubEventKind) => events.filter(([, text]) => kindOf(text) === kind).map(([key]) => key.slice(2));
  expect(HUB_EVENT_KINDS).toEqual(Object.fromEntries(WORDS.map(([kind]) => [kind, codes(kind).join(' ')])));
});
