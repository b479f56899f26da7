import { getAllLocalVisitsCached } from '@/records/customers';
import { getAllCachedFollowups, getAllLocalFollowupRecords } from '@/records/leads';

import { condenseFollowups, type LastFollowupSnapshot } from './followupSnapshot';

/**
 * Returns when each customer was last followed up, with the latest note and status. Stores that can't be read
 * count as empty.
 */
export async function buildLastFollowupSnapshot(): Promise<LastFollowupSnapshot> {
  const [cachedFollowups, followupRows, visits] = await Promise.all([
    getAllCachedFollowups(),
    getAllLocalFollowupRecords().catch(() => []),
    getAllLocalVisitsCached(),
  ]);
  return condenseFollowups({ cachedFollowups, followupRows, visits });
}
