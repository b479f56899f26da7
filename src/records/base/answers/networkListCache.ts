import { registerMemoryCache } from '@/core/storage/memoryCaches';

import { hasValue } from '../fields';
import { forgetAnswers } from './lateAnswers';

/**
 * Caches the last few complete lists from the backend for screens that open shortly after each other.
 * Concurrent callers share one request, and a write clears all lists of its kind. Visits are cached in both
 * editions.
 */
export const NET_LIST_CACHE_TTL_MS = 15_000;
const LIFETIMES_MS = { customers: NET_LIST_CACHE_TTL_MS, leads: NET_LIST_CACHE_TTL_MS, visits: 20_000 };
const MOST_LISTS = 6;

type NetListKind = keyof typeof LIFETIMES_MS;

interface Lists {
  /** Cached lists by key, oldest first. */
  stored: Map<string, { at: number; list: unknown[] }>;
  loading: Map<string, Promise<unknown[]>>;
}

const emptyLists = (): Lists => ({ stored: new Map(), loading: new Map() });
const kinds: Record<NetListKind, Lists> = {
  customers: emptyLists(),
  leads: emptyLists(),
  visits: emptyLists(),
};
let epoch = 0;

/** Returns the same key for equal filters, in whatever order. Fields without a value are ignored. */
export function netListCacheKey(filters?: Readonly<Record<string, unknown>> | null): string {
  return Object.entries(filters ?? {})
    .filter(([, value]) => hasValue(value))
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([name, value]) => `${name}=${String(value)}`)
    .join('&');
}

export function getNetListCache<Item>(kind: NetListKind, key: string): Item[] | null {
  const { stored } = kinds[kind];
  const entry = stored.get(key);
  if (!entry) return null;
  if (Date.now() - entry.at > LIFETIMES_MS[kind]) {
    stored.delete(key);
    return null;
  }
  return entry.list as Item[];
}

export function setNetListCache(kind: NetListKind, key: string, list: unknown[]): void {
  const { stored } = kinds[kind];
  stored.delete(key);
  stored.set(key, { at: Date.now(), list });
  for (const oldest of stored.keys()) {
    if (stored.size <= MOST_LISTS) break;
    stored.delete(oldest);
  }
}

export function fetchNetListCached<Item>(
  kind: NetListKind,
  key: string,
  load: () => Promise<Item[]>,
): Promise<Item[]> {
  const fresh = getNetListCache<Item>(kind, key);
  if (fresh) return Promise.resolve(fresh);
  const { loading } = kinds[kind];
  const present = loading.get(key);
  if (present) return present as Promise<Item[]>;

  const run = async () => {
    try {
      const list = await load();
      // If the cache was cleared while this list was loading, by a write or a sign-out, only callers that are
      // already waiting get it.
      if (loading.get(key) === mine) setNetListCache(kind, key, list);
      return list;
    } finally {
      if (loading.get(key) === mine) loading.delete(key);
    }
  };
  const mine = Promise.resolve().then(run);
  loading.set(key, mine);
  return mine;
}

export function clearNetListCache(kind: NetListKind): void {
  const { stored, loading } = kinds[kind];
  stored.clear();
  loading.clear();
  forgetAnswers(kind);
  epoch++;
}

/** Returns how many lists are cached and being loaded. Offered to features; none calls it. */
export function netListCacheStats(): Record<NetListKind, { entries: number; loading: number }> {
  const statsOf = ({ stored, loading }: Lists) => ({ entries: stored.size, loading: loading.size });
  return {
    customers: statsOf(kinds.customers),
    leads: statsOf(kinds.leads),
    visits: statsOf(kinds.visits),
  };
}

/**
 * Returns a number that increases when lists change. Screens that keep a copy of a list compare it to see if
 * the copy is outdated.
 */
export const netListCacheEpoch = (): number => epoch;

/**
 * Marks the screens' copies of lists as outdated after a change that stays on the phone. The backend's answers
 * stay cached.
 */
export const markListsChanged = (): void => void epoch++;

export const netCustomersCacheKey = netListCacheKey;
export const netLeadsCacheKey = netListCacheKey;
export const fetchNetCustomersCached = <Item>(key: string, load: () => Promise<Item[]>): Promise<Item[]> =>
  fetchNetListCached('customers', key, load);
export const fetchNetLeadsCached = <Item>(key: string, load: () => Promise<Item[]>): Promise<Item[]> =>
  fetchNetListCached('leads', key, load);
export const clearNetCustomersCache = (): void => clearNetListCache('customers');
export const clearNetLeadsCache = (): void => clearNetListCache('leads');
/** Marks the cached visits as outdated, and the cached customer lists too, because they show visits. */
export const invalidateVisitsCache = (): void => clearNetListCache('visits');

registerMemoryCache(() => (Object.keys(kinds) as NetListKind[]).forEach(clearNetListCache));
