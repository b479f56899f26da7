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

/** Permissions that the modules of `src/platform` need. */
export const androidPermissions = [
  'CAMERA',
  'ACCESS_FINE_LOCATION',
  'ACCESS_COARSE_LOCATION',
  'READ_CALENDAR',
  'WRITE_CALENDAR',
  'POST_NOTIFICATIONS',
  // Lets reminders ring on time: the first applies up to Android 12, the second from Android 13 on.
  'SCHEDULE_EXACT_ALARM',
  'USE_EXACT_ALARM',
  'REQUEST_IGNORE_BATTERY_OPTIMIZATIONS',
  'REQUEST_INSTALL_PACKAGES',
].map((name) => `android.permission.${name}`);

/** Permissions that packages and the project template request, but that the app doesn't need. */
export const blockedAndroidPermissions = ['RECORD_AUDIO', 'SYSTEM_ALERT_WINDOW'].map(
  (name) => `android.permission.${name}`,
);

/** Link schemes of the dialler and the map app. The template already has those of the browser. */
export const linkSchemes = ['tel', 'androidamap', 'amapuri'];

export const devicePlugins: NonNullable<ExpoConfig['plugins']> = [
  ['expo-camera', { recordAudioAndroid: false, barcodeScannerEnabled: false }],
  ['expo-image-picker', { microphonePermission: false }],
  ['expo-location', { isAndroidForegroundServiceEnabled: true }],
  ['expo-media-library', { granularPermissions: ['photo'] }],
];

/** Allows plain HTTP for a backend that needs it. By default, Android 9 and later block it in releases. */
export const withBackend: ConfigPlugin<string> = (config, address) =>
  withAndroidManifest(config, (result) => {
    if (address.startsWith('http:')) {
      const application = AndroidConfig.Manifest.getMainApplicationOrThrow(result.modResults);
      application.$['android:usesCleartextTraffic'] = 'true';
    }
    return result;
  });

/** Lets the app see, on Android 11 and later, which apps open these links. */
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

/**
 * Display settings: the size of everything, and the size and weight of the font. Users change them, and some
 * phones do so to save power.
 */
export const lookChanges = ['density', 'fontScale', 'fontWeightAdjustment'];

/**
 * Keeps the app's screen when these settings change. Android would otherwise close it and open a new one: its
 * content would be lost, and Expo's camera and gallery would refuse to open until the app is restarted.
 */
export const withLastingScreen: ConfigPlugin = (config) =>
  withAndroidManifest(config, (result) => {
    const { $: screen } = AndroidConfig.Manifest.getMainActivityOrThrow(result.modResults);
    const handled = screen['android:configChanges']?.split('|') ?? [];
    screen['android:configChanges'] = [...new Set([...handled, ...lookChanges])].join('|');
    return result;
  });

const COPYING_RULES = 'data_extraction_rules';
/** Android's names for all places where an app can store files. */
const PLACES = ['root', 'file', 'database', 'sharedpref'].flatMap((place) => [place, `device_${place}`]);

const nothingOf = (copying: string) => `  <${copying}>
${[...PLACES, 'external'].map((place) => `    <exclude domain="${place}" path="."/>`).join('\n')}
  </${copying}>`;

/**
 * Keeps the app's data from being copied to another phone, which lacks the key of the encrypted records and
 * couldn't read them. From Android 12 on, `allowBackup` only prevents copies in the cloud.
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
 * Gives the font from the phone's settings a name. React Native measures text without a named font in Android's
 * default font, but draws it in the one that the user has chosen: if that is wider, "999" loses its last digit.
 * Without the app's theme, it would be the font of the phone's maker.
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

/** Gradle properties that replace those of the template. */
export const gradleSettings: Readonly<Record<string, string>> = {
  // Builds for the processors of phones only. Others would make each update larger.
  reactNativeArchitectures: 'armeabi-v7a,arm64-v8a',
  // With the template's 512 MB of metaspace, a release build may fail while its packages are checked.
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
