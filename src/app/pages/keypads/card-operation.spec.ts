import { TestBed } from '@angular/core/testing';
import { HttpFailure } from '#platform/network/http-request';
import { OpenHub } from '#panel/hub/open-hub';
import { frame, told } from '#testing/page';
import { CardOperation, type Result } from './card-operation.ts';

const waitsFor = (awaitingUserAction: string) => ({ status: 'IN_PROGRESS', awaitingUserAction });
const KEYPAD = waitsFor('SELECT_KEYPAD');
const CARD = waitsFor('PUT_CARD_TO_KEYPAD');
const SUCCESS = { status: 'SUCCESS', awaitingUserAction: 'NONE' };
const GONE = new HttpFailure('Refused', 404);
const LOST = new HttpFailure('No answer', 0);

const answer = vi.fn<() => object>();
const hub = {
  read: async () => {
    const reply = answer();
    if (reply instanceof Error) throw reply;
    return reply;
  },
  order: vi.fn<(name: string) => Promise<void>>(),
};
const bind = vi.fn<() => Promise<unknown>>();
let operation: CardOperation;
let result: Result | undefined;

async function start(isDone?: () => Promise<boolean>): Promise<void> {
  await operation.start(bind, isDone);
  result = undefined;
  void operation.result.then(end => (result = end));
}
const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);

beforeEach(() => {
  vi.useFakeTimers();
  answer.mockReset().mockReturnValue(KEYPAD);
  hub.order.mockReset().mockResolvedValue();
  bind.mockReset().mockResolvedValue({ token: 'it' });
  TestBed.configureTestingModule({ providers: [...frame(), CardOperation, { provide: OpenHub, useValue: hub }] });
  operation = TestBed.inject(CardOperation);
});

it('asks every two seconds, and gives the full time for each step', async () => {
  await start();
  await pass(1);
  expect(answer).not.toHaveBeenCalled();
  await pass(29);
  expect([answer.mock.calls.length, operation.step(), operation.timeLeft()]).toEqual([15, 'keypad', 30]);
  answer.mockReturnValue(CARD);
  await pass(2);
  expect([operation.step(), operation.timeLeft()]).toEqual(['card', 60]);
  answer.mockReturnValue(SUCCESS);
  await pass(2);
  expect([operation.step(), result]).toEqual(['done', 'done']);
  await pass(60);
  expect(answer).toHaveBeenCalledTimes(17);
});

it.each([
  ['nobody came to the keypad', KEYPAD, false, 'expired'],
  ['its answers were lost, but it was done', LOST, true, 'done'],
  ['the hub no longer knows it, because it was done', GONE, true, 'done'],
  ['the hub no longer knows it, and nothing was done', GONE, false, 'expired'],
])('when %s, the list decides', async (_, reply, isDone, end) => {
  answer.mockReturnValue(reply);
  await start(async () => isDone);
  await pass(reply === GONE ? 2 : 59);
  if (reply !== GONE) expect(result).toBeUndefined();
  await pass(1);
  expect(result).toBe(end);
});

it('tells a full card from other failures, in the words of the cloud', async () => {
  answer.mockReturnValue({ status: 'FAILED', awaitingUserAction: 'NONE', errorMessage: { message: 'No free space' }, errorCode: 'CARD_FULL' });
  await start();
  await pass(2);
  expect([result, operation.step(), operation.failure()]).toEqual(['full', 'failed', 'No free space']);
});

describe('the card mode of the hub', () => {
  it('ends once, and no late answer counts', async () => {
    await start();
    await pass(2);
    await Promise.all([operation.end(), operation.end()]);
    answer.mockReturnValue(SUCCESS);
    await pass(90);
    expect(hub.order.mock.calls).toEqual([['exitAccessCardMode']]);
    expect(result).toBeUndefined();
  });

  it.each([
    ['ends before the next try when the answer to the order was lost', LOST, 1],
    ['stays when the order was refused: it may be that of another phone', new HttpFailure('Refused', 409), 0],
  ])('%s', async (_, failure, orders) => {
    bind.mockRejectedValueOnce(failure);
    await expect(operation.start(bind)).rejects.toBe(failure);
    await operation.start(bind);
    expect(hub.order).toHaveBeenCalledTimes(orders);
  });

  it('people hear when it could not be ended, and the next try ends it first', async () => {
    await operation.start(bind);
    hub.order.mockRejectedValueOnce(LOST);
    await operation.end();
    expect(told().toasts).toHaveLength(1);
    await operation.start(bind);
    expect(hub.order).toHaveBeenCalledTimes(2);
  });
});
