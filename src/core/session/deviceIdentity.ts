import { sharedRun } from '@/core/lib/async';
import { makeId } from '@/core/lib/ids';
import { deviceInfo, screenMetrics } from '@/platform/deviceInfo';
import { keyValue } from '@/platform/keyValue';

export const DEVICE_ID_KEY = 'device_id';
/** Shorter side in layout units from which a screen counts as a tablet's. */
const TABLET_SIDE = 600;
const EMULATOR_MARKS = [
  'emulator',
  'simulator',
  'sdk_gphone',
  'goldfish',
  'ranchu',
  'generic',
  'vbox86',
  'qemu',
  'genymotion',
  'bluestacks',
  'nox',
  'ldplayer',
  'mumu',
];

type DeviceType = 'emulator' | 'tablet' | 'mobile' | 'unknown';

/**
 * Returns the id of this installation, created on first use. Concurrent callers share one run, because a new
 * phone sends its first requests at the same time.
 */
export const getDeviceId = sharedRun(async (): Promise<string> => {
  const made = makeId('DEV', 8, '-');
  try {
    const stored = await keyValue.get(DEVICE_ID_KEY);
    if (stored) return stored;
    await keyValue.set(DEVICE_ID_KEY, made);
  } catch (error) {
    console.error('获取设备ID失败:', error);
  }
  return made;
});

/** Offered to features; none calls it. */
export const formatDeviceId = (id: string): string => id;

export function getDeviceModel(): string {
  try {
    const { brand, model } = deviceInfo();
    const [maker, name] = [brand.trim(), model.trim()];
    if (maker && name && !name.toLowerCase().startsWith(maker.toLowerCase())) return `${maker} ${name}`;
    return name || maker;
  } catch {
    return '';
  }
}

export function getDeviceOsVersion(): string {
  try {
    const { osRelease, osApiLevel } = deviceInfo();
    return osRelease.trim() || osApiLevel.trim();
  } catch {
    return '';
  }
}

export function getDeviceOs(): string {
  try {
    deviceInfo();
  } catch {
    return '';
  }
  return `Android ${getDeviceOsVersion()}`.trim();
}

export function getDeviceType(): DeviceType {
  let traces: string;
  try {
    const { model, brand, deviceName, hardware, fingerprint } = deviceInfo();
    traces = [model, brand, deviceName, hardware, fingerprint].join(' ').toLowerCase();
  } catch {
    return 'unknown';
  }
  if (EMULATOR_MARKS.some((mark) => traces.includes(mark))) return 'emulator';
  try {
    const { width, height, pixelRatio } = screenMetrics();
    const side = Math.min(Number(width) || 0, Number(height) || 0) / (pixelRatio > 0 ? pixelRatio : 1);
    return side >= TABLET_SIDE ? 'tablet' : 'mobile';
  } catch {
    return 'mobile';
  }
}
