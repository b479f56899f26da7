import * as Application from 'expo-application';
import * as Device from 'expo-device';
import { Dimensions } from 'react-native';

import type { DeviceInfo, ScreenMetrics } from './types';

export const deviceInfo = (): DeviceInfo => ({
  brand: Device.brand ?? '',
  model: Device.modelName ?? '',
  deviceName: Device.deviceName ?? '',
  // The hardware's name isn't available, but this is enough to recognise an emulator.
  hardware: Device.isDevice ? (Device.designName ?? '') : 'emulator',
  fingerprint: Device.osBuildFingerprint ?? '',
  osRelease: Device.osVersion ?? '',
  osApiLevel: Device.platformApiLevel === null ? '' : String(Device.platformApiLevel),
});

export const appVersionName = (): string => Application.nativeApplicationVersion ?? '';
export const appBuildNumber = (): string => Application.nativeBuildVersion ?? '';

export function screenMetrics(): ScreenMetrics {
  const { width, height, scale } = Dimensions.get('screen');
  return { width: width * scale, height: height * scale, pixelRatio: scale };
}
