import { carryOutOnce } from '#core/carry-out-once';
import { below, tail } from '#sdk/address';
import { cardRecord } from './hub-changes.ts';
import { AjaxAccessControlEntity } from './hub-records.ts';
import type { OpenHub } from './open-hub.ts';

/** All cards and tags of a hub. */
export const CARDS = tail`accessControl/entities`;

/** Whether keypads take a card or tag. */
export async function enableCard(hub: OpenHub, id: string, enabled: boolean): Promise<void> {
  await carryOutOnce()(
    () => hub.order('sendCommandToEntity', { entityId: id, entityType: 'ACCESS_CARD', command: enabled ? 'ENABLE_ACCESS_CARD' : 'DISABLE_ACCESS_CARD' }),
    async () => (await hub.read(below(CARDS, id), AjaxAccessControlEntity)).enabled === enabled,
  );
}

/** The hub itself lets the cards of somebody who was deleted go on disarming. Tries each, and fails unless surely none does. */
export async function switchOffCardsOf(hub: OpenHub, userId: string): Promise<void> {
  const { found, failure } = await hub.list(CARDS, AjaxAccessControlEntity);
  const failures: unknown[] = failure ? [failure] : [];
  for (const { id, userBinding, enabled } of found) {
    if (userBinding?.userId !== userId || enabled === false) continue;
    try {
      await enableCard(hub, id, false);
      await hub.change(cardRecord(id), card => ({ ...card, enabled: false }));
    } catch (error) {
      failures.push(error);
    }
  }
  if (failures.length) throw failures[0];
}
