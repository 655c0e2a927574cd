// Makes projects of the web part in dist/app, and reads them as Android Studio and Xcode will.
import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import { existsSync, globSync, mkdirSync, readFileSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { JSDOM } from 'jsdom';
import plist from 'plist';
import xcode from 'xcode';
import { developmentSettings } from '../settings.mjs';
import { root } from '../setup.mjs';
import { abilities } from './abilities.mjs';
import { makeProject } from './project.mjs';
import { checkPhoneSettings } from './settings.mjs';

const FOLDER = 'test-results/phones';
const { localClouds: _local, ...demo } = developmentSettings({
  clientId: '',
  clientSecret: '',
  ajaxApiKey: '',
  browserKey: '',
  cameraAppId: '',
  cameraAppSecret: '',
});
/** As the Firebase console gives it, for several apps at once. */
function firebaseOf(brand) {
  const [file, firebaseFile] = [`${FOLDER}/${brand}.json`, JSON.stringify([`com.example.${brand}`, 'com.example.my_home'])];
  mkdirSync(join(root, FOLDER), { recursive: true });
  writeFileSync(join(root, file), firebaseFile);
  return { firebase: { android: file, ios: file }, firebaseFile };
}
const settingsOf = (brand, phone = {}) => ({
  ...demo,
  brand,
  version: '4.5.6',
  firebaseConfig: { ...demo.firebaseConfig, iosClientId: '123-abc.apps.googleusercontent.com' },
  rsa: { publicKey: 'public', privateKey: 'private' },
  phone: { id: `com.example.${brand}`, name: `Home & ${brand}`, build: 78, ...firebaseOf(brand), ...phone },
});
/** As a later plugin would bring it. */
const ROW = {
  name: 'ringing',
  android: { permissions: ['VIBRATE'], metaData: { 'com.example.ring': '@drawable/sign' }, files: { 'app/ring.json': '{}' } },
  ios: { asks: ['NSRingUsageDescription'], backgroundModes: ['audio'], appDelegate: '    func ring() {}', files: { 'Ring.plist': '<plist/>' } },
  reason: { en: 'It rings.', hu: 'Csenget.', no: 'Det ringer.', se: 'Det ringer.' },
};

/** First of one brand, then of another with one more ability. */
function makeBoth(platform, pathOfIcon) {
  const folder = `${FOLDER}/${platform}`;
  const read = path => readFileSync(join(root, folder, path));
  makeProject(platform, settingsOf('tulvik'), { folder });
  const earlierIcon = read(pathOfIcon);
  const settings = settingsOf('pelmor');
  makeProject(platform, settings, { folder, rows: [...abilities(settings), ROW] });
  assert.notDeepEqual(read(pathOfIcon), earlierIcon);
  const files = globSync('**/*', { cwd: join(root, folder), withFileTypes: true, exclude: entry => entry.name === 'public' }).filter(file => file.isFile());
  const leftOver = files.filter(file => readFileSync(join(file.parentPath, file.name), 'utf8').includes('tulvik'));
  assert.deepEqual(leftOver, []);
  assert.ok(!existsSync(join(root, `${folder}.new`)));
  return path => read(path).toString();
}

test('The project for Android holds the brand, its numbers and what the app may do', () => {
  const read = makeBoth('android', 'app/src/main/res/mipmap-xhdpi/ic_launcher_foreground.png');
  const xml = path => new JSDOM(read(`app/src/main/${path}`), { contentType: 'text/xml' }).window.document;
  const gradle = read('app/build.gradle');
  for (const line of ['applicationId "com.example.pelmor"', 'versionCode 78', 'versionName "4.5.6"']) assert.ok(gradle.includes(`${line}\n`), line);
  assert.equal(xml('res/values/strings.xml').querySelector('[name=app_name]').textContent, 'Home & pelmor');
  assert.equal(xml('res/values/ic_launcher_background.xml').querySelector('color').textContent, '#0a4650');

  const manifest = xml('AndroidManifest.xml');
  const names = tag => [...manifest.querySelectorAll(tag)].map(element => element.getAttribute('android:name').split('.').slice(2).join('.'));
  const ofPositions = ['ACCESS_COARSE_LOCATION', 'ACCESS_FINE_LOCATION', 'FOREGROUND_SERVICE', 'FOREGROUND_SERVICE_LOCATION'];
  assert.deepEqual(names('uses-permission'), ['INTERNET', 'CAMERA', ...ofPositions, 'POST_NOTIFICATIONS', 'VIBRATE']);
  assert.ok([...manifest.querySelectorAll('uses-feature')].every(feature => feature.getAttribute('android:required') === 'false'));
  const application = manifest.querySelector('application');
  assert.equal(application.getAttribute('android:allowBackup'), 'false');
  assert.equal(application.getAttribute('android:usesCleartextTraffic'), 'false');
  assert.equal(application.getAttribute('android:dataExtractionRules'), '@xml/data_extraction_rules');
  for (const way of xml('res/xml/data_extraction_rules.xml').documentElement.children)
    assert.ok(way.querySelector('exclude[domain=sharedpref][path="."]'), way.tagName);
  assert.equal(application.querySelector(':scope > meta-data').getAttribute('android:resource'), '@drawable/sign');
  assert.equal(read('app/ring.json'), '{}');
  assert.match(read('app/google-services.json'), /com\.example\.pelmor/);
  assert.match(read('app/src/main/res/raw/doorbell.wav'), /^RIFF/);
  const activity = read('app/src/main/java/com/example/pelmor/MainActivity.java');
  assert.match(activity, /setIntent\(.*\n        super\.onCreate\(savedInstanceState\);/);
  assert.match(activity, /import ee\.forgr[^]*handleGoogleLoginIntent\(requestCode, data\);\n    \}\n\}/);
  const texts = folder => [...xml(`res/${folder}/plugins.xml`).querySelectorAll('string')].map(({ textContent }) => textContent);
  assert.deepEqual([texts('values'), texts('values-sv')], [['drawable/sign', 'Position for your group'], ['Position för din grupp']]);
  // The page that asks for an update is there, and so is the app.
  const { server } = JSON.parse(read('app/src/main/assets/capacitor.config.json'));
  for (const page of ['index.html', server.errorPath]) assert.ok(read(`app/src/main/assets/public/${page}`).includes('<html'), page);
  // What Gradle takes from node_modules is found from the project's place.
  for (const [, path] of read('capacitor.settings.gradle').matchAll(/new File\('(.*)'\)/g)) assert.ok(existsSync(join(root, FOLDER, 'android', path)), path);
});

test('The project for iPhones holds the brand, its numbers and what the app may do', () => {
  const read = makeBoth('ios', 'App/App/Assets.xcassets/AppIcon.appiconset/AppIcon-512@2x.png');
  const info = plist.parse(read('App/App/Info.plist'));
  assert.equal(info.CFBundleDisplayName, 'Home & pelmor');
  assert.deepEqual(info.CFBundleURLTypes, [{ CFBundleURLSchemes: ['com.googleusercontent.apps.123-abc'] }]);
  assert.deepEqual(info.UIBackgroundModes, ['location', 'remote-notification', 'audio']);
  assert.match(
    read('App/App/AppDelegate.swift'),
    /class AppDelegate: .* \{\n    func application\([^]*\n    private let firstTap = FirstTap\(\)\n\n    func ring\(\) \{\}\n\n    func application\(/,
  );
  const { strings } = JSON.parse(read('App/App/InfoPlist.xcstrings'));
  assert.deepEqual(Object.keys(strings), [
    'NSCameraUsageDescription',
    'NSPhotoLibraryAddUsageDescription',
    'NSPhotoLibraryUsageDescription',
    'NSLocationWhenInUseUsageDescription',
    'NSLocationAlwaysAndWhenInUseUsageDescription',
    'NSRingUsageDescription',
  ]);
  for (const [key, { localizations }] of Object.entries(strings)) {
    assert.deepEqual(Object.keys(localizations), ['en', 'hu', 'nb', 'sv']);
    assert.equal(localizations.en.stringUnit.value, info[key]);
  }

  const { plugins } = JSON.parse(read('App/App/capacitor.config.json'));
  assert.deepEqual(plugins.StatusBar, { overlaysWebView: false, style: 'DARK', backgroundColor: '#0a4650' });

  const project = xcode.project(join(root, FOLDER, 'ios/App/App.xcodeproj/project.pbxproj')).parseSync();
  for (const build of ['Debug', 'Release']) {
    const value = name => project.getBuildProperty(name, build, 'App');
    assert.equal(value('PRODUCT_BUNDLE_IDENTIFIER'), 'com.example.pelmor');
    assert.equal(value('MARKETING_VERSION'), '4.5.6');
    assert.equal(value('CURRENT_PROJECT_VERSION'), 78);
    assert.deepEqual(plist.parse(read(`App/${value('CODE_SIGN_ENTITLEMENTS')}`)), {
      'com.apple.developer.applesignin': ['Default'],
      'aps-environment': 'development',
    });
  }
  const packed = project.pbxResourcesBuildPhaseObj(project.getFirstTarget().uuid).files.map(file => file.comment);
  for (const file of ['InfoPlist.xcstrings', 'GoogleService-Info.plist', 'Ring.plist', 'public']) assert.ok(packed.includes(`${file} in Resources`), file);
  assert.ok(!read('App/App.xcodeproj/project.pbxproj').includes('undefined'));
});

test('An ability without its reason in each language stops the making, and the earlier project stays', () => {
  const rows = [{ ...ROW, reason: { ...ROW.reason, hu: '' } }];
  const earlier = join(root, FOLDER, 'ios/earlier');
  mkdirSync(earlier, { recursive: true });
  assert.throws(() => makeProject('ios', settingsOf('tulvik'), { folder: `${FOLDER}/ios`, rows }), /"ringing" gives no reason in hu/);
  const twice = [ROW, { ...ROW, name: 'humming' }];
  assert.throws(() => makeProject('ios', settingsOf('tulvik'), { folder: `${FOLDER}/ios`, rows: twice }), /"humming" asks again for NSRingUsageDescription/);
  assert.ok(existsSync(earlier));
});

test('Wrong settings are named, never told', () => {
  const good = settingsOf('tulvik');
  const google = { ...good.firebaseConfig, iosClientId: undefined };
  const cases = [
    ['ios', { brand: 'acme' }, new RegExp(`^BRAND must be one of ${readdirSync(join(root, 'src/brand-art')).join(', ')}\\.$`)],
    ['ios', { localClouds: true }, /^localClouds /],
    ['ios', { phone: undefined }, /^phone\.id /],
    ['ios', { phone: { ...good.phone, id: 'My App' } }, /^phone\.id /],
    ['ios', { phone: { ...good.phone, id: 'com.example.my_home' } }, /^phone\.id /],
    ['android', { phone: { ...good.phone, id: 'com.example.my_home' } }],
    ['ios', { phone: { ...good.phone, name: '<b>' } }, /^phone\.name /],
    ['ios', { phone: { ...good.phone, build: '7' } }, /^phone\.build /],
    ['ios', { phone: { ...good.phone, team: 'us' } }, /^phone\.team /],
    ['ios', { phone: { ...good.phone, firebase: undefined } }, /^phone\.firebase\.ios /],
    ['android', { phone: { ...good.phone, id: 'com.example.other' } }, /^phone\.firebase\.android /],
    ['ios', { version: '4.5 beta' }, /^version /],
    ['ios', { crowUrl: undefined }, /^crowUrl /],
    ['ios', { crowUrl: 'http://key:secret@crow.example.com' }, /^crowUrl /],
    ['ios', { firebaseConfig: google }, /^firebaseConfig\.iosClientId /],
    ['android', { firebaseConfig: google }],
  ];
  for (const [platform, change, sentence] of cases) {
    const check = () => checkPhoneSettings(platform, { ...good, ...change });
    if (!sentence) assert.doesNotThrow(check);
    else assert.throws(check, error => sentence.test(error.message) && !/secret|My App/.test(error.message), `${sentence}`);
  }
});

test('The command ends with one sentence', () => {
  const phone = (platform, env) => {
    const { SETTINGS_FILE: _file, BRAND: _brand, ...rest } = process.env;
    const { status, stderr } = spawnSync('node', ['scripts/phone.mjs', ...platform], { cwd: root, env: { ...rest, ...env }, encoding: 'utf8' });
    assert.equal(status, 1);
    return stderr;
  };
  const file = join(root, FOLDER, 'broken.json');
  writeFileSync(file, '{ "clientSecret": "secret", }');
  assert.equal(phone([]), 'Name the phones: npm run phone -- android, or npm run phone -- ios.\n');
  assert.equal(phone(['ios']), 'SETTINGS_FILE must name the file with the settings of the release.\n');
  assert.equal(phone(['ios'], { SETTINGS_FILE: file }), 'SETTINGS_FILE names a file that is not valid JSON.\n');
});
