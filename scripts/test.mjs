// npm test: every check, the quick ones first. Plain Node 20 until everything is installed.
import { findChromium } from './chromium.mjs';
import { environment, run, setUp } from './setup.mjs';

await setUp();
const chromium = findChromium();
const env = environment(chromium ? { CHROME_PATH: chromium } : {});

const step = (name, command, ...args) => {
  const start = Date.now();
  console.log(`\n── ${name}`);
  run(command, args, { env });
  console.log(`   ${name}: ${Math.round((Date.now() - start) / 1000)} s`);
};

step('Format', 'prettier', '--check', '--log-level', 'warn', '.');
step('Texts', 'node', 'scripts/check-texts.mjs');
step('Lint', 'eslint', '.', '--max-warnings', '0');
step('Types of the clouds', 'tsc', '-p', 'local-cloud');
step('Types of the journeys', 'tsc', '-p', 'e2e');
step('Tests of the clouds', 'node', '--test', 'local-cloud/**/*.test.ts');
step('Tests of the app', 'ng', 'test', '--no-watch');
step('Production build', 'ng', 'build');
step("Phones' projects", 'node', '--test', 'scripts/phone/*.test.mjs');
step('Journeys', 'playwright', 'test');
console.log('\nAll checks pass.');
