import { TestBed } from '@angular/core/testing';
import { Subject } from 'rxjs';
import { Documents, type Answer } from '#platform/network/documents';
import { Store } from '#platform/store';
import { appear, click, enterPage, find, inModal, settle } from '#testing/page';
import { MessageDetailsPage } from './message-details.page.ts';
import { MessageService, type Message } from './message.service.ts';
import { MessagesPage } from './messages.page.ts';

const message: Message = {
  id: '1',
  customers: ['anna@example.com'],
  state: 'sent',
  date: { added: '2026-03-05T14:07:00' },
  subject: 'Call <b>us</b>',
  message: '<p>Red&nbsplamp &amp; siren</p> now <broken',
  severity: 'alert',
  parent: { type: 'distributor', id: 'north' },
  title: 'North Alarm',
};

/** Answers each query by its collection. */
function backend() {
  const answers = new Map<string, Subject<Answer<object>>>();
  const live = vi.fn((collection: string) => {
    const answer = new Subject<Answer<object>>();
    answers.set(collection, answer);
    return answer;
  });
  const say = async (collection: string, ...records: object[]) => {
    answers.get(collection)!.next({ records, isCurrent: true });
    await settle();
  };
  return { live, say, answers };
}

const open = ({ live }: ReturnType<typeof backend>): Promise<HTMLElement> =>
  enterPage(MessagesPage, { providers: [{ provide: Documents, useValue: { live } }] });

const rows = (page: HTMLElement) => [...page.querySelectorAll('ion-item')].map(row => row.textContent.replace(/\s+/g, ' ').trim());

it('shows messages as plain lines with their senders, follows each change, and remembers the filter', async () => {
  const cloud = backend();
  const page = await open(cloud);
  await cloud.say('Messages', message, { ...message, id: '2', severity: undefined, parent: { type: '../Systems', id: 'home' } });
  expect(rows(page)).toEqual([]); // until the sender is known
  await cloud.say('Distributors', { name: 'North Alarm' });
  expect(rows(page)).toEqual([
    'North Alarm14:07 · Mar 05Call <b>us</b>Red lamp &amp; siren now',
    'Norvane14:07 · Mar 05Call <b>us</b>Red lamp &amp; siren now',
  ]);
  expect(cloud.live.mock.calls.map(([collection]) => collection)).toEqual(['Messages', 'Distributors']);

  find(page, 'ion-segment').dispatchEvent(new CustomEvent('ionChange', { detail: { value: 'info' } }));
  await settle();
  expect(rows(page)).toEqual([]);
  expect(page.textContent).not.toContain('No messages');
  expect(await TestBed.inject(Store).get('selectedSeverity')).toBe('info');

  await cloud.say('Messages');
  expect(page.textContent).toContain('No messages');
});

it('never says that there are none when that isn’t known', async () => {
  const cloud = backend();
  const page = await open(cloud);
  cloud.answers.get('Messages')!.error(new Error('offline'));
  await settle();
  expect(page.textContent).not.toContain('No messages');
  await click(page, 'app-load-failed ion-button');
  await cloud.say('Messages');
  expect(page.textContent).toContain('No messages');
});

it('shows a name that comes late', async () => {
  vi.useFakeTimers();
  const cloud = backend();
  TestBed.configureTestingModule({ providers: [{ provide: Documents, useValue: cloud }] });
  const titles: string[][] = [];
  TestBed.inject(MessageService)
    .getMessagesByEmail('anna@example.com')
    .subscribe(({ records }) => titles.push(records.map(({ title }) => title)));
  cloud.answers.get('Messages')!.next({ records: [message], isCurrent: true });
  await vi.advanceTimersByTimeAsync(5000);
  cloud.answers.get('Distributors')!.next({ records: [{ name: 'North Alarm' }], isCurrent: true });
  expect(titles).toEqual([[''], ['North Alarm']]);
});

it('shows the HTML of a message, but runs nothing of it', async () => {
  const body = '<p>Is the <b>lamp</b> red?</p><script>document.title = "run"</script><img src="x" onerror="document.title = \'run\'">';
  const page = await enterPage(MessageDetailsPage, { providers: [inModal(() => undefined)], inputs: { message: { ...message, message: body } } });
  const letter = await appear(page, '.letter');
  expect(letter.querySelector('h1 b')?.textContent).toBe('us');
  expect(letter.querySelector('p b')?.textContent).toBe('Alert');
  expect(letter.innerHTML).toContain('Is the <b>lamp</b> red?');
  expect(letter.innerHTML).not.toMatch(/script|onerror/);
  expect(letter.textContent).toContain('Mar 05, 2026, 14:07');
});

it('opens a link of a message outside, and stays where it is', async () => {
  const opened = vi.spyOn(window, 'open').mockReturnValue(null);
  const body = '<a href="https://example.com/offer"><b>More</b></a>';
  const page = await enterPage(MessageDetailsPage, { providers: [inModal(() => undefined)], inputs: { message: { ...message, message: body } } });
  const click = new MouseEvent('click', { bubbles: true, cancelable: true });
  (await appear(page, '.letter a b')).dispatchEvent(click);
  expect([click.defaultPrevented, opened.mock.calls]).toEqual([true, [['https://example.com/offer', '_blank', 'noopener']]]);
});
