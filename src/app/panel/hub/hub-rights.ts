import { computed, signal } from '@angular/core';
import type { AjaxHub, AjaxHubUser, HubPermission } from './hub-records.ts';

/** "MASTER": only for administrators. */
export type HubRight = 'MASTER' | HubPermission;

/** The arming states in which a hub's devices and settings may be changed. */
const CHANGEABLE = ['DISARMED', 'DISARMED_NIGHT_MODE_OFF'];
export const isChangeable = ({ state }: AjaxHub): boolean => CHANGEABLE.includes(state);

/** What the user may do at the open hub, by the latest readings. Unknown is "no". */
export class HubRights {
  /** The user's own record at the hub. */
  readonly user = newest<AjaxHubUser>();
  readonly hub = newest<AjaxHub>();

  readonly isMaster = computed(() => this.may('MASTER'));
  /** The hub is disarmed: while it is armed, its cloud refuses changes. */
  readonly canChange = computed(() => !!this.hub.value() && isChangeable(this.hub.value()!));

  may(right: HubRight): boolean {
    const user = this.user.value();
    return right === 'MASTER' ? user?.hubBindingRole === 'MASTER' : !!user?.permissions?.includes(right);
  }

  /** The user surely doesn't have this right. `may` is also false as long as nobody knows. */
  lacks(right: HubRight): boolean {
    return !!this.user.value() && !this.may(right);
  }
}

/** Keeps the answer to the newest question, in whatever order the answers come: `turn` numbers the questions. */
function newest<T>() {
  const value = signal<T | undefined>(undefined);
  let latest = 0;
  const learn = (answer: T, turn: number): void => {
    if (turn < latest) return;
    latest = turn;
    value.set(answer);
  };
  return { value: value.asReadonly(), learn };
}
