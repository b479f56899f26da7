// Lets this file import others written in TypeScript.
import 'tsx/cjs';

import type { ExpoConfig } from 'expo/config';

import {
  androidPermissions,
  blockedAndroidPermissions,
  devicePlugins,
  withBackend,
  withGradleSettings,
  withLastingScreen,
  withLinkedApps,
  withoutCopying,
  withSystemFont,
} from './config/android';
import { withReleaseSigning } from './config/signing';
import { buildNumber, version } from './package.json';
import { API_BASE } from './src/config';

const START_COLOUR = '#4494CB';

const config: ExpoConfig = {
  name: 'Kelvane',
  slug: 'kelvane',
  scheme: 'kelvane',
  version,
  orientation: 'portrait',
  userInterfaceStyle: 'light',
  icon: './assets/icon.png',
  platforms: ['android', 'web'],
  android: {
    package: 'com.kelvane.crm',
    versionCode: buildNumber,
    permissions: androidPermissions,
    blockedPermissions: blockedAndroidPermissions,
    // The key of the encrypted records stays in the phone: a copy restored on another one could not be read.
    allowBackup: false,
    adaptiveIcon: { foregroundImage: './assets/icon-foreground.png', backgroundColor: START_COLOUR },
  },
  web: { bundler: 'metro', output: 'single', lang: 'zh-CN', favicon: './assets/favicon.png' },
  plugins: [
    'expo-router',
    [
      'expo-splash-screen',
      {
        image: './assets/splash-icon.png',
        imageWidth: 288,
        resizeMode: 'contain',
        backgroundColor: START_COLOUR,
      },
    ],
    ['expo-notifications', { icon: './assets/icon-notification.png', color: START_COLOUR }],
    ...devicePlugins,
  ],
  experiments: { reactCompiler: true },
};

const plugins = [
  withLinkedApps,
  withLastingScreen,
  withoutCopying,
  withGradleSettings,
  withSystemFont,
  withReleaseSigning,
];

export default withBackend(
  plugins.reduce((result, plugin) => plugin(result), config),
  API_BASE,
);
