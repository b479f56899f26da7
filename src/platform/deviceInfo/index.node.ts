import { onNewPhone } from '../node/newPhone';
import type { DeviceInfo, ScreenMetrics } from './types';

interface Phone {
  info: DeviceInfo;
  versionName: string;
  buildNumber: string;
  screen: ScreenMetrics;
}

const newOne = (): Phone => ({
  info: {
    brand: 'Acme',
    model: 'One',
    deviceName: 'acme-one',
    hardware: 'acme',
    fingerprint: 'acme/one:15',
    osRelease: '15',
    osApiLevel: '35',
  },
  versionName: '1.0.0',
  buildNumber: '1',
  screen: { width: 1080, height: 2400, pixelRatio: 3 },
});

/** The simulated phone, which tests may change. */
export const phone: Phone = newOne();
onNewPhone(() => void Object.assign(phone, newOne()));

export const deviceInfo = (): DeviceInfo => phone.info;
export const appVersionName = (): string => phone.versionName;
export const appBuildNumber = (): string => phone.buildNumber;
export const screenMetrics = (): ScreenMetrics => phone.screen;
