import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';

/** Replaces texts of Capacitor's template. One that isn't there any more must not pass without a word. */
export function edit(file, changes) {
  let text = readFileSync(file, 'utf8');
  for (const [old, next] of Object.entries(changes)) {
    if (!text.includes(old)) throw new Error(`Capacitor's template has changed: ${file} has no ${old}`);
    text = text.replace(old, () => next);
  }
  writeFileSync(file, text);
}

export function create(file, content) {
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, content);
}
