import { currentUser, localUserName } from '@/core/session/signedIn';
import { firstTruthy } from '@/records/base/fields';
import { getLocalCustomers } from '@/records/customers';
import { getCachedCustomers, getLocalOutcallCustomers } from '@/records/leads';
import { getLocalReminders } from '@/records/reminders';

/** Where this phone has names of people who created records. */
const SOURCES: readonly { what: string; read: () => Promise<readonly unknown[]> }[] = [
  { what: '客户', read: async () => (await getLocalCustomers()).map(({ created_by }) => created_by) },
  { what: '线索', read: async () => (await getLocalOutcallCustomers()).map(({ created_by }) => created_by) },
  {
    what: '线索缓存',
    read: async () =>
      (await getCachedCustomers()).map((lead) =>
        firstTruthy(lead, 'created_by', 'created_by_name', 'owner_user_name', 'owner_name'),
      ),
  },
  { what: '预约提醒', read: async () => (await getLocalReminders()).map(({ created_by }) => created_by) },
  {
    what: '当前用户',
    read: async () => {
      const user = await currentUser.readStrict();
      return [user && firstTruthy(user, 'display_name', 'username')];
    },
  },
  { what: '本地用户名', read: async () => [await localUserName.readStrict()] },
];

/**
 * Returns the people to choose from in the offline edition, sorted by character code. Sources that can't be
 * read are skipped.
 */
export async function getAllCreators(): Promise<string[]> {
  const found = await Promise.all(
    SOURCES.map(({ what, read }) =>
      read().catch((error: unknown) => {
        console.warn(`[creators] ${what}读取失败:`, error);
        return [];
      }),
    ),
  );
  const names = new Set(found.flat().filter(Boolean).map(String));
  return names.size > 0 ? [...names].sort() : ['当前用户'];
}
