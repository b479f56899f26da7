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
  readVisitsInShort,
} from '@/records/customers';
import { getOfflineCustomers } from '@/records/older/offlineCache';
import { readDisplayName } from '@/records/people/viewer';

import { addFiguresGently } from './cards/visitFigures';
import type { PersonalTest } from './filters/filterCustomers';

/** The customers of the edition with the figures of their visits, in the order of the list. */
export interface ListedCustomers {
  customers: readonly Customer[];
  visits: readonly Visit[];
  /** Whether all visits of a customer are among them: only then it has none but these. */
  areVisitsKnownOf: (customerId: string) => boolean;
  /** Other visits, while they are still being read. */
  rest?: Promise<unknown>;
  /** False when the backend could not be reached: its records are missing, or as they were known before. */
  isWhole: boolean;
  /** Nothing is known of its records: there are only those that wait on this phone. */
  isOwn?: boolean;
  /** By what the backend narrowed them; the empty text for nothing. */
  narrowedBy: string;
  loadedAt: number;
  /** For how many milliseconds they serve, unless something is changed on this phone. */
  lifetime: number;
  epoch: number;
  /** There while the customers lack their personal data: it gives that of one. */
  complete?: (customer: Customer) => Customer;
  /** The same for a search; see `CustomerOutlines`. */
  glance?: (customer: Customer, least?: number) => Customer;
}

/** How long a whole list of the backend serves. What is only on the phone changes through its stores alone. */
const WHOLE_LIST_MS = 30_000;

/** The last ones, for all instances of the screen. */
let customerListCache: ListedCustomers | null = null;
let narrowed: ListedCustomers | null = null;
/** Serves from the start until all customers are decrypted. */
let outlined: Outlined | null = null;

registerMemoryCache(() => {
  customerListCache = null;
  narrowed = null;
  outlined = null;
});

/** The newest list that has all customers that the filters could keep, however old it is. */
export function knownCustomers(filters: NetCustomerFilters | null): ListedCustomers | null {
  const fitting = narrowed?.narrowedBy === keyOf(filters) ? narrowed : null;
  return fitting && fitting.loadedAt >= (customerListCache?.loadedAt ?? 0) ? fitting : customerListCache;
}

/** Whether loading again would only bring the same. */
export const isPresent = (list: ListedCustomers, filters: NetCustomerFilters | null): boolean =>
  list.narrowedBy === keyOf(filters) &&
  list.epoch === netListCacheEpoch() &&
  Date.now() - list.loadedAt < list.lifetime;

const keyOf = (filters: NetCustomerFilters | null) => netCustomersCacheKey({ ...filters });

/** For a load that the user asked for: what the stores still remember is left aside. */
export function forgetCustomers(): void {
  clearCustomersCache();
  invalidateVisitsCache();
}

/** The visits may take longer than the customers: after this the list comes without them. */
const VISITS_PATIENCE_MS = 300;

/**
 * While the backend does not answer, its customers are those known before; when there are none, it fails. Who `waits`
 * gets those only when there is no answer. `onEarly` gets the customers as they tell of their visits themselves, while
 * the visits are still being read.
 */
export async function loadCustomers(
  isNetwork: boolean,
  filters: NetCustomerFilters | null,
  onEarly: (list: ListedCustomers) => void,
  options?: { waits: boolean },
): Promise<ListedCustomers> {
  const epoch = netListCacheEpoch();
  const loadedAt = Date.now();
  const reading = readVisitsInShort();
  const [{ customers: answered, isWhole, isOwn }, kept, creator] = await Promise.all([
    readCustomerList(filters ?? undefined, { ...options, unfinishedChanges: true }),
    getOfflineCustomers(),
    readDisplayName(),
  ]);
  const customers = joined(answered, kept, creator);

  const listed = ({ visits, isWhole: hasAllVisits, areKnownOf, rest }: AllVisits): ListedCustomers => ({
    customers: sortCustomersByActivity(customers),
    visits,
    areVisitsKnownOf: areKnownOf,
    rest,
    isWhole: isWhole && (hasAllVisits || rest !== undefined),
    isOwn,
    narrowedBy: keyOf(filters),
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
  const early = setTimeout(() => onEarly(listed(none)), VISITS_PATIENCE_MS);
  const found = await reading;
  clearTimeout(early);
  await addFiguresGently(customers, found.visits);
  const list = listed(found);
  found.rest?.catch(() => Object.assign(list, { rest: undefined, isWhole: false }));
  if (filters) narrowed = list;
  else customerListCache = list;
  outlined = null;
  return list;
}

interface Outlined {
  list: ListedCustomers;
  hasVisits: boolean;
  /** Ends when it has them. */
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
    narrowedBy: '',
    loadedAt: Date.now(),
    lifetime: 0,
    isWhole: true,
    epoch,
    complete: found.complete,
    glance: found.glance,
  });
  const outlines = { list: listed([]), hasVisits: false };
  const count = async () => {
    const visits = await getAllLocalVisitsCached();
    await addFiguresGently(customers, visits);
    Object.assign(outlines, { list: listed(visits), hasVisits: true });
  };
  return Object.assign(outlines, { counting: count() });
}

/**
 * The offline edition's customers before they are decrypted, where that takes long: at once, and again with their
 * visits. Whatever fails here is told by the load that follows.
 */
export async function showOutlines(show: (list: ListedCustomers, hasVisits: boolean) => void): Promise<void> {
  const epoch = netListCacheEpoch();
  if (outlined?.list.epoch !== epoch) outlined = await readOutlines(epoch);
  const present = outlined;
  if (!present) return;
  const isEarly = !present.hasVisits;
  show(present.list, !isEarly);
  if (!isEarly) return;
  await present.counting;
  show(present.list, true);
}

/** The clock is asked after so many. */
const CUSTOMERS_A_STEP = 10;

/**
 * Goes through customers that are not decrypted yet, in their order. One that fits by what is stored in the clear is not
 * decrypted for it. `onFound` gets all that fit so far, whenever the screen has its turn, and answers whether to go on;
 * null when it does not.
 */
export async function searchOutlines(
  { customers, glance = (customer) => customer }: ListedCustomers,
  { fits, shortest }: PersonalTest,
  onFound: (found: readonly Customer[]) => boolean,
): Promise<Customer[] | null> {
  const breathe = breather();
  const found: Customer[] = [];
  for (const [at, customer] of customers.entries()) {
    if (fits(customer, glance(customer, shortest))) found.push(customer);
    if (at % CUSTOMERS_A_STEP === 0 && (await breathe()) && !onFound(found)) return null;
  }
  return found;
}

/** Customers that don't name their creator were made by the phone's user. */
function joined(found: readonly Customer[], kept: readonly Customer[], creator: string): Customer[] {
  const ids = new Set(found.map(({ id }) => id));
  const customers = [...found, ...kept.filter(({ id }) => !ids.has(id)).map(fromKept)];
  for (const customer of customers) customer.created_by ||= creator;
  return customers;
}

/** A customer that an older version kept apart. */
const fromKept = (customer: Customer): Customer => ({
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
