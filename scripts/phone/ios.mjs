import { readFileSync, writeFileSync } from 'node:fs';
import { basename, extname, join } from 'node:path';
import plist from 'plist';
import xcode from 'xcode';
import { create, edit } from './files.mjs';
import { signOnGround } from './pictures.mjs';

/** Apple's names for the languages. */
const LANGUAGES = { en: 'en', hu: 'hu', no: 'nb', se: 'sv' };
const FILE_TYPES = { '.plist': 'text.plist.xml', '.xcstrings': 'text.json.xcstrings', '.xcprivacy': 'text.xml' };
const REASONS = 'InfoPlist.xcstrings';
const ENTITLEMENTS = 'App.entitlements';

export function finishIos(folder, { version, phone }, rows, art) {
  const app = join(folder, 'App/App');
  const wants = rows.flatMap(({ ios, reason }) => (ios ? { ...ios, reason } : []));
  const merge = member => Object.assign({}, ...wants.map(want => want[member]));
  const questions = wants.flatMap(({ asks = [], reason }) => asks.map(key => [key, reason]));
  const backgroundModes = wants.flatMap(want => want.backgroundModes ?? []);

  const infoFile = join(app, 'Info.plist');
  const info = {
    ...plist.parse(readFileSync(infoFile, 'utf8')),
    ...Object.fromEntries(questions.map(([key, reason]) => [key, reason.en])),
    ...(backgroundModes.length && { UIBackgroundModes: backgroundModes }),
    ...merge('info'),
  };
  writeFileSync(infoFile, plist.build(info));
  writeFileSync(join(app, ENTITLEMENTS), plist.build(merge('entitlements')));

  const delegate = 'class AppDelegate: NSObject, UIApplicationDelegate {\n';
  edit(join(app, 'AppDelegate.swift'), {
    'import UIKit\n': 'import UIKit\nimport UserNotifications\n',
    [delegate]: delegate + wants.map(want => (want.appDelegate ? `${want.appDelegate.trimEnd()}\n\n` : '')).join(''),
    // A reading may otherwise be answered from the cache, and replies would stay on the phone's disk.
    '        return true\n': '        URLCache.shared.memoryCapacity = 0\n        URLCache.shared.diskCapacity = 0\n        return true\n',
  });

  const files = { [REASONS]: JSON.stringify(catalogue(questions), null, 2), ...merge('files') };
  for (const [path, content] of Object.entries(files)) create(join(app, path), content);
  changeProject(join(folder, 'App/App.xcodeproj/project.pbxproj'), Object.keys(files), {
    MARKETING_VERSION: version,
    CURRENT_PROJECT_VERSION: phone.build,
    CODE_SIGN_ENTITLEMENTS: `App/${ENTITLEMENTS}`,
    IPHONEOS_DEPLOYMENT_TARGET: '16.4', // earlier ones can't read the app's script
    ...(phone.team && { DEVELOPMENT_TEAM: phone.team }),
  });

  const pictures = join(app, 'Assets.xcassets');
  writeFileSync(join(pictures, 'AppIcon.appiconset/AppIcon-512@2x.png'), signOnGround(art, 1024, 0.6));
  const splash = signOnGround(art, 2732, 0.12); // the phone cuts it to its own form
  for (const name of ['', '-1', '-2']) writeFileSync(join(pictures, `Splash.imageset/splash-2732x2732${name}.png`), splash);
}

/** Xcode's table of translations. */
const catalogue = questions => ({
  sourceLanguage: 'en',
  strings: Object.fromEntries(
    questions.map(([key, reason]) => {
      const texts = Object.entries(LANGUAGES).map(([ours, apples]) => [apples, { stringUnit: { state: 'translated', value: reason[ours] } }]);
      return [key, { extractionState: 'manual', localizations: Object.fromEntries(texts) }];
    }),
  ),
  version: '1.0',
});

/** Takes the files into the app, and sets values of its builds. */
function changeProject(file, paths, values) {
  const project = xcode.project(file).parseSync();
  for (const [name, value] of Object.entries(values)) project.updateBuildProperty(name, value, null, 'App');
  for (const language of Object.values(LANGUAGES)) project.addKnownRegion(language);
  const group = project.findPBXGroupKey({ path: 'App' });
  for (const path of paths) {
    const added = project.addFile(path, group, { lastKnownFileType: FILE_TYPES[extname(path)] });
    const reference = project.pbxFileReferenceSection()[added.fileRef];
    for (const [key, value] of Object.entries(reference)) if (value === undefined) delete reference[key]; // or "undefined" gets written
    const build = { ...added, basename: basename(path), uuid: project.generateUuid(), target: project.getFirstTarget().uuid };
    project.addToPbxBuildFileSection(build);
    project.addToPbxResourcesBuildPhase(build);
  }
  writeFileSync(file, project.writeSync());
}
