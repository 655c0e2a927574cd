/*
 * Keeps the event log of a panel and words its entries for a reader. `addEvent` stores only the
 * kind of an event, a key of `KINDS`; `eventReply` looks up number, label and wording when the log
 * is read, so one stored entry can be shown in any of the four languages that `languageOf` picks
 * from.
 */
import { timeOf } from './reply.ts';
import type { Panel, PanelEvent } from './state.ts';

type Language = 'en' | 'nb' | 'sv' | 'hu';

/**
 * Extending the record makes a kind that lacks one of the languages a type error.
 */
interface Kind extends Record<Language, string> {
  type: number;
  /** Arming and alarms only: who caused the newest of them is shown under the arming state. */
  label?: string;
}

/**
 * The numbers are not unique: 43 is both a leak and a low battery, and 97 is switching on as well
 * as off. Tell kinds apart by their key, not by `type`.
 */
const KINDS: Record<string, Kind> = {
  armedAway: { type: 86, label: 'ARM', en: 'Armed away', nb: 'Tilkoblet', sv: 'Larmat', hu: 'Élesítve' },
  armedHome: { type: 85, label: 'ARM_HOME', en: 'Armed home', nb: 'Delvis tilkoblet', sv: 'Hemmalarmat', hu: 'Otthoni élesítés' },
  disarmed: { type: 89, label: 'DISARM', en: 'Disarmed', nb: 'Frakoblet', sv: 'Avlarmat', hu: 'Hatástalanítva' },
  burglary: { type: 3, label: 'ALARM', en: 'Burglary alarm', nb: 'Innbruddsalarm', sv: 'Inbrottslarm', hu: 'Betörésjelzés' },
  leakage: { type: 43, label: 'ALARM', en: 'Water leak', nb: 'Vannlekkasje', sv: 'Vattenläcka', hu: 'Vízszivárgás' },
  restored: { type: 27, en: 'Restored', nb: 'Gjenopprettet', sv: 'Återställt', hu: 'Helyreállt' },
  tamper: { type: 8, en: 'Tamper', nb: 'Sabotasje', sv: 'Sabotage', hu: 'Szabotázs' },
  tamperRestored: { type: 26, en: 'Tamper restored', nb: 'Sabotasje opphevet', sv: 'Sabotage återställt', hu: 'Szabotázs megszűnt' },
  lowBattery: { type: 43, en: 'Low battery', nb: 'Lavt batteri', sv: 'Lågt batteri', hu: 'Alacsony töltöttség' },
  mainsFailure: { type: 34, en: 'Power failure', nb: 'Strømbrudd', sv: 'Strömavbrott', hu: 'Áramkimaradás' },
  mainsRestored: { type: 37, en: 'Power restored', nb: 'Strømmen er tilbake', sv: 'Strömmen är tillbaka', hu: 'Az áramellátás helyreállt' },
  offline: { type: 993, en: 'Panel offline', nb: 'Sentralen er frakoblet nettet', sv: 'Centralen är offline', hu: 'A központ nem elérhető' },
  online: { type: 994, en: 'Panel online', nb: 'Sentralen er på nett', sv: 'Centralen är online', hu: 'A központ elérhető' },
  sirenOn: { type: 3, en: 'Siren on', nb: 'Sirene på', sv: 'Siren på', hu: 'Sziréna be' },
  sirenOff: { type: 61, en: 'Siren off', nb: 'Sirene av', sv: 'Siren av', hu: 'Sziréna ki' },
  bypassed: { type: 93, en: 'Bypassed', nb: 'Utkoblet', sv: 'Förbikopplad', hu: 'Kiiktatva' },
  bypassEnded: { type: 50, en: 'Bypass ended', nb: 'Utkobling opphevet', sv: 'Förbikoppling upphävd', hu: 'Kiiktatás vége' },
  switchedOn: { type: 97, en: 'Switched on', nb: 'Slått på', sv: 'Påslagen', hu: 'Bekapcsolva' },
  switchedOff: { type: 97, en: 'Switched off', nb: 'Slått av', sv: 'Avslagen', hu: 'Kikapcsolva' },
};

/** `nb, en;q=0.9,*;q=0.5` → nb */
export function languageOf(acceptLanguage = ''): Language {
  // Only the first entry counts, whatever its weight: `sv;q=0.5, nb` gives sv. A regional tag such
  // as `nb-NO` matches nothing and gives English.
  const wanted = acceptLanguage.split(/[,;]/)[0]!.trim();
  return wanted === 'nb' || wanted === 'sv' || wanted === 'hu' ? wanted : 'en';
}

/**
 * Numbers run on from the last entry, so the log must stay in order; an empty log starts at 1001.
 */
export function addEvent(panel: Panel, at: number, event: Omit<PanelEvent, 'event' | 'at'>): PanelEvent {
  const added = { event: (panel.events.at(-1)?.event ?? 1000) + 1, at, ...event };
  panel.events.push(added);
  return added;
}

/**
 * The kind must be a key of `KINDS`, or taking its fields apart throws. An empty list of clips
 * counts as no video.
 */
export const eventReply = ({ event, kind, at, partitions, appointment, zone, clips }: PanelEvent, language: Language) => {
  const { type, label, [language]: description } = KINDS[kind]!;
  return { event, type_id: type, label: label ?? 'NONE', description, partitions, appointment, zone, datetime: timeOf(at), video: !!clips?.length };
};
