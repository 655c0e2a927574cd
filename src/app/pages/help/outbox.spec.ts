import { TestBed } from '@angular/core/testing';
import { Store } from '#platform/store';
import { frame } from '#testing/page';
import { FirebaseChatService } from './chat.service.ts';
import type { ChatMessageRecord } from './help-records.ts';
import { Outbox } from './outbox.ts';

it('keeps what another tab couldn’t send yet, and doesn’t send what was given up there', async () => {
  const addChatMessage = vi.fn((_: ChatMessageRecord, _isWanted: () => boolean) => Promise.reject(new Error('no connection')));
  TestBed.configureTestingModule({ providers: [...frame(), { provide: FirebaseChatService, useValue: { addChatMessage } }] });
  const outbox = TestBed.inject(Outbox);
  const alert = { id: 'a', type: 'alert' } as ChatMessageRecord;
  const store = TestBed.inject(Store);
  await store.set('unsentMessages', [{ id: 'b' }]);
  const isSent = outbox.send(alert);
  await vi.waitFor(() => expect(outbox.unsent()).toEqual([{ message: alert, state: 'late' }]), { timeout: 10_000 });
  expect(await store.get('unsentMessages')).toEqual([{ id: 'b' }, alert]);
  new BroadcastChannel('given-up-messages').postMessage(alert.id);
  expect(await isSent).toBe(false);
  expect(addChatMessage.mock.lastCall![1]()).toBe(false);
  expect(outbox.unsent()).toEqual([]);
});
