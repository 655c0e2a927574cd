// Writes the settings of a build. Plain Node 20: it runs before anything is installed.
//
// For development it makes up keys of its own, once, in settings.local.json; they open nothing but the local clouds.
// A release names its real settings:  SETTINGS_FILE=/path/to/settings.json BRAND=tulvik npm run build
import { generateKeyPairSync, randomBytes } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { policyOf } from './policy.mjs';

const root = join(dirname(fileURLToPath(import.meta.url)), '..');
const read = file => JSON.parse(readFileSync(file, 'utf8'));

/** Made once on each machine, because what was encrypted with a pair can be read with that pair alone. */
function localSecrets() {
  const file = join(root, 'settings.local.json');
  if (existsSync(file)) return read(file);
  const text = length =>
    randomBytes(length)
      .toString('base64')
      .replace(/[^A-Za-z0-9]/g, 'x')
      .slice(0, length);
  const { publicKey, privateKey } = generateKeyPairSync('rsa', {
    modulusLength: 1024,
    publicKeyEncoding: { type: 'spki', format: 'pem' },
    privateKeyEncoding: { type: 'pkcs1', format: 'pem' },
  });
  const secrets = {
    clientId: text(40),
    clientSecret: text(128),
    ajaxApiKey: text(32),
    browserKey: text(39),
    cameraAppId: text(18),
    cameraAppSecret: text(30),
    rsa: { publicKey, privateKey },
  };
  writeFileSync(file, JSON.stringify(secrets, null, 2));
  return secrets;
}

export function developmentSettings(secrets) {
  const functions = 'https://europe-west1-demo-home.functions.example.com';
  return {
    production: false,
    brand: 'norvane',
    version: read(join(root, 'package.json')).version,
    /** The app asks `cloud.json` beside it where the local clouds are, and reaches every outside host through them. */
    localClouds: true,
    crowUrl: 'https://crow.example.com',
    ajaxUrl: 'https://hub.example.com/api',
    ajaxApiKey: secrets.ajaxApiKey,
    ajaxProductImagesUrl: 'https://hub-products.example.com/wp-content/themes/ajax/assets/images/template/catalog/products/',
    zwaveIntegration: 'europe-west1-demo-home',
    functionsDomain: 'functions.example.com',
    zwaveInstall: `${functions}/iotRequests`,
    tycoReq: `${functions}/tycoRequests`,
    stripeFunctionsUrl: `${functions}/`,
    clientId: secrets.clientId,
    clientSecret: secrets.clientSecret,
    nexaUrl: 'https://nexa.example.com',
    nexaStreamUrl: 'https://nexa.example.com:10443',
    nexaWebUrl: 'https://nexa-web.example.com',
    staticMapUrl: 'https://maps.example.com',
    mapTilesUrl: 'https://map-tiles.example.com',
    placesUrl: 'https://places.example.com',
    cameraPlatformUrl: 'https://cameras.example.com:443',
    cameraAppId: secrets.cameraAppId,
    cameraAppSecret: secrets.cameraAppSecret,
    firebaseConfig: {
      apiKey: secrets.browserKey,
      authDomain: 'demo-home.example.com',
      databaseURL: 'https://demo-home.firebaseio.com',
      projectId: 'demo-home',
      storageBucket: 'demo-home.appspot.com',
      messagingSenderId: '000000000000',
      appId: '1:000000000000:web:0000000000000000000000',
      measurementId: '',
      webClientId: '000000000000-demo.apps.example.com',
    },
    policy: { operator: 'Norvane Demo AS', address: 'Storgata 1, 0155 Oslo, Norway', contact: 'privacy@example.com', date: '1 January 2027' },
  };
}

export function writeSettings() {
  const release = process.env.SETTINGS_FILE ? read(process.env.SETTINGS_FILE) : undefined;
  // What the phones' projects need has no place in the app.
  const { rsa, phone: _phone, ...values } = release ?? { rsa: localSecrets().rsa, ...developmentSettings(localSecrets()) };
  if (process.env.BRAND) values.brand = process.env.BRAND;
  write('src/app/platform/settings.values.ts', `// Written by scripts/settings.mjs\nexport const VALUES = ${JSON.stringify(values, null, 2)};\n`);
  write('src/assets/encryption/rsa.pem.json', JSON.stringify(rsa));
  const policy = `<meta http-equiv="Content-Security-Policy" content="${policyOf(values)}" />`;
  const languages = JSON.stringify(read('src/app/core/texts/phone-languages.json'));
  const start = `<script async src="assets/start.js" data-brand="${values.brand}" data-languages='${languages}'></script>`;
  const page = readFileSync(join(root, 'src/index.html'), 'utf8');
  write('src/index.built.html', page.replace('<meta charset="utf-8" />', `$&\n    ${policy}`).replace('<base href="/" />', `$&\n    ${start}`));
}

/** Leaves an unchanged file alone, so that a running build doesn't start again. */
function write(path, text) {
  const file = join(root, path);
  if (existsSync(file) && readFileSync(file, 'utf8') === text) return;
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, text);
}
