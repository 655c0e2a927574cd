import { filter, map, type Observable } from 'rxjs';
import type { SystemRecord } from '#core/records/records';
import type { InvitationService } from './invitation.service.ts';

/** What the back office knows of a Crow panel, by its MAC, with or without colons. Undefined when it doesn't know it, or not for this user. */
export function crowSystem(office: Pick<InvitationService, 'getSystemByMac'>, mac: string): Observable<SystemRecord | undefined> {
  const pairs = mac.replaceAll(':', '').toUpperCase().match(/..?/g) ?? [];
  return office.getSystemByMac(pairs.join(':')).pipe(
    filter(({ records, isCurrent }) => isCurrent || records.length > 0),
    map(({ records: [record] }) => record),
  );
}
