import { isNetSessionActive } from '@/core/session/netToken';
import { keepAliveModule } from '@/platform/keepAlive';
import { keyValue } from '@/platform/keyValue';

/**
 * Controls the phone's background service that keeps the app's process alive, and the user's setting for it.
 * The operations return false if the phone has no such service or refuses.
 */
const SWITCH_KEY = 'keepalive_enabled';

const ask = (operation: keyof NonNullable<typeof keepAliveModule>) => async (): Promise<boolean> => {
  try {
    return (await keepAliveModule?.[operation]()) ?? false;
  } catch {
    return false;
  }
};

export const isKeepAliveSupported = (): boolean => keepAliveModule !== null;
export const startKeepAlive = ask('start');
export const stopKeepAlive = ask('stop');
export const isKeepAliveRunning = ask('isRunning');
export const isBatteryOptimizationIgnored = ask('isBatteryOptimizationIgnored');
export const requestBatteryOptimization = ask('requestBatteryOptimization');
export const openKeepAliveAppSettings = ask('openAppSettings');

/** Returns the user's setting, which is on by default. */
export const isKeepAliveEnabled = (): Promise<boolean> =>
  keyValue.get(SWITCH_KEY).then(
    (value) => value === null || value === '1',
    () => true,
  );

export async function setKeepAliveEnabled(on: boolean): Promise<void> {
  await keyValue.set(SWITCH_KEY, on ? '1' : '0').catch(() => undefined);
  if (!on) await stopKeepAlive();
}

/** Starts or stops the service. It runs only while the user is signed in to the network edition. */
export async function syncService(): Promise<void> {
  if (!isKeepAliveSupported()) return;
  const isWanted = (await isKeepAliveEnabled()) && (await isNetSessionActive());
  await (isWanted ? startKeepAlive() : stopKeepAlive());
}
