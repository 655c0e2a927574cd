// Access cards and tags. A keypad writes and erases them, while an app asks how far the person at the keypad is.
import { randomUUID } from 'node:crypto';
import type { Answers } from '../table.ts';
import { aboutPart } from './events.ts';
import { found, newId, notFound, Refusal, type HubCloud } from './hub-cloud.ts';
import type { Card, CardOperation, Hub } from './state.ts';

/** Milliseconds. An app that was closed meanwhile never ends it. */
const HUB_WAITS = 120_000;
/** An app is told each of them twice: to choose a keypad, then to bring the card. */
const STEPS = ['SELECT_KEYPAD', 'SELECT_KEYPAD', 'PUT_CARD_TO_KEYPAD', 'PUT_CARD_TO_KEYPAD'] as const;

/**
 * A request only starts an operation; cardStatus carries it out once the app has asked often
 * enough. Each hub has at most one at a time, kept in hub.cardOperation.
 */
export function cards(cloud: HubCloud): Answers {
  const rights = { permission: 'HUB_OTHER_SETTINGS_UPDATE', hub: 'online' } as const;

  const start = (hub: Hub, kind: CardOperation['kind'], card: Card): { token: string } => {
    // Without a keypad that reads cards, nobody could complete the operation.
    if (!Object.values(hub.devices).some(device => device['nfcMode'] === 'ENABLED')) {
      throw new Refusal(409, 'Hub must have at least one linked keypad-like device with nfc enabled');
    }
    if (hub.cardOperation) throw new Refusal(409, 'Access card operation already in progress');
    const token = randomUUID();
    // asked counts the answers given so far and is the position in STEPS. A new card waits here
    // and isn't among hub.cards yet.
    hub.cardOperation = { token, kind, card, asked: 0 };
    // The token is compared because this operation may have ended and another begun within the two
    // minutes; an old timer must not end the new one.
    cloud.later(HUB_WAITS, () => {
      if (hub.cardOperation?.token === token) hub.cardOperation = null;
    });
    return { token };
  };

  return {
    linkAccessControlEntities: cloud.inHub(rights, ({ hub, body }) => {
      const { color, name, cardType, userId } = body as Record<string, string | null>;
      if (!name || !cardType || !color) throw new Refusal(400, 'Validation error');
      if (userId) found(hub.users, userId, 'USER');
      // A card belongs either to a user of the hub or to a guest, who gets rights of their own for
      // the groups that exist at this moment.
      const userBinding = userId
        ? { userBindingType: 'EXISTING_USER', userId, generalPermissions: null, groupsPermissions: null }
        : {
            userBindingType: 'GUEST_USER',
            userId: null,
            generalPermissions: ['ARM_DISARM'],
            groupsPermissions: Object.keys(hub.groups).map(groupId => ({ groupId, groupPermissions: ['ARM', 'DISARM'] })),
          };
      return start(hub, 'ADD', { id: newId(), name, color, cardType, enabled: true, userBinding });
    }),
    unbindAccessControlEntities: cloud.inHub(rights, ({ hub, place }) => start(hub, 'REMOVE', found(hub.cards, place['entityId'], 'ACCESS_CARD'))),
    formatAccessCard: cloud.inHub(rights, ({ hub }) => start(hub, 'FORMAT', { id: '', name: '', color: '', cardType: '', enabled: false })),
    exitCardMode: cloud.inHub(rights, ({ hub }) => {
      hub.cardOperation = null;
    }),
    updateAccessControlEntity: cloud.inHub(rights, ({ hub, place, body }) => {
      const { id, enabled } = found(hub.cards, place['entityId'], 'ACCESS_CARD');
      const binding = body['userBinding'] as Record<string, unknown> | undefined;
      // A guest binding never keeps a user id, even if the body brings one.
      const userBinding = binding?.['userBindingType'] === 'GUEST_USER' ? { ...binding, userId: null } : binding;
      // The body replaces the card except for its id and enabled, which only commandEntity
      // switches.
      hub.cards[id] = { ...(body as Card), userBinding, id, enabled };
    }),
    commandEntity: cloud.inHub(rights, ({ hub, place, body }) => {
      const card = found(hub.cards, place['entityId'], 'ACCESS_CARD');
      if (body['command'] === 'ENABLE_ACCESS_CARD') card.enabled = true;
      else if (body['command'] === 'DISABLE_ACCESS_CARD') card.enabled = false;
      else if (body['command'] === 'UNLINK_UNSAFE') remove(cloud, hub, card);
      else throw new Refusal(400, 'Validation error');
    }),
  };
}

/** Each question moves the operation on, unless somebody takes their time. */
export function cardStatus(cloud: HubCloud, hub: Hub, token: string | null): object {
  const operation = hub.cardOperation;
  // Also the answer after an operation has ended, so its final status is told only once.
  if (!operation || operation.token !== token) throw notFound('ACCESS_CARD_OPERATION', token ?? '');
  const status = (status: string, awaitingUserAction: string, message?: string, errorCode: string | null = null) => ({
    status,
    awaitingUserAction,
    errorMessage: message ? { message } : null,
    errorCode,
  });
  // Questions one and two get SELECT_KEYPAD, three and four PUT_CARD_TO_KEYPAD. At the fifth,
  // asked is 4 and there is no step left, so the operation is completed below.
  const step = STEPS[operation.asked];
  // While cardWaitsAt names the current step, the count stands still and the app hears the same
  // step again.
  if (step !== hub.cardWaitsAt) operation.asked++;
  if (step) return status('IN_PROGRESS', step);
  // Cleared before the outcome is decided, so a failure also frees the hub for the next operation.
  hub.cardOperation = null;
  // The new card is dropped without being stored. A FORMAT operation resets cardIsFull, after
  // which adding works.
  if (operation.kind === 'ADD' && hub.cardIsFull) return status('FAILED', 'NONE', 'The card has no free space', 'CARD_FULL');
  if (operation.kind === 'ADD') {
    hub.cards[operation.card.id] = operation.card;
    cloud.log(hub, aboutPart('M_2E_08', operation.card.name, 'ACCESS_CARD', operation.card.id));
  }
  if (operation.kind === 'REMOVE') remove(cloud, hub, operation.card);
  if (operation.kind === 'FORMAT') hub.cardIsFull = false;
  return status('SUCCESS', 'NONE');
}

/**
 * Shared by the removal at a keypad and by UNLINK_UNSAFE, which deletes the card at once without
 * an operation.
 */
function remove(cloud: HubCloud, hub: Hub, { id, name }: Card): void {
  delete hub.cards[id];
  cloud.log(hub, aboutPart('M_2E_09', name, 'ACCESS_CARD', id));
}
