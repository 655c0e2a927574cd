/** A text of several pieces, for toasts and alerts. Whatever a value holds is shown, never obeyed. */
export type Message = string | { text: string; bold?: boolean; /** A new line follows. */ break?: boolean }[];

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };
const escaped = (text: string) => text.replace(/[&<>"']/g, character => ENTITIES[character]!);

export function markup(message: Message): string {
  if (typeof message === 'string') return escaped(message);
  return message.map(part => (part.bold ? `<b>${escaped(part.text)}</b>` : escaped(part.text)) + (part.break ? '<br>' : '')).join('');
}
