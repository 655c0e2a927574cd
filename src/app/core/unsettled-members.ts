import { Injectable, inject, signal } from '@angular/core';
import { Store } from '#platform/store';
import { AccountService } from './account.service.ts';
import type { UnsettledMember } from './stored-values.ts';

/** The list of `MemberSettling`, on this phone. It outlives a logout, and waits for the person who has begun with them. */
@Injectable({ providedIn: 'root' })
export class UnsettledMembers {
  private readonly account = inject(AccountService);
  private readonly store = inject(Store);
  private last: Promise<unknown> = Promise.resolve();

  private readonly own = signal<readonly UnsettledMember[]>([]);
  /** Of the signed-in user, as they were read last. */
  readonly all = this.own.asReadonly();

  read(): Promise<readonly UnsettledMember[]> {
    return this.change(list => list);
  }

  async add(added: UnsettledMember): Promise<void> {
    await this.change(list => [...list.filter(entry => keyOf(entry) !== keyOf(added)), added]);
  }

  async drop(isOut: (entry: UnsettledMember) => boolean): Promise<void> {
    await this.change(list => list.filter(entry => !isOut(entry)));
  }

  /** One after the other, so that none gets lost. */
  private change(edit: (list: UnsettledMember[]) => UnsettledMember[]): Promise<readonly UnsettledMember[]> {
    const changed = this.last.then(async () => {
      const before = (await this.store.get('unsettledMembers')) ?? [];
      const after = edit(before);
      if (after !== before) await this.store.write({ unsettledMembers: after.length ? after : undefined });
      const uid = (await this.account.current())?.uid;
      this.own.set(after.filter(({ by }) => by === uid));
      return this.own();
    });
    this.last = changed.catch(() => undefined);
    return changed;
  }
}

export const keyOf = ({ systemId, member, panel }: UnsettledMember): string => [systemId, member.email.toLowerCase(), panel && member.userSlot].join(' ');
