import { HttpFailure } from '#platform/network/http-request';
import { makeOnce } from './make-once.ts';

interface Room {
  id: number;
  name: string;
  color: string;
}
type Event = 'fine' | 'no connection' | 'answer lost' | 'arrives with the next' | 'refused';
const OFFLINE = new HttpFailure('No connection', 0);

/** A cloud with a room "Hall"; what happens to the requests that add or change one, and to the readings. */
function form(orders: Event[], outcomes: readonly Event[] = []) {
  const readings = [...outcomes];
  const rooms: Room[] = [{ id: 1, name: 'Hall', color: 'red' }];
  let late: (() => unknown) | undefined;
  const ask = async <T>(events: Event[], work: () => T): Promise<T> => {
    const event = events.shift() ?? 'fine';
    if (events === orders) late = void late?.();
    if (event === 'arrives with the next') late = work;
    if (event === 'arrives with the next') throw OFFLINE;
    if (event === 'no connection') throw OFFLINE;
    if (event === 'refused') throw new HttpFailure('Refused', 400);
    const result = work();
    if (event === 'answer lost') throw OFFLINE;
    return result;
  };
  const save = makeOnce({
    list: () => ask(readings, () => structuredClone(rooms)),
    make: (wanted: Omit<Room, 'id'>) => ask(orders, () => void rooms.push({ id: rooms.length + 1, ...wanted })),
    isFrom: (room, tried) => room.name === tried.name,
    bring: (room, wanted) =>
      ask(orders, () =>
        Object.assign(
          rooms.find(({ id }) => id === room.id)!,
          wanted,
        ),
      ),
  });
  return { save, made: () => rooms.slice(1).map(({ name, color }) => `${color} ${name}`) };
}
/** After the first reading, which tells what was there before. */
const GONE: readonly Event[] = ['fine', 'no connection'];

it.each<[string, Event[], readonly Event[], string[], string[]]>([
  ['the list shows it at once', ['answer lost'], [], ['red Attic'], ['red Attic']],
  ['its name was changed', ['answer lost'], GONE, ['red Attic', 'red Loft'], ['red Loft']],
  ['something else was changed', ['answer lost'], GONE, ['red Attic', 'blue Attic'], ['blue Attic']],
  ['the change was lost, too, and taken back', ['answer lost', 'answer lost'], GONE, ['red Attic', 'red Loft', 'red Attic'], ['red Attic']],
  ['nothing had arrived', ['no connection'], GONE, ['red Attic', 'blue Loft'], ['blue Loft']],
  ['the next try was refused because of it', ['arrives with the next', 'refused'], [], ['red Attic', 'blue Attic'], ['blue Attic']],
  ['there was one of that name before', ['no connection'], GONE, ['red Hall', 'blue Hall'], ['blue Hall']],
  ['it was refused, and somebody else has made one meanwhile', ['refused'], [], ['red Attic', 'red Loft'], ['red Loft']],
])('after a lost answer there is one, as the form says: %s', async (_, orders, readings, tries, expected) => {
  const { save, made } = form(orders, readings);
  const outcomes = [];
  for (const [color = '', name = ''] of tries.map(text => text.split(' ')))
    outcomes.push(
      await save({ name, color }).then(
        () => 'done',
        () => 'failed',
      ),
    );
  expect(outcomes.at(-1)).toBe('done');
  expect(made()).toEqual(expected);
});

it('sends nothing again as long as nobody can look', async () => {
  const { save, made } = form(['answer lost'], [...GONE, 'no connection']);
  await expect(save({ name: 'Attic', color: 'red' })).rejects.toBe(OFFLINE);
  await expect(save({ name: 'Loft', color: 'red' })).rejects.toBe(OFFLINE);
  expect(made()).toEqual(['red Attic']);
});
