import { jsonEntry, jsonList } from '@/core/storage/jsonEntry';
import { keyValue } from '@/platform/keyValue';

import * as older from './offlineCache/stores';

/**
 * The people known on this phone, who of them is signed in, and plain lists of customers and visits from the
 * first versions of the offline edition. `offlineCache` reads these lists, too. Features only ask who is
 * known. The rest is offered to them; none calls it.
 */

export interface OfflineUser {
  id: string;
  /** The phone number, which is the sign-in name. */
  username: string;
  /** May be empty: then `username` is shown. */
  display_name: string;
}

type OfflineRecord = Record<string, unknown>;

const USERS_KEY = 'offline_users';
const CURRENT_KEY = 'offline_current_user';

const logAnd =
  <Answer>(text: string, answer: (error: unknown) => Answer) =>
  (error: unknown): Answer => {
    console.error(text, error);
    return answer(error);
  };

const rethrow = (error: unknown): never => {
  throw error;
};

/**
 * Unreadable text counts as an empty list, and is replaced by the next change. If reading fails, nothing is
 * changed.
 */
function plainList<Item>(key: string, subject: string) {
  const list = jsonList<Item>(key, { unreadableIsEmpty: true });
  return {
    read: (): Promise<Item[]> =>
      jsonList<Item>(key)
        .readStrict()
        .catch(logAnd(`获取${subject}失败:`, () => [])),
    replace: (items: readonly Item[]): Promise<void> =>
      list.write([...items]).catch(logAnd(`保存${subject}失败:`, rethrow)),
    change: async (work: (items: Item[]) => Item[]): Promise<void> => void (await list.change(work)),
  };
}

const users = plainList<OfflineUser>(USERS_KEY, '离线用户');
const customers = plainList<OfflineRecord>(older.customers.key, '离线客户');
const visits = plainList<OfflineRecord>(older.visits.key, '离线拜访记录');
const current = jsonEntry<OfflineUser | null>(CURRENT_KEY, {
  empty: () => null,
  accepts: (value) => value === null || typeof value === 'object',
});

/**
 * Changes the first item that passes the test. If there is none, returns the same list, so that nothing is
 * written.
 */
function changeFirst<Item>(
  items: Item[],
  passes: (item: Item) => boolean,
  change: (item: Item) => Item,
): Item[] {
  const first = items.find(passes);
  return first === undefined ? items : items.map((item) => (item === first ? change(item) : item));
}

export const getOfflineUsers = users.read;
export const saveOfflineUsers = users.replace;
export const createOfflineUser = (user: OfflineUser): Promise<void> =>
  users.change((list) => [...list, user]);

export const getOfflineUserByUsername = async (username: string): Promise<OfflineUser | null> =>
  (await users.read()).find((user) => user.username === username) ?? null;

export const updateOfflineUserDisplayName = (username: string, displayName: string): Promise<void> =>
  users.change((list) =>
    changeFirst(
      list,
      (user) => user.username === username,
      (user) => ({ ...user, display_name: displayName }),
    ),
  );

export const getCurrentOfflineUser = (): Promise<OfflineUser | null> =>
  current.readStrict().catch(logAnd('获取当前用户失败:', () => null));

export const setCurrentOfflineUser = (user?: OfflineUser | null): Promise<void> =>
  (user ? current.write(user) : current.remove()).catch(logAnd('设置当前用户失败:', rethrow));

export const getOfflineCustomers = customers.read;
export const saveOfflineCustomers = customers.replace;
export const addOfflineCustomer = (customer: OfflineRecord): Promise<void> =>
  customers.change((list) => [...list, customer]);

export const updateOfflineCustomer = (customer: OfflineRecord): Promise<void> =>
  customers.change((list) =>
    changeFirst(
      list,
      ({ id }) => id === customer.id,
      () => customer,
    ),
  );

export const deleteOfflineCustomer = (id: string): Promise<void> =>
  customers.change((list) => list.filter((customer) => customer.id !== id));

export const getOfflineVisits = visits.read;
export const saveOfflineVisits = visits.replace;
export const addOfflineVisit = (visit: OfflineRecord): Promise<void> =>
  visits.change((list) => [...list, visit]);

export const getOfflineVisitsByCustomerId = async (id: string): Promise<OfflineRecord[]> =>
  (await visits.read()).filter((visit) => visit.customer_id === id);

/** Reads every list once, so that problems are logged at the start. */
export async function initOfflineStorage(): Promise<void> {
  await Promise.all([users.read(), customers.read(), visits.read()]);
}

export const clearAllOfflineData = (): Promise<void> =>
  keyValue
    .removeMany([USERS_KEY, CURRENT_KEY, older.customers.key, older.visits.key])
    .catch(logAnd('清除离线数据失败:', rethrow));
