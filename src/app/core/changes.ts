/**
 * What people changed in a form, between what it showed and what it holds now. Only that belongs into the record, which is read
 * anew before it is written: others have changed it, too, and a form shows a stand-in where nothing was known.
 */
export function changesIn<Fields extends object>(shown: Fields, typed: Fields): Partial<Fields> {
  const isChanged = ([name, value]: [string, unknown]) => JSON.stringify(value) !== JSON.stringify(shown[name as keyof Fields]);
  return Object.fromEntries(Object.entries(typed).filter(isChanged)) as Partial<Fields>;
}
