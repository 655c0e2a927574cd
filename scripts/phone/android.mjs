import { globSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { create, edit } from './files.mjs';
import { signAlone } from './pictures.mjs';

/** Neither a backup nor the move to a new phone takes the protected storage along: codes and tokens stay on their phone. */
const BACKUP_RULES = `<?xml version="1.0" encoding="utf-8"?>
<data-extraction-rules>
${['cloud-backup', 'device-transfer']
  .map(way => {
    const domains = ['root', 'file', 'database', 'sharedpref', 'external', 'device_root', 'device_file', 'device_database', 'device_sharedpref'];
    return [`    <${way}>`, ...domains.map(domain => `        <exclude domain="${domain}" path="." />`), `    </${way}>`].join('\n');
  })
  .join('\n')}
</data-extraction-rules>
`;

/** The system draws the icon and the first screen out of the sign and the colour, in each phone's own form. */
const SPLASH = `<?xml version="1.0" encoding="utf-8"?>
<layer-list xmlns:android="http://schemas.android.com/apk/res/android">
    <item android:drawable="@color/ic_launcher_background" />
    <item android:drawable="@drawable/sign" android:width="288dp" android:height="288dp" android:gravity="center" />
</layer-list>
`;
const DENSITIES = { mdpi: 1, hdpi: 1.5, xhdpi: 2, xxhdpi: 3, xxxhdpi: 4 };

const ACTIVITY = {
  'import android.os.Bundle;\n': 'import android.content.Intent;\nimport android.os.Bundle;\n',
  'import com.getcapacitor.BridgeActivity;\n': `import com.getcapacitor.BridgeActivity;
import com.getcapacitor.PluginHandle;
import ee.forgr.capacitor.social.login.SocialLoginPlugin;
`,
  '        super.onCreate(savedInstanceState);\n': `        // Opened from "Recent", the app gets the intent of its first start again: a message that was tapped hours ago.
        boolean isOld = savedInstanceState != null || (getIntent().getFlags() & Intent.FLAG_ACTIVITY_LAUNCHED_FROM_HISTORY) != 0;
        if (isOld) setIntent(new Intent(Intent.ACTION_MAIN));
        super.onCreate(savedInstanceState);
`,
  '        EdgeToEdge.enable(this);\n    }\n': `        EdgeToEdge.enable(this);
    }

    /** When Google asks for consent, only this class hears the answer. */
    @Override
    protected void onActivityResult(int requestCode, int resultCode, Intent data) {
        super.onActivityResult(requestCode, resultCode, data);
        PluginHandle login = getBridge().getPlugin("SocialLogin"); // it knows its own request codes
        if (login != null) ((SocialLoginPlugin) login.getInstance()).handleGoogleLoginIntent(requestCode, data);
    }
`,
};

export function finishAndroid(folder, { version, phone }, rows, art) {
  const main = join(folder, 'app/src/main');
  edit(join(folder, 'app/build.gradle'), { 'versionCode 1\n': `versionCode ${phone.build}\n`, 'versionName "1.0"': `versionName "${version}"` });

  edit(join(main, 'java', ...phone.id.split('.'), 'MainActivity.java'), ACTIVITY);

  const wants = rows.flatMap(({ android }) => android ?? []);
  const all = member => [...new Set(wants.flatMap(want => want[member] ?? []))];
  const permissions = all('permissions').map(name => `<uses-permission android:name="android.permission.${name}" />`);
  // A plugin that calls the hardware required would win without "replace".
  const hardware = all('hardware').map(
    name => `<uses-feature android:name="android.hardware.${name}" android:required="false" tools:replace="android:required" />`,
  );
  const metaData = wants
    .flatMap(want => Object.entries(want.metaData ?? {}))
    .map(([name, value]) => `<meta-data android:name="${name}" android:${value.startsWith('@') ? 'resource' : 'value'}="${value}" />`);
  edit(join(main, 'AndroidManifest.xml'), {
    '<manifest ': '<manifest xmlns:tools="http://schemas.android.com/tools" ',
    'android:allowBackup="true"':
      'android:allowBackup="false"\n        android:dataExtractionRules="@xml/data_extraction_rules"\n        android:usesCleartextTraffic="false"',
    '    </application>': `${metaData.map(line => `        ${line}\n`).join('')}    </application>`,
    '</manifest>': `${[...permissions, ...hardware].map(line => `    ${line}\n`).join('')}</manifest>`,
  });
  create(join(main, 'res/xml/data_extraction_rules.xml'), BACKUP_RULES);
  for (const { files = {} } of wants) for (const [path, content] of Object.entries(files)) create(join(folder, path), content);

  const res = join(main, 'res');
  for (const file of globSync(['drawable*/*', 'mipmap-*dpi/*.png'], { cwd: res })) rmSync(join(res, file));
  edit(join(res, 'values/ic_launcher_background.xml'), { '#FFFFFF': art.ground });
  // Of 108 units the launcher shows 72, in a form of its own; the sign stays clear of its edge.
  for (const [density, scale] of Object.entries(DENSITIES)) {
    create(join(res, `mipmap-${density}/ic_launcher_foreground.png`), signAlone(art, 108 * scale, 0.42));
  }
  create(join(res, 'drawable-xxxhdpi/sign.png'), signAlone(art, 288 * DENSITIES.xxxhdpi, 0.42));
  create(join(res, 'drawable/splash.xml'), SPLASH);
  edit(join(res, 'values/styles.xml'), {
    '<item name="android:background">@drawable/splash</item>': `<item name="android:background">@drawable/splash</item>
        <item name="windowSplashScreenBackground">@color/ic_launcher_background</item>
        <item name="windowSplashScreenAnimatedIcon">@drawable/sign</item>`,
    // Shows behind the status bar, whose signs are white, and until the page is drawn.
    '<item name="android:background">@null</item>': `<item name="android:background">@null</item>
        <item name="android:windowBackground">@color/ic_launcher_background</item>`,
  });
}
