import { TestBed } from '@angular/core/testing';
import { frame, told } from '#testing/page';
import { FirebaseChatService } from './chat.service.ts';
import type { ChatMessageRecord } from './help-records.ts';
import { NewMessages } from './new-messages.ts';

it('an alert of somebody with the same name is new, until the reader has seen it, too', async () => {
  const alert = { id: '1', type: 'alert', senderEmail: 'jonas@a', senderName: 'Jonas', seenBy: ['Jonas'], message: '' } as unknown as ChatMessageRecord;
  const chat = { seenMessage: async ({ seenBy }: ChatMessageRecord, name: string) => void seenBy.push(name) };
  TestBed.configureTestingModule({ providers: [...frame(), { provide: FirebaseChatService, useValue: chat }] });
  const [news, son] = [TestBed.inject(NewMessages), { email: 'son@a', name: 'Jonas' }];
  news.announce([alert], son);
  expect([told().toasts, news.among([alert], { email: 'jonas@a', name: 'Jonas' })]).toEqual([['<b>New message from: Jonas (jonas@a)</b>'], []]);
  await news.markSeen([alert], son);
  expect(alert.seenBy).toEqual(['Jonas', 'Jonas (son@a)']);
  expect(TestBed.runInInjectionContext(() => new NewMessages()).among([alert], son)).toEqual([]); // after the next start
});
