import { loadSettings } from '@/core/backend/serverSettings';
import { isOfflineMode } from '@/core/session/connectionMode';
import { isNetLoggedIn, isNetSessionActive } from '@/core/session/netToken';
import { offlineSignIn } from '@/core/session/signedIn';
import { biometrics } from '@/platform/biometrics';
import { keyValue } from '@/platform/keyValue';

/** Selectable times in the background, in minutes, after which the app locks. */
export const APP_LOCK_TIMEOUTS = [5, 10, 30] as const;
export type AppLockTimeout = (typeof APP_LOCK_TIMEOUTS)[number];

/** The administrator's settings. */
export interface AppLockConfig {
  enabled: boolean;
  timeoutMinutes: AppLockTimeout;
  /** The app locks at every return from the background. */
  requireOnOpen: boolean;
  /** The settings come from the backend, now or earlier; false for the built-in defaults. */
  authoritative: boolean;
}

/** The lock settings in effect on this phone. */
export interface EffectiveLock {
  active: boolean;
  /** Switched on by the administrator: the user cannot switch it off. */
  forced: boolean;
  timeoutMinutes: AppLockTimeout;
  requireOnOpen: boolean;
  /** The administrator has switched the lock off; the user may still switch it on. */
  adminOff: boolean;
}

export const DEFAULT_APP_LOCK = { enabled: true, timeoutMinutes: 5, requireOnOpen: false } as const;

const CACHE_KEY = 'app_lock_cfg_cache';
const CACHED_AT_KEY = 'app_lock_cfg_at';
const USER_ENABLED_KEY = 'app_lock_user_enabled';
const USER_TIMEOUT_KEY = 'app_lock_user_timeout';

const FRESH_MS = 300_000;

const readSafely = (key: string): Promise<string | null> => keyValue.get(key).catch(() => null);
/** Returns whether the value was stored. */
const writeSafely = (key: string, value: string): Promise<boolean> =>
  keyValue.set(key, value).then(
    () => true,
    () => false,
  );

const timeoutFrom = (value: unknown): AppLockTimeout | undefined =>
  APP_LOCK_TIMEOUTS.find((minutes) => minutes === Number(value));

function configFrom(value: unknown): AppLockConfig {
  const given = (value ?? {}) as Partial<Record<keyof AppLockConfig, unknown>>;
  return {
    enabled: given.enabled !== false,
    timeoutMinutes: timeoutFrom(given.timeoutMinutes) ?? DEFAULT_APP_LOCK.timeoutMinutes,
    requireOnOpen: given.requireOnOpen === true,
    authoritative: true,
  };
}

async function cachedConfig(): Promise<AppLockConfig | null> {
  try {
    const text = await keyValue.get(CACHE_KEY);
    return text ? configFrom(JSON.parse(text)) : null;
  } catch {
    return null;
  }
}

async function isCacheFresh(): Promise<boolean> {
  const age = Date.now() - Number(await readSafely(CACHED_AT_KEY));
  return age >= 0 && age < FRESH_MS;
}

async function askBackend(): Promise<AppLockConfig | null> {
  if (!(await isNetSessionActive().catch(() => false))) return null;
  const { isGood, settings } = await loadSettings();
  if (!isGood) return null;
  const config = configFrom(settings.appLock);
  await writeSafely(CACHE_KEY, JSON.stringify(config));
  await writeSafely(CACHED_AT_KEY, String(Date.now()));
  return config;
}

/** Returns the administrator's settings, at most five minutes old if the backend can be reached. */
export async function loadAppLockConfig(force = false): Promise<AppLockConfig> {
  const cached = await cachedConfig();
  if (cached && !force && (await isCacheFresh())) return cached;
  return (await askBackend()) ?? cached ?? { ...DEFAULT_APP_LOCK, authoritative: false };
}

/** Makes the next read of the administrator's settings ask the backend. */
export const expireAppLockConfig = (): Promise<void> => keyValue.remove(CACHED_AT_KEY).catch(() => undefined);

export const resolveEffectiveLock = async (): Promise<EffectiveLock> =>
  effectiveLockOf(await loadAppLockConfig());

/**
 * Returns the last known settings, however old, for moments in which the app may have to lock at once. Newer
 * ones are loaded in the background for the next time.
 */
export async function resolveEffectiveLockAtOnce(): Promise<EffectiveLock> {
  const cached = await cachedConfig();
  if (!cached) return resolveEffectiveLock();
  void loadAppLockConfig();
  return effectiveLockOf(cached);
}

async function effectiveLockOf(config: AppLockConfig): Promise<EffectiveLock> {
  const isOffline = await isOfflineMode();
  const userSwitch = await readSafely(USER_ENABLED_KEY);
  const userTimeout = timeoutFrom(await readSafely(USER_TIMEOUT_KEY));
  if (config.enabled && config.authoritative && !isOffline) {
    // Resets the user's own switch, or the lock would stay on after the administrator lifts it.
    if (userSwitch && userSwitch !== '0') await setUserLockEnabled(false);
    return {
      active: true,
      forced: true,
      timeoutMinutes: userTimeout ?? config.timeoutMinutes,
      requireOnOpen: config.requireOnOpen,
      adminOff: false,
    };
  }
  return {
    active: userSwitch === '1',
    forced: false,
    timeoutMinutes: userTimeout ?? DEFAULT_APP_LOCK.timeoutMinutes,
    requireOnOpen: false,
    adminOff: !isOffline && !config.enabled,
  };
}

/** Offered to features; none calls it. */
export const isRequireOnOpen = async (): Promise<boolean> => (await resolveEffectiveLock()).requireOnOpen;

export const setUserLockEnabled = (enabled: boolean): Promise<boolean> =>
  writeSafely(USER_ENABLED_KEY, enabled ? '1' : '0');

export const setUserLockTimeout = (minutes: number): Promise<boolean> =>
  writeSafely(USER_TIMEOUT_KEY, String(minutes));

/** Returns whether the phone has a biometric sensor, and whether a fingerprint or face is enrolled. */
export async function checkBiometric(): Promise<{ supported: boolean; enrolled: boolean }> {
  try {
    const supported = await biometrics.hasHardware();
    return { supported, enrolled: supported && (await biometrics.isAvailable()) };
  } catch {
    return { supported: false, enrolled: false };
  }
}

export async function authenticateWithBiometric(promptMessage = '请验证指纹以继续使用'): Promise<boolean> {
  try {
    const { success } = await biometrics.authenticate({
      promptMessage,
      cancelLabel: '取消',
      fallbackLabel: '使用锁屏密码',
      disableDeviceFallback: false,
    });
    return success;
  } catch {
    return false;
  }
}

/** Returns whether someone is signed in to either edition. */
export async function hasAnySession(): Promise<boolean> {
  return (await isNetLoggedIn()) || (await offlineSignIn.read());
}
