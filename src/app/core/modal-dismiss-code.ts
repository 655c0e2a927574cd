/**
 * What a modal tells the page that opened it, as its answer or as its role. Others answer with what was typed, or with the
 * record that was changed; nothing means that it was closed.
 */
export type ModalDismissCode =
  /** What the page shows is outdated. */
  | 'CHANGED'
  /** A member of the hub; the role is the id of that member. */
  | 'USER_DELETED'
  /** The signed-in user's own role on the hub. */
  | 'ADMIN_REMOVED'
  | 'DEVICE_DELETED'
  | 'SUCCESS'
  /** The enrolment of a card was left. */
  | 'ADD_CANCELLED';
