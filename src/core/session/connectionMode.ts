import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { secureGet, secureSet } from '@/core/storage/secureStore';
import { textEntry } from '@/core/storage/textEntry';
import { keyValue } from '@/platform/keyValue';

export type AppMode = 'offline' | 'network';

const MODE_KEY = 'app_mode';
const SEARCH_CONFIG_KEY = 'offline_search_config';

/** "true" or "false": the edition as older versions kept it. The sign-ins still write it. */
export const olderOfflineFlag = textEntry('isOfflineMode');

/** Reads the active edition from storage each time, so that a change takes effect at once. May reject. */
export async function getAppMode(): Promise<AppMode> {
  return (await keyValue.get(MODE_KEY)) === 'offline' ? 'offline' : 'network';
}

/** Returns the active edition, or `otherwise` if it can't be read. */
export const getAppModeOr = (otherwise: AppMode): Promise<AppMode> => getAppMode().catch(() => otherwise);

/** Stores the edition and clears everything cached from the other one. */
export async function setAppMode(mode: AppMode): Promise<void> {
  await keyValue.set(MODE_KEY, mode);
  resetMemoryCaches();
}

/**
 * Returns whether the offline edition is active; never fails. The older flag is checked first, and may be left
 * from before a change of edition.
 */
export async function isOfflineMode(): Promise<boolean> {
  try {
    return (await olderOfflineFlag.readStrict()) === 'true' || (await keyValue.get(MODE_KEY)) === 'offline';
  } catch {
    return false;
  }
}

/** Settings for the company search of the offline edition. */
export interface OfflineSearchConfig {
  provider: string;
  apiKey: string;
  secretKey: string;
  endpoint: string;
  enabled: boolean;
  remark: string;
}

export async function getOfflineSearchConfig(): Promise<OfflineSearchConfig> {
  let stored: Partial<Record<keyof OfflineSearchConfig, unknown>> = {};
  try {
    stored = (JSON.parse((await secureGet(SEARCH_CONFIG_KEY)) ?? '{}') as typeof stored | null) ?? {};
  } catch {
    // unreadable: the defaults
  }
  const text = (value: unknown, otherwise = '') => (value ? String(value) : otherwise);
  return {
    provider: text(stored.provider, 'none'),
    apiKey: text(stored.apiKey),
    secretKey: text(stored.secretKey),
    endpoint: text(stored.endpoint),
    enabled: Boolean(stored.enabled),
    remark: text(stored.remark),
  };
}

/** Offered to features; none calls it. */
export const setOfflineSearchConfig = (config: OfflineSearchConfig): Promise<void> =>
  secureSet(SEARCH_CONFIG_KEY, JSON.stringify(config));
