import fs from 'node:fs';
import path from 'node:path';

import {
  AndroidConfig,
  CodeGenerator,
  type ConfigPlugin,
  withAndroidManifest,
  withDangerousMod,
  withGradleProperties,
  withMainApplication,
} from 'expo/config-plugins';
import type { ExpoConfig } from 'expo/config';

/** What the modules of `src/platform` ask the phone for. */
export const androidPermissions = [
  'CAMERA',
  'ACCESS_FINE_LOCATION',
  'ACCESS_COARSE_LOCATION',
  'READ_CALENDAR',
  'WRITE_CALENDAR',
  'POST_NOTIFICATIONS',
  // Reminders come on the minute; up to Android 12 the first of these counts, from 13 on the second.
  'SCHEDULE_EXACT_ALARM',
  'USE_EXACT_ALARM',
  'REQUEST_IGNORE_BATTERY_OPTIMIZATIONS',
  'REQUEST_INSTALL_PACKAGES',
].map((name) => `android.permission.${name}`);

/** Asked for by packages and the project template, used by nothing here. */
export const blockedAndroidPermissions = ['RECORD_AUDIO', 'SYSTEM_ALERT_WINDOW'].map(
  (name) => `android.permission.${name}`,
);

/** Links that are handed to the dialler and the map app. The template has the browser's. */
export const linkSchemes = ['tel', 'androidamap', 'amapuri'];

export const devicePlugins: NonNullable<ExpoConfig['plugins']> = [
  ['expo-camera', { recordAudioAndroid: false, barcodeScannerEnabled: false }],
  ['expo-image-picker', { microphonePermission: false }],
  ['expo-location', { isAndroidForegroundServiceEnabled: true }],
  ['expo-media-library', { granularPermissions: ['photo'] }],
];

/** Android 9 and later lets a released app reach plain http only when its manifest says so: it does for such a backend. */
export const withBackend: ConfigPlugin<string> = (config, address) =>
  withAndroidManifest(config, (result) => {
    if (address.startsWith('http:')) {
      const application = AndroidConfig.Manifest.getMainApplicationOrThrow(result.modResults);
      application.$['android:usesCleartextTraffic'] = 'true';
    }
    return result;
  });

/** Lets the app see, on Android 11 and later, who takes these links. */
export const withLinkedApps: ConfigPlugin = (config) =>
  withAndroidManifest(config, (result) => {
    const { manifest } = result.modResults;
    const intent = linkSchemes.map((scheme) => ({
      action: [{ $: { 'android:name': 'android.intent.action.VIEW' } }],
      data: [{ $: { 'android:scheme': scheme } }],
    }));
    manifest.queries = [...(manifest.queries ?? []), { intent }];
    return result;
  });

/** Size and weight of the type and of all that is shown: people change them, and some phones do so to save power. */
export const lookChanges = ['density', 'fontScale', 'fontWeightAdjustment'];

/**
 * For a change that is not named here Android closes the app's screen and opens a new one: what stood there is gone, and
 * Expo's camera and gallery refuse to open until the app has been ended.
 */
export const withLastingScreen: ConfigPlugin = (config) =>
  withAndroidManifest(config, (result) => {
    const { $: screen } = AndroidConfig.Manifest.getMainActivityOrThrow(result.modResults);
    const handled = screen['android:configChanges']?.split('|') ?? [];
    screen['android:configChanges'] = [...new Set([...handled, ...lookChanges])].join('|');
    return result;
  });

const COPYING_RULES = 'data_extraction_rules';
/** All places where an app can have files, as Android names them. */
const PLACES = ['root', 'file', 'database', 'sharedpref'].flatMap((place) => [place, `device_${place}`]);

const nothingOf = (copying: string) => `  <${copying}>
${[...PLACES, 'external'].map((place) => `    <exclude domain="${place}" path="."/>`).join('\n')}
  </${copying}>`;

/**
 * From Android 12 on, `allowBackup` keeps the app's data from the cloud alone. What is copied to another phone lacks the
 * key of the encrypted records and could not be read there.
 */
export const withoutCopying: ConfigPlugin = (config) =>
  withDangerousMod(
    withAndroidManifest(config, (result) => {
      const application = AndroidConfig.Manifest.getMainApplicationOrThrow(result.modResults);
      Object.assign(application.$, { 'android:dataExtractionRules': `@xml/${COPYING_RULES}` });
      return result;
    }),
    [
      'android',
      (result) => {
        const folder = path.join(result.modRequest.platformProjectRoot, 'app/src/main/res/xml');
        fs.mkdirSync(folder, { recursive: true });
        const rules = ['cloud-backup', 'device-transfer'].map(nothingOf).join('\n');
        fs.writeFileSync(
          path.join(folder, `${COPYING_RULES}.xml`),
          `<?xml version="1.0" encoding="utf-8"?>\n<data-extraction-rules>\n${rules}\n</data-extraction-rules>\n`,
        );
        return result;
      },
    ],
  );

/**
 * React Native measures a text of no named type in Android's own, and draws it in that which the user has chosen in the
 * phone's settings: where that is wider, "999" loses its last figure. A type with a name serves for both. Without the
 * app's theme it would be the one of the phone's maker.
 */
export const withSystemFont: ConfigPlugin = (config) =>
  withMainApplication(config, (result) => {
    result.modResults.contents = CodeGenerator.mergeContents({
      src: result.modResults.contents,
      tag: 'system-font',
      comment: '    //',
      anchor: /super\.onCreate\(\)/,
      offset: 1,
      newSrc: `    val text = android.widget.TextView(android.view.ContextThemeWrapper(this, R.style.AppTheme))
    com.facebook.react.common.assets.ReactFontManager.getInstance()
      .addCustomFont("system", text.paint.typeface ?: android.graphics.Typeface.DEFAULT)`,
    }).contents;
    return result;
  });

/** What the build takes in place of the template's own. */
export const gradleSettings: Readonly<Record<string, string>> = {
  // Those of phones. The others would only make each update larger.
  reactNativeArchitectures: 'armeabi-v7a,arm64-v8a',
  // With the template's 512 MB for classes a release may end with "Metaspace" while its packages are checked.
  'org.gradle.jvmargs': '-Xmx4g -XX:MaxMetaspaceSize=1g',
};

export const withGradleSettings: ConfigPlugin = (config) =>
  withGradleProperties(config, (result) => {
    const others = result.modResults.filter(
      (entry) => entry.type !== 'property' || !(entry.key in gradleSettings),
    );
    const own = Object.entries(gradleSettings).map(([key, value]) => ({
      type: 'property' as const,
      key,
      value,
    }));
    result.modResults = [...others, ...own];
    return result;
  });
