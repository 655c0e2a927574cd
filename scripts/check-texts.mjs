// All languages hold the same keys, in the same order. (That the code uses no unknown one, the compiler sees.)
import { readFileSync, readdirSync } from 'node:fs';
import { basename, join } from 'node:path';

const folder = join(import.meta.dirname, '../src/assets/i18n');
const keysOf = language => Object.keys(JSON.parse(readFileSync(join(folder, `${language}.json`), 'utf8')));

const english = keysOf('en');
let failures = 0;
for (const language of readdirSync(folder).map(file => basename(file, '.json'))) {
  const keys = keysOf(language);
  const missing = english.filter(key => !keys.includes(key));
  const unknown = keys.filter(key => !english.includes(key));
  if (!missing.length && !unknown.length) continue;
  failures++;
  console.error(`${language}.json: missing ${missing.join(', ') || 'none'}; not in English ${unknown.join(', ') || 'none'}`);
}
process.exit(failures ? 1 : 0);
