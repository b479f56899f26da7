import { sharedRun } from '@/core/lib/async';
import { currentAccount } from '@/core/session/account';
import { textEntry } from '@/core/storage/textEntry';
import { dropSavedKeyword } from '@/records/customers';

import { storedHistory } from '../../duplicates/lookupHistory';
import { saveSearchHistory } from './searchHistory';

/** The account that searched last. */
const searcher = textEntry('customer_search_account');

/** Deletes the searches of another account, since they contain names and numbers of customers. */
export const dropSearchesOfOthers = sharedRun(async (): Promise<void> => {
  try {
    const present = await currentAccount();
    const last = await searcher.readStrict();
    if (last === present) return;
    if (last) await Promise.all([dropSavedKeyword(), saveSearchHistory([]), storedHistory.remove()]);
    await searcher.write(present);
  } catch (error) {
    console.warn('清除搜索记录失败:', error);
  }
});
