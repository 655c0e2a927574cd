import { Gathered } from '#core/load';
import { HttpFailure } from '#platform/http';
import { switchOffCardsOf } from './hub-cards.ts';
import type { OpenHub } from './open-hub.ts';

it('switches off all cards of somebody, also after one that fails', async () => {
  const card = (id: string, userId: string, enabled = true) => ({ id, enabled, userBinding: { userId } });
  const refused = new HttpFailure('Refused', 403);
  const order = vi.fn(async (_: string, { entityId }: { entityId: string }) => {
    if (entityId === 'lost') throw refused;
  });
  const list = async () => new Gathered([card('lost', 'jonas'), card('tag', 'jonas'), card('off', 'jonas', false), card('key', 'anna')]);
  const hub = { list, order, change: async () => undefined } as unknown as OpenHub;
  await expect(switchOffCardsOf(hub, 'jonas')).rejects.toBe(refused);
  expect(order.mock.calls.map(([, { entityId }]) => entityId)).toEqual(['lost', 'tag']);
});
