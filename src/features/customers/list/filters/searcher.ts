import { sharedRun } from '@/core/lib/async';
import { getAppMode } from '@/core/session/connectionMode';
import { userPhone } from '@/core/session/signedIn';
import { textEntry } from '@/core/storage/textEntry';
import { dropSavedKeyword } from '@/records/customers';

import { storedHistory } from '../../duplicates/lookupHistory';
import { saveSearchHistory } from './searchHistory';

/** Who searched last, in which edition. */
const searcher = textEntry('customer_search_account');

/** Searches name customers and their numbers: another account or edition does not get to see them. */
export const dropSearchesOfOthers = sharedRun(async (): Promise<void> => {
  try {
    const present = `${await getAppMode()} ${await userPhone.readStrict()}`;
    const last = await searcher.readStrict();
    if (last === present) return;
    if (last) await Promise.all([dropSavedKeyword(), saveSearchHistory([]), storedHistory.remove()]);
    await searcher.write(present);
  } catch (error) {
    console.warn('清除搜索记录失败:', error);
  }
});
