import { sharedRun } from '@/core/lib/async';
import { currentAccount } from '@/core/session/account';
import { jsonList } from '@/core/storage/jsonEntry';
import { textEntry } from '@/core/storage/textEntry';
import { dropSavedKeyword } from '@/records/customers';

/** The searches that the phone remembers. They contain names and numbers of customers. */

/** Stores the latest searches, newest first and without duplicates. */
function searchHistory(key: string, most: number) {
  const stored = jsonList<unknown>(key, { unreadableIsEmpty: true });
  const isTerm = (entry: unknown): entry is string => typeof entry === 'string' && entry.trim() !== '';
  const latest = (entries: readonly string[]) => [...new Set(entries)].slice(0, most);
  return {
    read: async (): Promise<string[]> => latest((await stored.read()).filter(isTerm)),
    with: (entries: readonly string[], term: string): string[] => latest([term, ...entries]),
    /** Errors are ignored: the history then lasts as long as the screen. */
    save: (entries: string[]): Promise<void> =>
      (entries.length > 0 ? stored.write(entries) : stored.remove()).catch(() => undefined),
    drop: stored.remove,
  };
}

export const listSearches = searchHistory('customer_search_history', 8);
export const duplicateSearches = searchHistory('customer_duplicate_history', 12);

/** The account that searched last. */
const searcher = textEntry('customer_search_account');

/** Deletes the searches of another account. */
export const dropSearchesOfOthers = sharedRun(async (): Promise<void> => {
  try {
    const present = await currentAccount();
    const last = await searcher.readStrict();
    if (last === present) return;
    if (last) await Promise.all([dropSavedKeyword(), listSearches.drop(), duplicateSearches.drop()]);
    await searcher.write(present);
  } catch (error) {
    console.warn('清除搜索记录失败:', error);
  }
});
