import { getAllLocalVisitsCached } from '@/records/customers';
import { getAllCachedFollowups, getAllLocalFollowupRecords } from '@/records/leads';

import { condenseFollowups, type LastFollowupSnapshot } from './followupSnapshot';

/** When each customer was last followed up, and how it stood then. What cannot be read counts as empty. */
export async function buildLastFollowupSnapshot(): Promise<LastFollowupSnapshot> {
  const [cachedFollowups, followupRows, visits] = await Promise.all([
    getAllCachedFollowups(),
    getAllLocalFollowupRecords().catch(() => []),
    getAllLocalVisitsCached(),
  ]);
  return condenseFollowups({ cachedFollowups, followupRows, visits });
}
