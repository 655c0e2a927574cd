import type { CapacitorConfig } from '@capacitor/cli';

/** What differs between brands: scripts/phone/project.mjs hands it over. */
const own = JSON.parse(process.env['PHONE_CONFIG'] ?? '{}') as CapacitorConfig;

const config: CapacitorConfig = {
  ...own,
  webDir: 'dist/app',
  server: { errorPath: 'assets/update.html' },
  android: {
    ...own.android,
    // Earlier ones can't mix the app's colours, and the earliest get the phone's bridge as an inline script, which the page's policy blocks.
    minWebViewVersion: 111,
    // With the newer one, nothing reaches the page any more after five minutes in the background: the positions of who calls for help would end.
    useLegacyBridge: true,
  },
  // Swift takes packages by the names of their folders, and several are called "messaging".
  experimental: { ios: { spm: { packageOptions: { '@capacitor-firebase/messaging': { symlink: true } } } } },
  plugins: {
    ...own.plugins,
    // The app takes the splash screen away when its first page stands. Should it never start, what is behind must show by itself.
    SplashScreen: { launchShowDuration: 10_000 },
    // Light signs on the dark bars of all brands.
    SystemBars: { style: 'DARK', initialViewportFitValueHint: 'cover' },
    // While the app is open, it shows what arrives by itself.
    FirebaseMessaging: { presentationOptions: [] },
    // No others: Facebook's SDK would come along, and tell Facebook about each start.
    SocialLogin: { providers: { google: true, apple: true, facebook: false, twitter: false } },
  },
};

export default config;
