import { useEffect, useState } from 'react';

import { apiFetch } from '@/core/backend/apiClient';
import { readEnvelope } from '@/core/backend/envelope';
import { sharedRun } from '@/core/lib/async';
import { isRecord } from '@/core/lib/json';
import { getAppMode } from '@/core/session/connectionMode';
import { isAdministrator } from '@/core/session/roles';
import { userRole } from '@/core/session/signedIn';
import { registerMemoryCache } from '@/core/storage/memoryCaches';
import { type Fields, lookUp } from '@/records/base/fields';

/** The company's settings for the filter button: where it appears, and how much ordinary users may see. */
export interface FloatingFilterConfig {
  enabled: boolean;
  scope: ScopeCap;
  /** Whether the button is shown, by page key; a missing page is on. */
  pages?: Readonly<Record<string, boolean>>;
}

export type ScopeCap = 'self' | 'own_group' | 'team' | 'all';
const CAPS: readonly unknown[] = ['self', 'own_group', 'team', 'all'];

const DEFAULT: FloatingFilterConfig = { enabled: true, scope: 'all' };
const FRESH_MS = 60_000;

let cached: { config: FloatingFilterConfig | null; at: number } = { config: null, at: 0 };

function configFrom(floatingFilter: unknown): FloatingFilterConfig {
  const { enabled, scope, pages } = Object(floatingFilter) as Fields;
  const config: FloatingFilterConfig = {
    enabled: enabled !== false,
    scope: CAPS.includes(scope) ? (scope as ScopeCap) : 'all',
  };
  if (!isRecord(pages)) return config;
  return {
    ...config,
    pages: Object.fromEntries(Object.entries(pages).map(([page, on]) => [page, on !== false])),
  };
}

const fetchConfig = sharedRun(async (): Promise<FloatingFilterConfig> => {
  const mine = cached;
  const { data } = await readEnvelope<{ floatingFilter?: unknown }>(await apiFetch('/api/v1/settings'));
  mine.config = configFrom(data?.floatingFilter);
  mine.at = Date.now();
  return mine.config;
});

/** A request still in flight belongs to the previous session. */
registerMemoryCache(() => {
  cached = { config: null, at: 0 };
  fetchConfig.forget();
});

/**
 * Returns settings that are at most a minute old; `force` always asks the backend. Without an answer, returns
 * the last known ones or the defaults.
 */
export async function getFloatingFilterConfig(force = false): Promise<FloatingFilterConfig> {
  if (!force && cached.config && Date.now() - cached.at < FRESH_MS) return cached.config;
  try {
    return (await getAppMode()) === 'offline' ? DEFAULT : await fetchConfig();
  } catch {
    return cached.config ?? DEFAULT;
  }
}

export const isPageEnabled = (config: FloatingFilterConfig | null | undefined, page: string): boolean =>
  config?.enabled === true && (lookUp(config.pages ?? {}, page) ?? true);

/** Administrators always have the button, except on pages where it is switched off. */
const forUser = async (config: FloatingFilterConfig): Promise<FloatingFilterConfig> =>
  isAdministrator(await userRole.read()) ? { ...config, enabled: true } : config;

/** Returns the last known settings without a request. */
export const knownFilterConfig = (): Promise<FloatingFilterConfig> => forUser(cached.config ?? DEFAULT);

export const askFilterConfig = async (): Promise<FloatingFilterConfig> =>
  forUser(await getFloatingFilterConfig());

export function useFloatingFilterConfig(): FloatingFilterConfig {
  const [config, setConfig] = useState(() => cached.config ?? DEFAULT);
  useEffect(() => {
    let isGone = false;
    void askFilterConfig().then((next) => !isGone && setConfig(next));
    return () => void (isGone = true);
  }, []);
  return config;
}
