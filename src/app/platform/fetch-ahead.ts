/**
 * Scripts that people will need next, one after the other, so that what they do meanwhile isn't slowed down. Only scripts: nothing
 * is read before people ask for it. Nobody hears of one that doesn't come; it is asked for again when it is needed.
 */
export async function fetchAhead(...scripts: (() => Promise<unknown>)[]): Promise<void> {
  for (const load of scripts) await load().catch(() => undefined);
}
