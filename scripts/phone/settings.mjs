// What a build for phones wants from its settings. Plain Node 20.
import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { developmentSettings } from '../settings.mjs';

const root = join(import.meta.dirname, '../..');

/** Its message is one sentence that names the member. It never tells a value, because keys stand among them. */
export class WrongSetting extends Error {}

function want(isRight, sentence) {
  if (!isRight) throw new WrongSetting(sentence);
}

/** Ends the command. */
export function refuse(error) {
  if (!(error instanceof WrongSetting)) throw error;
  console.error(error.message);
  process.exit(1);
}

export function readPhoneSettings(platform, { SETTINGS_FILE: file, BRAND } = process.env) {
  want(['android', 'ios'].includes(platform), 'Name the phones: npm run phone -- android, or npm run phone -- ios.');
  want(file, 'SETTINGS_FILE must name the file with the settings of the release.');
  return checkPhoneSettings(platform, { ...readJson(file), ...(BRAND && { brand: BRAND }) }, dirname(file));
}

function readJson(file) {
  let text;
  try {
    text = readFileSync(file, 'utf8');
  } catch {
    throw new WrongSetting('SETTINGS_FILE names a file that cannot be read.');
  }
  try {
    return JSON.parse(text);
  } catch {
    throw new WrongSetting('SETTINGS_FILE names a file that is not valid JSON.'); // the parser's own words quote the file
  }
}

/** The settings, with the brand as the folders have it, and with what Firebase wants in the project. Files are named from `folder`. */
export function checkPhoneSettings(platform, settings, folder = root) {
  const brands = readdirSync(join(root, 'src/brand-art'));
  const brand = String(settings.brand).toLowerCase();
  want(brands.includes(brand), `BRAND must be one of ${brands.join(', ')}.`);
  want(!settings.localClouds, 'localClouds must not stand in the settings of an app for phones.');
  const { localClouds: _local, ...example } = developmentSettings({});
  wantMembers(settings, { ...example, rsa: { publicKey: '', privateKey: '' }, phone: { id: '', name: '' } });
  wantEncryption(settings);

  const { version, phone, firebaseConfig } = settings;
  want(/^\d+(\.\d+){0,2}$/.test(version), 'version must be up to three numbers, like 3.0.1.');
  // The stores differ: Apple knows no "_", and Android no "-".
  const word = platform === 'ios' ? '[a-z][a-z0-9]*' : '[a-z][a-z0-9_]*';
  want(
    new RegExp(`^${word}(\\.${word})+$`, 'i').test(phone.id),
    'phone.id must be the id of the app in the stores: words of letters and digits with dots between them, like com.example.home.',
  );
  want(/^[\p{L}\p{N}][\p{L}\p{N} .&'-]{0,29}$/u.test(phone.name), 'phone.name must be the name below the icon: up to 30 letters, digits and blanks.');
  want(Number.isInteger(phone.build) && phone.build > 0, 'phone.build must be a whole number that grows with each upload to a store.');
  want(phone.team === undefined || /^[A-Z0-9]{10}$/.test(phone.team), 'phone.team must be the id of the team at Apple: ten capital letters and digits.');
  want(
    platform !== 'ios' || /^[\w-]+\.apps\.googleusercontent\.com$/.test(firebaseConfig.iosClientId),
    "firebaseConfig.iosClientId must be Google's id of the iOS app; it ends in .apps.googleusercontent.com.",
  );
  return { ...settings, brand, phone: { ...phone, firebaseFile: readFirebaseFile(platform, phone, folder) } };
}

/** Another app's file would let no message arrive, without a word. */
function readFirebaseFile(platform, { id, firebase }, folder) {
  const name = { android: 'google-services.json', ios: 'GoogleService-Info.plist' }[platform];
  let text = '';
  try {
    text = readFileSync(resolve(folder, firebase[platform]), 'utf8');
  } catch {
    // Said below.
  }
  want(
    text.includes(`"${id}"`) || text.includes(`>${id}<`),
    `phone.firebase.${platform} must name the file ${name} that the Firebase console gives for phone.id.`,
  );
  return text;
}

/** A member that is missing would show only on the phone, when somebody needs what it is for. */
function wantMembers(settings, example, path = '') {
  for (const [name, value] of Object.entries(example)) {
    if (typeof value === 'object') wantMembers(settings[name] ?? {}, value, `${path}${name}.`);
    else want(typeof settings[name] === typeof (value ?? ''), `${path}${name} must be a ${typeof (value ?? '')} in the settings.`);
  }
}

function wantEncryption(settings, path = '') {
  for (const [name, value] of Object.entries(settings)) {
    if (value && typeof value === 'object') wantEncryption(value, `${path}${name}.`);
    else want(!/^(http|ws):/i.test(value), `${path}${name} must be an encrypted address: phones make no others.`);
  }
}
