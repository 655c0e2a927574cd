import type { ChatMessageRecord, Member } from './help-records.ts';

/**
 * People write their names themselves; only the e-mail address is surely theirs. So it stands behind a name that several people use, and
 * behind each name of a person who has written under several.
 */
export function namesIn(messages: readonly ChatMessageRecord[] = [], reader: Member): (email: string, name: string) => string {
  const [names, addresses] = [new Map<string, Set<string>>(), new Map([[reader.name, new Set([reader.email])]])];
  const add = (to: Map<string, Set<string>>, key: string, value: string) => to.set(key, (to.get(key) ?? new Set()).add(value));
  for (const { senderEmail, senderName } of messages) {
    if (!senderEmail) continue;
    add(names, senderEmail, senderName);
    add(addresses, senderName, senderEmail);
  }
  const isOnly = (value: string, of?: Set<string>) => !of || [...of].every(other => other === value);
  return (email, name) => {
    if (!email || !name) return name || email;
    return isOnly(name, names.get(email)) && isOnly(email, addresses.get(name)) ? name : `${name} (${email})`;
  };
}
