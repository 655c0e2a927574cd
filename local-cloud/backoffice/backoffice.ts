// The alarm company's back office, as far as the app notices it: it invites whoever was added to a system.
import { randomInt, randomUUID } from 'node:crypto';
import type { Data } from '../backend/values.ts';
import { refuse, type Service, type Surroundings } from '../service.ts';
import { entriesOf, isMember, membersOf, type Member } from './members.ts';

const NOTICES_AFTER = 500;
const INVITES_AFTER = 1500;
const VALID = 7 * 24 * 3600_000;

interface BackOffice extends Service {
  /** The members that it has seen, by the system's id. */
  readonly state: { members: Record<string, string[]> };
}

const addressesOf = (system: Data | undefined) => membersOf(system).map(({ email }) => email);

export function backoffice(surroundings: Surroundings): BackOffice {
  const { backend, clock } = surroundings;
  const { documents } = backend;
  const state: BackOffice['state'] = { members: {} };

  const memberOf = (systemId: string, email: string) =>
    entriesOf(documents.get(`Systems/${systemId}`))
      .filter(isMember)
      .find(user => user.email === email);

  const mark = (systemId: string, email: string, emailStatus: Member['emailStatus']) => {
    const system = documents.get(`Systems/${systemId}`);
    const users = entriesOf(system).map(entry => (isMember(entry) && entry.email === email ? { ...entry, emailStatus } : entry));
    documents.set(`Systems/${systemId}`, { ...system, users });
  };

  const notice = (systemId: string, email: string) => {
    const member = memberOf(systemId, email);
    if (!member || (member.emailStatus && member.emailStatus !== 'Pending')) return;
    if (!member.emailStatus) mark(systemId, email, 'Pending');
    clock.after(INVITES_AFTER, () => invite(systemId, email));
  };

  const invite = (systemId: string, email: string) => {
    const member = memberOf(systemId, email);
    if (member?.emailStatus !== 'Pending') return;
    const { vendorName, serialNumber } = documents.get(`Systems/${systemId}`)!;
    const [pin, token] = [String(randomInt(100_000, 1_000_000)), randomUUID()];
    documents.set(`Invitations/${randomUUID()}`, {
      email,
      pin,
      token,
      expired: new Date(clock.now() + VALID).toISOString(),
      panelId: systemId,
      vendor: String(vendorName).toLowerCase(),
      serialNumber,
      ...(vendorName === 'TYCO' && { tycoPanelId: serialNumber, slotId: member.userSlot }),
    });
    surroundings.send({ from: 'backoffice', to: email, text: `You are invited to an alarm system. Your PIN is ${pin}`, code: pin, qrCode: token });
  };

  const watchExpiry = (invitation: Data) => {
    const [systemId, email] = [String(invitation['panelId']), String(invitation['email'])];
    clock.after(Date.parse(String(invitation['expired'])) - clock.now() + 1, () => {
      const hasNewer = documents
        .list('Invitations')
        .some(other => other['panelId'] === systemId && other['email'] === email && String(other['expired']) > clock.iso());
      if (!hasNewer && memberOf(systemId, email)?.emailStatus === 'Pending') mark(systemId, email, 'Cancelled');
    });
  };

  for (const system of documents.list('Systems')) state.members[String(system['id'])] = addressesOf(system);
  documents.list('Invitations').forEach(watchExpiry);
  documents.followers.add((path, after) => {
    const [collection, id = ''] = path.split('/');
    if (collection === 'Invitations' && after) watchExpiry(after);
    if (collection !== 'Systems') return;
    const seen = state.members[id] ?? [];
    state.members[id] = addressesOf(after);
    for (const email of state.members[id]) if (!seen.includes(email)) clock.after(NOTICES_AFTER, () => notice(id, email));
  });

  return { name: 'backoffice', hosts: [], state, handle: () => refuse(404, { error: 'The back office answers nobody' }) };
}
