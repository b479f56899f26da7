import { randomFillSync, randomUUID } from 'node:crypto';

import type { Engine } from '../engine/Engine';

const done = async () => undefined;

/** Provides information about the phone and the app, and Expo modules whose results don't matter here. */
export function device(engine: Engine): void {
  engine.expoModule('ExponentConstants', {
    executionEnvironment: 'bare',
    manifest: JSON.stringify({ name: 'Kelvane', slug: 'kelvane', scheme: 'kelvane' }),
  });
  engine.expoModule('ExpoApplication', {
    applicationId: 'com.kelvane.crm',
    nativeApplicationVersion: '1.0.0',
    nativeBuildVersion: '1',
  });
  engine.expoModule('ExpoDevice', {
    isDevice: true,
    brand: 'Tianshan',
    modelName: 'T14',
    deviceName: '王磊的手机',
    designName: 't14',
    osBuildFingerprint: 'tianshan/t14:14/release-keys',
    osVersion: '14',
    platformApiLevel: 34,
  });
  engine.expoModule('ExpoCrypto', {
    getRandomValues: (bytes: Uint8Array) => void randomFillSync(bytes),
    randomUUID,
  });
  engine.expoModule('ExpoCryptoAES', { EncryptionKey: class {}, SealedData: class {} });
  engine.expoModule('ExpoBattery', { isBatteryOptimizationEnabledAsync: async () => false });

  const fonts: string[] = [];
  engine.expoModule('ExpoAsset', { downloadAsync: async (uri: string) => `file:///android_res/raw/${uri}` });
  engine.expoModule('ExpoFontLoader', {
    getLoadedFonts: () => fonts,
    loadAsync: async (name: string) => void fonts.push(name),
  });
  engine.expoModule('ExpoLinearGradient', {}, ['colors', 'locations', 'startPoint', 'endPoint']);
  engine.expoModule('ExpoSplashScreen', {
    preventAutoHideAsync: done,
    internalPreventAutoHideAsync: done,
    internalMaybeHideAsync: done,
    hide() {},
  });
  engine.expoModule('ExpoTaskManager', { EVENT_NAME: 'TaskManager.executeTask' });
  engine.expoModule('ExpoRouter', {});
  engine.expoModule('ExpoUI', {});
}
