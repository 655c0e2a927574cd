import { HttpFailure } from '#platform/network/http-request';
import { carryOutOnce } from './carry-out-once.ts';

const NO_REPLY = new HttpFailure('No connection', 0);
const refusal = (status: number, words: string) => new HttpFailure(`Refused with ${status}`, status, { detail: words });

/** A cloud with rooms. What `happens` to the next requests: the answer is lost before or after the work, or nobody can read. */
function cloud(...happens: ('lost on the way' | 'answer lost' | 'unreadable' | 'fine')[]) {
  const rooms = new Set(['Hall']);
  const asked: string[] = [];
  const next = async <T>(what: string, work: () => T): Promise<T> => {
    asked.push(what);
    const event = happens.shift() ?? 'fine';
    if (event === 'lost on the way' || event === 'unreadable') throw NO_REPLY;
    const result = work();
    if (event === 'answer lost') throw NO_REPLY;
    return result;
  };
  const refuse = (status: number, words: string) => {
    throw refusal(status, words);
  };
  return {
    rooms,
    asked,
    add: (name: string) => () => next('add', () => (rooms.has(name) ? refuse(400, 'exists') : rooms.add(name) && name)),
    delete: (name: string) => () => next('delete', () => rooms.delete(name) || refuse(404, 'not found')),
    find: (name: string) => () => next('read', () => (rooms.has(name) ? name : undefined)),
    misses: (name: string) => () => next('read', () => !rooms.has(name)),
  };
}

describe('a command whose answer is lost', () => {
  it.each([
    ['no reply', NO_REPLY],
    ['a server that fails', refusal(502, 'Bad gateway')],
    ['a phone’s plugin that fails in its own words', new Error('timeout')],
    ['the backend away', Object.assign(new Error('Failed'), { code: 'auth/network-request-failed' })],
  ])('has worked when the cloud shows it: %s', async (_, failure) => {
    const carryOut = carryOutOnce();
    expect(
      await carryOut(
        () => Promise.reject(failure),
        async () => ({ id: 7 }),
      ),
    ).toEqual({ id: 7 });
  });

  it('has failed when the cloud shows that nothing was done, and when nobody knows', async () => {
    const { add, find, rooms } = cloud('lost on the way', 'fine', 'lost on the way', 'unreadable');
    await expect(carryOutOnce()(add('Loft'), find('Loft'))).rejects.toBe(NO_REPLY);
    await expect(carryOutOnce()(add('Loft'), find('Loft'))).rejects.toBe(NO_REPLY);
    expect([...rooms]).toEqual(['Hall']);
  });

  it.each(['add', 'delete'] as const)('is not sent twice when the next try can see its work: %s', async command => {
    const home = cloud('answer lost', 'unreadable');
    const carryOut = carryOutOnce();
    const again = () => (command === 'add' ? carryOut(home.add('Loft'), home.find('Loft')) : carryOut(home.delete('Hall'), home.misses('Hall')));
    await expect(again()).rejects.toBe(NO_REPLY);
    expect(await again()).toBeTruthy();
    expect(home.asked).toEqual([command, 'read', 'read']);
  });

  it.each(['add', 'delete'] as const)('has worked when the next try is refused because of it: %s', async command => {
    const home = cloud('answer lost', 'unreadable', 'unreadable');
    const carryOut = carryOutOnce();
    const again = () => (command === 'add' ? carryOut(home.add('Loft'), home.find('Loft')) : carryOut(home.delete('Hall'), home.misses('Hall')));
    await expect(again()).rejects.toBe(NO_REPLY);
    expect(await again()).toBeTruthy();
    expect(home.asked).toEqual([command, 'read', 'read', command, 'read']);
  });

  it('leaves no doubt behind once it is known to have worked', async () => {
    const { add, find } = cloud('answer lost');
    const carryOut = carryOutOnce();
    await carryOut(add('Loft'), find('Loft'));
    await expect(carryOut(add('Hall'), find('Hall'))).rejects.toMatchObject({ error: { detail: 'exists' } });
  });

  it('keeps nobody waiting for a cloud that is silent', async () => {
    vi.useFakeTimers();
    const result = carryOutOnce()(
      () => Promise.reject(NO_REPLY),
      () => new Promise<boolean>(() => undefined),
    ).catch((failure: unknown) => failure);
    await vi.advanceTimersByTimeAsync(10_000);
    expect(await result).toBe(NO_REPLY);
  });
});

describe('a command that is refused', () => {
  it('at the first try has failed, and nothing is read', async () => {
    const home = cloud();
    await expect(carryOutOnce()(home.add('Hall'), home.find('Hall'))).rejects.toMatchObject({ error: { detail: 'exists' } });
    expect(home.asked).toEqual(['add']);
  });

  it('has nothing left to do when somebody else has deleted it', async () => {
    const home = cloud();
    await carryOutOnce()(home.delete('Loft'), home.misses('Loft'));
    expect(home.asked).toEqual(['delete', 'read']);
  });
});
