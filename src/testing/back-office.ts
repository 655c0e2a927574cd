import { BehaviorSubject, map } from 'rxjs';
import { Documents, type Answer } from '#platform/network/documents';
import type { InvitationRecord, SystemRecord } from '#core/records/records';

/** The record of one system and the invitations to it, in place of the document store. */
export class BackOffice {
  readonly system: BehaviorSubject<SystemRecord>;
  readonly invitations = new BehaviorSubject<InvitationRecord[]>([]);
  /** What the next writes fail with. */
  readonly failures: unknown[] = [];

  constructor(fields: Partial<SystemRecord>) {
    this.system = new BehaviorSubject<SystemRecord>({ id: 'home', serialNumber: 'AABB', contractState: 'Accepted', ...fields });
  }

  get users() {
    return this.system.value.users;
  }

  readonly provider = {
    provide: Documents,
    useValue: {
      live: (collection: string) =>
        collection === 'Systems'
          ? this.system.pipe(map((record): Answer<SystemRecord> => ({ records: [record], isCurrent: true })))
          : this.invitations.pipe(map((records): Answer<InvitationRecord> => ({ records, isCurrent: true }))),
      get: async () => this.system.value,
      change: async (_collection: string, _id: string, edit: (current: SystemRecord) => SystemRecord | undefined) => {
        if (this.failures.length) throw this.failures.shift();
        this.system.next(structuredClone(edit(this.system.value) ?? this.system.value));
      },
    },
  };
}
