import { apiFetch } from '@/core/backend/apiClient';
import type { ApiEnvelope } from '@/core/backend/envelope';
import { getAppMode } from '@/core/session/connectionMode';
import { jsonEntry } from '@/core/storage/jsonEntry';
import { type Fields, firstNonNull } from '@/records/base/fields';
import { acceptedData, requestOptions } from '@/records/base/requests';

/** How many days ahead the user wants to hear of a customer's renewal date and of the end of the paper contract. */
export interface WarningConfig {
  renewalEnabled: boolean;
  renewalDays: number;
  contractEnabled: boolean;
  contractDays: number;
  notificationEnabled: boolean;
}

export const DEFAULT_WARNING_CONFIG: Readonly<WarningConfig> = {
  renewalEnabled: true,
  renewalDays: 30,
  contractEnabled: true,
  contractDays: 60,
  notificationEnabled: true,
};

const SETTINGS = '/api/v1/contract-warnings/settings';

/** The settings on this phone; in the network edition, a copy of the backend's. */
const stored = jsonEntry<Partial<WarningConfig> | null>('contract_warning_config', {
  empty: () => null,
  accepts: (value) => typeof value === 'object',
});

/**
 * Reads the settings on the phone, without defaults; null when there are none. Throws when they can't be read.
 */
export const readStoredWarningConfig = stored.readStrict;

function normNetSettings(data: Fields | null | undefined): WarningConfig {
  const field = (name: keyof WarningConfig, snakeName: string) =>
    firstNonNull(data ?? {}, name, snakeName) ?? DEFAULT_WARNING_CONFIG[name];
  return {
    renewalEnabled: Boolean(field('renewalEnabled', 'renewal_enabled')),
    renewalDays: Number(field('renewalDays', 'renewal_days')),
    contractEnabled: Boolean(field('contractEnabled', 'contract_enabled')),
    contractDays: Number(field('contractDays', 'contract_days')),
    notificationEnabled: Boolean(field('notificationEnabled', 'notification_enabled')),
  };
}

async function loadFromBackend(): Promise<WarningConfig | null> {
  try {
    const { code, data } = await (await apiFetch(SETTINGS)).json<ApiEnvelope<Fields>>();
    if (code !== 200) return null;
    const config = normNetSettings(data);
    stored.write({ ...config }).catch(() => undefined);
    return config;
  } catch (error) {
    console.warn('[warningConfig]', error);
    return null;
  }
}

/** Loads the backend's settings, else those on the phone, else the defaults. Never throws. */
export async function loadWarningConfig(): Promise<WarningConfig> {
  const fromBackend = (await getAppMode()) === 'network' ? await loadFromBackend() : null;
  return fromBackend ?? { ...DEFAULT_WARNING_CONFIG, ...(await stored.read()) };
}

/**
 * Saves the settings. Throws an error with a message for the user. If only the backend fails, the phone's copy
 * is saved all the same.
 */
export async function saveWarningConfig(config: WarningConfig): Promise<void> {
  await stored.write(config);
  if ((await getAppMode()) === 'network')
    await acceptedData(await apiFetch(SETTINGS, requestOptions('PUT', config)), '保存预警配置失败');
}
