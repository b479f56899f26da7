import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { secureGet, secureSet } from '@/core/storage/secureStore';
import { textEntry } from '@/core/storage/textEntry';
import { keyValue } from '@/platform/keyValue';

export type AppMode = 'offline' | 'network';

const MODE_KEY = 'app_mode';
const SEARCH_CONFIG_KEY = 'offline_search_config';

/** "true" or "false": the edition as older versions kept it. The sign-ins still write it. */
export const olderOfflineFlag = textEntry('isOfflineMode');

/** The active edition. Read at every call, so that a change counts at once; a failing store rejects. */
export async function getAppMode(): Promise<AppMode> {
  return (await keyValue.get(MODE_KEY)) === 'offline' ? 'offline' : 'network';
}

/** For callers that must go on when the edition cannot be read. */
export const getAppModeOr = (otherwise: AppMode): Promise<AppMode> => getAppMode().catch(() => otherwise);

/** What was loaded in the other edition is forgotten. */
export async function setAppMode(mode: AppMode): Promise<void> {
  await keyValue.set(MODE_KEY, mode);
  resetMemoryCaches();
}

/** Looks at the older flag first, which may outlive a change of edition; never fails. */
export async function isOfflineMode(): Promise<boolean> {
  try {
    return (await olderOfflineFlag.readStrict()) === 'true' || (await keyValue.get(MODE_KEY)) === 'offline';
  } catch {
    return false;
  }
}

/** Where the offline edition looks companies up. */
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
