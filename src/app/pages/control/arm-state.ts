import type { TextKey } from '#core/texts/translate.service';
import type { IconName } from '#ui/pictures/icons';

/** "stay" is also a hub's night mode. */
export type ArmState = 'armed' | 'stay' | 'disarmed' | 'panic';

// Each vendor's words for it. A word that no rule knows tells nothing: then the state isn't known.

/** Only a clear `false` means that there is no alarm: an answer that can't be read may hide one. */
export function stateOfCrow({ state = '', panic_alarm }: { state?: string | undefined; panic_alarm?: boolean | null | undefined }): ArmState | undefined {
  if (panic_alarm !== false) return 'panic';
  if (state.includes('stay')) return 'stay';
  if (['arm in progress', 'arm', 'armed'].includes(state)) return 'armed';
  return state.includes('disarm') ? 'disarmed' : undefined;
}

export function stateOfTyco(word = ''): ArmState | undefined {
  const state = word.toLowerCase();
  if (state.includes('home')) return 'stay';
  if (state.includes('entrydelay') || state.includes('away')) return 'armed';
  return state.includes('disarm') ? 'disarmed' : undefined;
}

/** The area counts as armed, but the panel still waits for people to leave. */
export const isLeaving = (word = ''): boolean => /in progress|exitdelay/i.test(word);

const HUB_WORDS: Partial<Record<string, ArmState>> = { DISARMED: 'disarmed', ARMED: 'armed', NIGHT_MODE: 'stay' };

/** A hub without groups is armed as a whole. */
export const stateOfHub = (hub: string): ArmState | undefined =>
  HUB_WORDS[hub] ?? (hub.includes('NIGHT_MODE_ON') ? 'stay' : hub.includes('DISARMED') ? 'disarmed' : undefined);

export const stateOfGroup = (group: string, hub: string): ArmState | undefined => HUB_WORDS[group] ?? (hub.includes('DISARMED') ? 'disarmed' : undefined);

/** With groups, night mode is a switch of its own. */
export const isNightModeOn = (hub: string): boolean => hub.includes('NIGHT_MODE_ON') || hub === 'NIGHT_MODE';

/** How a state looks, wherever it is shown. */
export const LOOKS: Record<ArmState | 'unknown', { word: TextKey; icon: IconName; color: string }> = {
  armed: { word: 'ARMED', icon: 'lock-closed', color: 'is-armed' },
  stay: { word: 'STAY', icon: 'home', color: 'is-stay' },
  disarmed: { word: 'DISARMED', icon: 'lock-open', color: 'is-disarmed' },
  panic: { word: 'PANIC', icon: 'alert-circle', color: 'is-armed' },
  unknown: { word: 'UNKNOWN', icon: 'help-circle', color: '' },
};
