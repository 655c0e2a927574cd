// Makes one project out of the web part in dist/app; Android Studio or Xcode goes on with it.
import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync, renameSync, rmSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { environment, root } from '../setup.mjs';
import { abilities } from './abilities.mjs';
import { finishAndroid } from './android.mjs';
import { edit } from './files.mjs';
import { finishIos } from './ios.mjs';
import { artOf } from './pictures.mjs';
import { readPhoneSettings, refuse } from './settings.mjs';

const KINDS = {
  android: {
    finish: finishAndroid,
    web: 'app/src/main/assets/public',
    config: 'app/src/main/assets/capacitor.config.json',
    holdsId: 'app/build.gradle',
    holdsName: 'app/src/main/res/values/strings.xml',
  },
  ios: {
    finish: finishIos,
    web: 'App/App/public',
    config: 'App/App/capacitor.config.json',
    holdsId: 'App/App.xcodeproj/project.pbxproj',
    holdsName: 'App/App/Info.plist',
  },
};

/** The folder's earlier project goes when the new one is complete. */
export function makeProject(platform, settings, { folder = platform, rows = abilities(settings) } = {}) {
  checkRows(rows);
  const { finish, ...kind } = KINDS[platform];
  const unfinished = `${folder}.new`; // beside it, because the project refers to node_modules by its place
  rmSync(join(root, unfinished), { recursive: true, force: true });
  const art = artOf(settings.brand);
  // Whenever an iPhone's page appears again, as after the camera, the bar goes back to these.
  const plugins = { StatusBar: { overlaysWebView: false, style: 'DARK', backgroundColor: art.ground } };
  addPlatform(platform, { appId: settings.phone.id, appName: settings.phone.name, [platform]: { path: unfinished }, plugins });
  checkPlatform(join(root, unfinished), kind, settings.phone);
  finish(join(root, unfinished), settings, rows, art);
  edit(join(root, unfinished, kind.config), { [`"${unfinished}"`]: `"${folder}"` });
  rmSync(join(root, folder), { recursive: true, force: true });
  renameSync(join(root, unfinished), join(root, folder));
}

function checkRows(rows) {
  const asked = new Set();
  for (const { name, ios: { asks = [] } = {}, reason } of rows) {
    const missing = asks.length ? ['en', 'hu', 'no', 'se'].filter(language => !reason?.[language]) : [];
    if (missing.length) throw new Error(`scripts/phone/abilities.mjs: "${name}" gives no reason in ${missing.join(', ')}`);
    const twice = asks.find(key => asked.has(key));
    if (twice) throw new Error(`scripts/phone/abilities.mjs: "${name}" asks again for ${twice}; the phone shows one reason, which must name both`);
    for (const key of asks) asked.add(key);
  }
}

function addPlatform(platform, config) {
  const env = environment({ PHONE_CONFIG: JSON.stringify(config) });
  const { status, stdout, stderr, error } = spawnSync('cap', ['add', platform], { cwd: root, env, encoding: 'utf8', shell: process.platform === 'win32' });
  if (status !== 0) throw new Error(`Capacitor could not make the project:\n${error?.message ?? stdout + stderr}`);
}

/** Capacitor passes over a missing web part, and over places where its template has no id or name to replace. */
function checkPlatform(folder, { web, holdsId, holdsName }, { id, name }) {
  if (!existsSync(join(folder, web, 'index.html'))) throw new Error('The project has no web part: npm run build makes it');
  const holds = (file, text) => readFileSync(join(folder, file), 'utf8').includes(text);
  const beginning = name.split(/[&']/)[0]; // these are written in other ways
  if (!holds(holdsId, id) || !holds(holdsName, beginning)) throw new Error(`${folder} has not got the id and the name of the app`);
}

if (import.meta.url === pathToFileURL(resolve(process.argv[1] ?? '')).href) {
  const platform = process.argv[2];
  try {
    makeProject(platform, readPhoneSettings(platform));
    console.log(`${platform}/ is ready: npx cap open ${platform}`);
  } catch (error) {
    refuse(error);
  }
}
