import { TestBed } from '@angular/core/testing';
import { Subject } from 'rxjs';
import type { Answer } from '#platform/network/documents';
import { Store } from '#platform/store';
import { CurrentPanel } from '#panel/current-panel';
import { frame } from '#testing/page';
import { FirebaseChatService } from './chat.service.ts';
import { HelpGroups } from './help-groups.ts';
import type { ChatRoomRecord } from './help-records.ts';
import { MemberService } from './member.service.ts';

const room = (id: string) => ({ id, participants: ['anna@example.com'] }) as ChatRoomRecord;

async function start(selectedRoom: string) {
  const answers = new Subject<Answer<ChatRoomRecord>>();
  const createChat = vi.fn(async () => 'new');
  TestBed.configureTestingModule({
    providers: [
      ...frame(),
      HelpGroups,
      { provide: CurrentPanel, useValue: {} },
      { provide: FirebaseChatService, useValue: { createChat, getChatRoomByParticipant: () => answers } },
      { provide: MemberService, useValue: { current: async () => ({ email: 'anna@example.com', name: 'Anna' }) } },
    ],
  });
  const store = TestBed.inject(Store);
  await store.set('selectedRoom', selectedRoom);
  const groups = TestBed.inject(HelpGroups);
  const started = groups.start();
  const hear = async (isCurrent: boolean, ...rooms: string[]) => {
    await vi.waitFor(() => expect(answers.observed).toBe(true), { timeout: 10_000 });
    answers.next({ isCurrent, records: rooms.map(room) });
    TestBed.tick();
    await Promise.race([started, new Promise(resolve => setTimeout(resolve, 50))]);
  };
  return { groups, createChat, hear, store };
}

it('stays with the group of the last time, whatever comes while the connection is away', async () => {
  const { groups, hear, store } = await start('b');
  await hear(true, 'a', 'b');
  expect(groups.chatroom()?.id).toBe('b');
  await hear(false, 'a');
  await hear(false);
  expect(groups.chatroom()?.id).toBe('b');
  await hear(true, 'a');
  expect(groups.chatroom()?.id).toBe('a');
  expect(await store.get('selectedRoom')).toBe('a');
});

it('opens a first group only when the backend has said that there is none', async () => {
  const { createChat, hear } = await start('');
  await hear(false);
  expect(createChat).not.toHaveBeenCalled();
  await hear(true);
  expect(createChat).toHaveBeenCalledTimes(1);
});
