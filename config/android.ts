import { AndroidConfig, withAndroidManifest, type ConfigPlugin } from 'expo/config-plugins';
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
