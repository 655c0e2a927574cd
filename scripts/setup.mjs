// Makes a fresh clone ready: dependencies, settings, pictures. Plain Node 20, quick when there is nothing to do.
import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { writeSettings } from './settings.mjs';

export const root = join(dirname(fileURLToPath(import.meta.url)), '..');

/** Runs a command and ends this process when it fails. */
export function run(command, args = [], options = {}) {
  const { status, error } = spawnSync(command, args, { cwd: root, stdio: 'inherit', env: environment(), ...options });
  if (error) console.error(`${command}: ${error.message}`);
  if (status !== 0) process.exit(status ?? 1);
}

/** The project's own Node and tools stand first on the path. */
export function environment(more = {}) {
  const bin = join(root, 'node_modules', '.bin');
  const separator = process.platform === 'win32' ? ';' : ':';
  return { ...process.env, PATH: `${bin}${separator}${process.env.PATH}`, NG_CLI_ANALYTICS: 'false', ...more };
}

/** What the lock file wants, but for the packages of other kinds of machines. */
function isInstalled() {
  const installed = join(root, 'node_modules/.package-lock.json');
  if (!existsSync(installed) || !existsSync(join(root, 'node_modules/node/bin'))) return false;
  const packagesOf = file => JSON.parse(readFileSync(file, 'utf8')).packages;
  const [wanted, present] = [packagesOf(join(root, 'package-lock.json')), packagesOf(installed)];
  const isThere = (path, version) => present[path]?.version === version && existsSync(join(root, path));
  return Object.entries(wanted).every(([path, { version, optional, devOptional }]) => !path || optional || devOptional || isThere(path, version));
}

function installDependencies() {
  if (isInstalled()) return;
  console.log('Installing what the app is built with …');
  // "ci" would throw away all that is there, for a single package that is new.
  const how = existsSync(join(root, 'node_modules')) ? ['install', '--no-save'] : ['ci'];
  run('npm', [...how, '--loglevel=error', '--no-audit', '--no-fund'], { shell: process.platform === 'win32' });
}

export async function setUp() {
  installDependencies();
  writeSettings();
  if (existsSync(join(root, 'scripts/assets.mjs'))) run('node', ['scripts/assets.mjs']);
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) await setUp();
