/** What Google's or Apple's identity token says of the account that was chosen. Read, not trusted: the backend checks the token itself. */
export interface Identity {
  /** The account's id at the provider. */
  sub?: string;
  email?: string;
  nonce?: string;
}

export function identityOf(idToken: string): Identity {
  const payload = idToken.split('.')[1]!.replaceAll('-', '+').replaceAll('_', '/');
  return JSON.parse(new TextDecoder().decode(Uint8Array.from(atob(payload), character => character.charCodeAt(0)))) as Identity;
}
