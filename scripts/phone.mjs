// Makes the project for phones, which Android Studio or Xcode then builds:
//   SETTINGS_FILE=/path/to/settings.json BRAND=tulvik npm run phone -- android     (or: ios)
// Plain Node 20 until everything is installed.
import { refuse, readPhoneSettings } from './phone/settings.mjs';
import { run, setUp } from './setup.mjs';

const platform = process.argv[2];
try {
  readPhoneSettings(platform); // before the long build
} catch (error) {
  refuse(error);
}
await setUp();
run('ng', ['build']);
run('node', ['scripts/phone/project.mjs', platform]);
