import type { PanelType } from '#core/records/stored-values';
import { encodePart } from '#core/texts/encode';

/** What a panel key says: `<name>-<tag>-<id>`, with "|" for each "/" of the name. */
export interface PanelKey {
  name: string;
  /** Missing when the key holds none. */
  type?: PanelType;
  id: string;
}

const TYPES: readonly string[] = ['crow', 'tyco', 'ajax'] satisfies PanelType[];

export const buildPanelKey = (name: string, type: PanelType, id: string): string => `${name.replaceAll('/', '|')}-${type}-${id}`;

/** Read from its end, because names may hold "-" and the vendors' tags. */
export function parsePanelKey(key: string): PanelKey {
  const parts = key.split('-');
  const id = parts.pop() ?? '';
  const type = parts.at(-1) ?? '';
  if (TYPES.includes(type)) return { name: shown(parts.slice(0, -1).join('-')), type: type as PanelType, id };
  const mentioned = key.includes('tyco') ? 'tyco' : key.includes('crow') ? 'crow' : undefined;
  return { name: shown(parts.join('-')), ...(mentioned && { type: mentioned }), id };
}

/** A Crow panel's id is its MAC. */
export const isCrowId = (id: string): boolean => /^[\dA-F]{12}$/i.test(id);

const shown = (name: string) => name.replaceAll('|', '/');

/** The path of a panel's page. The key becomes one segment: the router cuts at brackets, too. */
export function panelPath(key: string, page = 'control'): string {
  return `/main/${encodePart(key)}/${page}`;
}
