import release from '../../../package.json';
import { registerDevice } from '../web/device.web';
import type { DeviceInfo, ScreenMetrics } from './types';

const browserName = () => /(Edg|Firefox|Chrome|Safari)\/[\d.]+/.exec(navigator.userAgent)?.[0] ?? 'Browser';

const info = {
  brand: 'Web',
  model: typeof navigator === 'undefined' ? '' : browserName(),
  deviceName: '',
  hardware: '',
  fingerprint: '',
  osRelease: '',
  osApiLevel: '',
  versionName: release.version,
  buildNumber: String(release.buildNumber),
};

export function deviceInfo(): DeviceInfo {
  const { versionName, buildNumber, ...device } = info;
  return device;
}

export const appVersionName = (): string => info.versionName;
export const appBuildNumber = (): string => info.buildNumber;

export function screenMetrics(): ScreenMetrics {
  const pixelRatio = window.devicePixelRatio;
  return { width: screen.width * pixelRatio, height: screen.height * pixelRatio, pixelRatio };
}

registerDevice('info', { set: (changes: Partial<typeof info>) => void Object.assign(info, changes) });
