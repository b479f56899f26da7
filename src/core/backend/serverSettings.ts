import { sharedRun, withTimeout } from '@/core/lib/async';
import { getAppModeOr } from '@/core/session/connectionMode';
import { registerMemoryCache } from '@/core/storage/memoryCaches';

import { apiFetch, SCREEN_TIMEOUT_MS } from './apiClient';
import { readEnvelope } from './envelope';

/** Which kinds of pictures are uploaded to the backend, as set by the administrator. */
export interface UploadSwitches {
  enabled: boolean;
  camera: boolean;
  sitePhoto: boolean;
  bill: boolean;
  contract: boolean;
}

export interface PhotoAutoClean {
  enabled: boolean;
  /** Number of days, from 1 to 365. */
  days: number;
}

type MapScope = 'all' | 'team' | 'own_group';
export interface MapPerm {
  customer: MapScope;
  lead: MapScope;
}

interface ServerSettings {
  photos?: { saveMode?: unknown };
  upload?: Record<keyof UploadSwitches, unknown>;
  photoAutoClean?: { enabled?: unknown; days?: unknown };
  map?: { scope?: unknown; customer?: unknown; lead?: unknown };
  backendAccess?: { userEnabled?: unknown };
  /** The settings of the app lock, which `core/lock` checks. */
  appLock?: unknown;
}

let askedAt = 0;
/** Never fails: without an answer, `isGood` is false and `settings` is empty. */
export const loadSettings = sharedRun(async (): Promise<{ isGood: boolean; settings: ServerSettings }> => {
  askedAt = Date.now();
  try {
    const answer = await apiFetch('/settings');
    return { isGood: answer.ok, settings: (await readEnvelope<ServerSettings>(answer)).data ?? {} };
  } catch {
    return { isGood: false, settings: {} };
  }
});

interface Switch<Value> {
  /** Returns the value. With `waits`, waits for the backend's answer, however long it takes. */
  read(options?: { waits?: boolean }): Promise<Value>;
  /** Returns the last known value without asking the backend. */
  known(): Value;
  drop(): void;
}

interface SwitchOptions<Value> {
  offline: Value;
  derive: (settings: ServerSettings) => Value | undefined;
  /**
   * Default for when the request failed or `derive` returns undefined. Without it, `derive` also gets the
   * settings of a failed request.
   */
  unknown?: Value;
  /** Waits for the backend's answer unless one is cached, and never uses an outdated value. */
  isStrict?: boolean;
}

/**
 * Creates a cached backend setting. Only successful answers are cached; after a failure the next read asks
 * again. If the backend takes longer than a second, `read` returns the last known value or the default.
 */
function serverSwitch<Value>({ offline, derive, unknown, isStrict }: SwitchOptions<Value>): Switch<Value> {
  let cached: { value: Value } | null = null;
  /** The last known value, kept when the cache is dropped. */
  let last: { value: Value } | null = null;
  let drops = 0;
  const drop = () => {
    cached = null;
    drops++;
    loadSettings.forget();
  };
  registerMemoryCache(() => {
    drop();
    last = null;
  });

  async function ask(): Promise<Value> {
    const before = drops;
    const { isGood, settings } = await loadSettings();
    if (!isGood && last && !isStrict) return last.value;
    const value = isGood || unknown === undefined ? derive(settings) : undefined;
    if (value === undefined) return unknown as Value;
    if (isGood && before === drops) cached = last = { value };
    return value;
  }
  const otherwise = () => (last ? last.value : ((unknown ?? derive({})) as Value));

  return {
    drop,
    known: otherwise,
    async read({ waits = isStrict } = {}) {
      if (cached) return cached.value;
      if ((await getAppModeOr('network')) === 'offline') return offline;
      const answer = ask();
      if (waits) return answer;
      const remainingMs = askedAt + SCREEN_TIMEOUT_MS - Date.now();
      return withTimeout(answer, remainingMs, 'no answer yet').catch(otherwise);
    },
  };
}

const photoSaveMode = serverSwitch<'server' | 'local'>({
  offline: 'local',
  derive: ({ photos }) => (photos?.saveMode === 'local' ? 'local' : 'server'),
});
export const getServerPhotoSaveMode = photoSaveMode.read;
export const refreshServerPhotoSaveMode = photoSaveMode.drop;

const ALL_UPLOADS: UploadSwitches = {
  enabled: true,
  camera: true,
  sitePhoto: true,
  bill: true,
  contract: true,
};

const uploadSwitchesFrom = (upload: ServerSettings['upload']): UploadSwitches => ({
  enabled: upload?.enabled !== false,
  camera: upload?.camera !== false,
  sitePhoto: upload?.sitePhoto !== false,
  bill: upload?.bill !== false,
  contract: upload?.contract !== false,
});

const uploadSwitches = serverSwitch<UploadSwitches>({
  offline: ALL_UPLOADS,
  derive: ({ upload }) => uploadSwitchesFrom(upload),
  unknown: ALL_UPLOADS,
});
const strictUploadSwitches = serverSwitch<UploadSwitches | null>({
  offline: ALL_UPLOADS,
  derive: ({ upload }) =>
    upload !== null && typeof upload === 'object' ? uploadSwitchesFrom(upload) : undefined,
  unknown: null,
  isStrict: true,
});
export const getServerUploadSwitches = uploadSwitches.read;
/** Returns the last known switches, for callers that can't wait for the backend. */
export const knownUploadSwitches = uploadSwitches.known;
/** Returns null if the backend doesn't answer or doesn't name the switches. */
export const getServerUploadSwitchesStrict = strictUploadSwitches.read;
export function refreshServerUploadSwitches(): void {
  uploadSwitches.drop();
  strictUploadSwitches.drop();
}

const DEFAULT_AUTO_CLEAN: PhotoAutoClean = { enabled: true, days: 7 };

function photoAutoCleanFrom({ photoAutoClean }: ServerSettings): PhotoAutoClean {
  const { enabled, days } = photoAutoClean ?? {};
  const number = days === undefined ? NaN : Number(days);
  return {
    enabled: enabled !== false,
    days: Number.isFinite(number) ? Math.min(365, Math.max(1, number)) : DEFAULT_AUTO_CLEAN.days,
  };
}

const photoAutoClean = serverSwitch({
  offline: DEFAULT_AUTO_CLEAN,
  derive: photoAutoCleanFrom,
  unknown: DEFAULT_AUTO_CLEAN,
});
export const getServerPhotoAutoClean = photoAutoClean.read;
/** Offered to features; none calls it. */
export const refreshServerPhotoAutoClean = photoAutoClean.drop;

const mapPerm = serverSwitch<MapPerm>({
  offline: { customer: 'all', lead: 'all' },
  derive({ map }) {
    const base: MapScope = map?.scope === 'team' ? 'team' : 'all';
    /** `customer` and `lead` can only narrow the general scope, never widen it. */
    const within = (member: unknown): MapScope => {
      if (member === 'own_group' || member === 'group') return 'own_group';
      return member === 'team' ? 'team' : base;
    };
    return { customer: within(map?.customer), lead: within(map?.lead) };
  },
});
export const getServerMapPerm = mapPerm.read;
export const refreshServerMapPerm = mapPerm.drop;

/** Returns whether ordinary users may sign in to the backend's administration site. */
export async function getBackendUserAccessEnabled(): Promise<boolean> {
  return (await loadSettings()).settings.backendAccess?.userEnabled === true;
}

export async function setBackendUserAccessEnabled(enabled: boolean): Promise<boolean> {
  try {
    const answer = await apiFetch('/settings', {
      method: 'PUT',
      body: JSON.stringify({ key: 'backend_user_access_enabled', value: enabled }),
    });
    loadSettings.forget();
    return (await readEnvelope(answer)).code === 200;
  } catch {
    return false;
  }
}
