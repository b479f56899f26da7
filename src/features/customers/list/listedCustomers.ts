import { breather } from '@/core/lib/async';
import { registerMemoryCache } from '@/core/storage/memoryCaches';
import { sortCustomersByActivity } from '@/records/activity/activityOrder';
import {
  NET_LIST_CACHE_TTL_MS,
  netCustomersCacheKey,
  netListCacheEpoch,
} from '@/records/base/answers/networkListCache';
import type { Customer, Visit } from '@/records/base/types';
import {
  type AllVisits,
  clearCustomersCache,
  getAllLocalVisitsCached,
  invalidateVisitsCache,
  type NetCustomerFilters,
  readCustomerList,
  readCustomerOutlines,
  readVisitsForLists,
} from '@/records/customers';
import { getOfflineCustomers } from '@/records/older/offlineCache';
import { readDisplayName } from '@/records/people/viewer';

import { addFiguresInSteps } from './cards/visitFigures';
import type { PersonalTest } from './filters/filterCustomers';

/** The loaded customers with the figures of their visits, in the order of the list. */
export interface ListedCustomers {
  customers: readonly Customer[];
  visits: readonly Visit[];
  /** Whether `visits` contains all visits of a customer. */
  areVisitsKnownOf: (customerId: string) => boolean;
  /** Pending while further visits are being read. */
  remainingVisits?: Promise<unknown>;
  /** False when the backend hasn't answered, so that its customers are cached or missing. */
  isWhole: boolean;
  /** Nothing from the backend is cached either: there are only changes that wait on this phone. */
  isOnlyUnsent?: boolean;
  /** Key of the filters that the backend has applied; empty for none. */
  backendFilterKey: string;
  loadedAt: number;
  /** Milliseconds until the list has to be loaded again, unless something changes on this phone earlier. */
  lifetime: number;
  epoch: number;
  /** Set while the customers aren't decrypted yet: returns a customer with its personal data. */
  decrypt?: (customer: Customer) => Customer;
  /** Like `decrypt`, but for searches; see `CustomerOutlines`. */
  decryptForSearch?: (customer: Customer, least?: number) => Customer;
}

/** Lifetime of an unfiltered list from the backend. Offline lists don't expire: only this phone edits them. */
const WHOLE_LIST_MS = 30_000;

/** The latest lists, shared by all instances of the screen. */
let customerListCache: ListedCustomers | null = null;
let narrowed: ListedCustomers | null = null;
/** Used after the start until all customers are decrypted. */
let outlined: Outlined | null = null;

registerMemoryCache(() => {
  customerListCache = null;
  narrowed = null;
  outlined = null;
});

/** Returns the newest cached list that contains all customers the filters can match, however old it is. */
export function knownCustomers(filters: NetCustomerFilters | null): ListedCustomers | null {
  const fitting = narrowed?.backendFilterKey === keyOf(filters) ? narrowed : null;
  return fitting && fitting.loadedAt >= (customerListCache?.loadedAt ?? 0) ? fitting : customerListCache;
}

/** Tells whether the list is up to date, so that loading it again would change nothing. */
export const isUpToDate = (list: ListedCustomers, filters: NetCustomerFilters | null): boolean =>
  list.backendFilterKey === keyOf(filters) &&
  list.epoch === netListCacheEpoch() &&
  Date.now() - list.loadedAt < list.lifetime;

const keyOf = (filters: NetCustomerFilters | null) => netCustomersCacheKey({ ...filters });

/** Clears the caches, so that a load requested by the user reads everything again. */
export function forgetCustomers(): void {
  clearCustomersCache();
  invalidateVisitsCache();
}

/** The visits may take longer than the customers: after this the list comes without them. */
const VISITS_WAIT_MS = 300;

/**
 * Loads the customers, or takes cached ones while the backend doesn't answer (with `waits`, only after the
 * request has failed). Throws if there are none. `onEarly` receives the customers before their visits are read.
 */
export async function loadCustomers(
  isNetwork: boolean,
  filters: NetCustomerFilters | null,
  onEarly: (list: ListedCustomers) => void,
  options?: { waits: boolean },
): Promise<ListedCustomers> {
  const epoch = netListCacheEpoch();
  const loadedAt = Date.now();
  const reading = readVisitsForLists();
  const [{ customers: answered, isWhole, isOnlyUnsent }, legacy, creator] = await Promise.all([
    readCustomerList(filters ?? undefined, { ...options, unfinishedChanges: true }),
    getOfflineCustomers(),
    readDisplayName(),
  ]);
  const customers = joined(answered, legacy, creator);

  const listed = ({ visits, isWhole: hasAllVisits, areKnownOf, rest }: AllVisits): ListedCustomers => ({
    customers: sortCustomersByActivity(customers),
    visits,
    areVisitsKnownOf: areKnownOf,
    remainingVisits: rest,
    isWhole: isWhole && (hasAllVisits || rest !== undefined),
    isOnlyUnsent,
    backendFilterKey: keyOf(filters),
    loadedAt,
    lifetime: !isNetwork
      ? Infinity
      : !isWhole || !hasAllVisits
        ? 0
        : filters
          ? NET_LIST_CACHE_TTL_MS
          : WHOLE_LIST_MS,
    epoch,
  });
  const none = { visits: [], isWhole: false, areKnownOf: () => false, rest: reading };
  const early = setTimeout(() => onEarly(listed(none)), VISITS_WAIT_MS);
  const found = await reading;
  clearTimeout(early);
  await addFiguresInSteps(customers, found.visits);
  const list = listed(found);
  const visitsMissing: Partial<ListedCustomers> = { remainingVisits: undefined, isWhole: false };
  found.rest?.catch(() => Object.assign(list, visitsMissing));
  if (filters) narrowed = list;
  else customerListCache = list;
  outlined = null;
  return list;
}

interface Outlined {
  list: ListedCustomers;
  hasVisits: boolean;
  /** Resolves when the visits have been added. */
  counting: Promise<void>;
}

async function readOutlines(epoch: number): Promise<Outlined | null> {
  const [found, kept, creator] = await Promise.all([
    readCustomerOutlines({ unfinishedChanges: true }).catch(() => null),
    getOfflineCustomers(),
    readDisplayName(),
  ]);
  if (!found) return null;
  const customers = joined(found.outlines, kept, creator);
  const listed = (visits: readonly Visit[]): ListedCustomers => ({
    customers: sortCustomersByActivity(customers),
    visits,
    areVisitsKnownOf: () => true,
    backendFilterKey: '',
    loadedAt: Date.now(),
    lifetime: 0,
    isWhole: true,
    epoch,
    decrypt: found.decrypt,
    decryptForSearch: found.decryptForSearch,
  });
  const outlines = { list: listed([]), hasVisits: false };
  const count = async () => {
    const visits = await getAllLocalVisitsCached();
    await addFiguresInSteps(customers, visits);
    Object.assign(outlines, { list: listed(visits), hasVisits: true });
  };
  return Object.assign(outlines, { counting: count() });
}

/**
 * Shows the offline edition's customers before they are decrypted, if that takes long: at once, and again with
 * their visits. Errors are left to the load that follows.
 */
export async function showOutlines(show: (list: ListedCustomers, hasVisits: boolean) => void): Promise<void> {
  const epoch = netListCacheEpoch();
  if (outlined?.list.epoch !== epoch) outlined = await readOutlines(epoch);
  const present = outlined;
  if (!present) return;
  const { hasVisits } = present;
  show(present.list, hasVisits);
  if (hasVisits) return;
  await present.counting;
  show(present.list, true);
}

/** Number of customers between two checks of the clock. */
const CUSTOMERS_A_STEP = 10;

/**
 * Searches customers that aren't decrypted yet, and decrypts only those that don't match by unencrypted fields.
 * `onFound` receives the matches so far and returns whether to go on; if not, the result is null.
 */
export async function searchOutlines(
  { customers, decryptForSearch = (customer) => customer }: ListedCustomers,
  { fits, shortest }: PersonalTest,
  onFound: (found: readonly Customer[]) => boolean,
): Promise<Customer[] | null> {
  const breathe = breather();
  const found: Customer[] = [];
  for (const [at, customer] of customers.entries()) {
    if (fits(customer, decryptForSearch(customer, shortest))) found.push(customer);
    if (at % CUSTOMERS_A_STEP === 0 && (await breathe()) && !onFound(found)) return null;
  }
  return found;
}

/** Adds customers stored by older versions. Those without a creator were created by the phone's user. */
function joined(found: readonly Customer[], legacy: readonly Customer[], creator: string): Customer[] {
  const ids = new Set(found.map(({ id }) => id));
  const customers = [...found, ...legacy.filter(({ id }) => !ids.has(id)).map(fromLegacy)];
  for (const customer of customers) customer.created_by ||= creator;
  return customers;
}

/** Converts a customer that an older version stored separately. */
const fromLegacy = (customer: Customer): Customer => ({
  id: customer.id,
  name: customer.shop_sign_name || customer.contact_name || '',
  contactPerson: customer.contact_name || '',
  phone: customer.phone || '',
  route: customer.route || '',
  address: customer.address || '',
  status: customer.status || '待跟进',
  businessType: customer.business_type || '',
  createdAt: customer.created_at,
  updatedAt: customer.updated_at,
  created_by: customer.created_by || undefined,
});
