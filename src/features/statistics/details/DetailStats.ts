import { getAllNoteTemplates } from '@/core/fields/quickNotes';
import { newestLoad } from '@/core/lib/async';
import { Watched } from '@/core/lib/Watched';
import type { Fields } from '@/records/base/fields';
import { getAllLocalVisitsCached } from '@/records/customers';
import { readLeadList } from '@/records/leads';
import { getOfflineCustomers } from '@/records/older/offlineCache';

import { eachOnce, readCountedCustomers, readCountedOutlines } from '../counting/customers';
import { type DetailRange, filterByRange } from './detailRanges';
import { type StatCardData, statCards, type StatsMode } from './statCards';
import { filterByScope, resolveScopeInfo, type StatsScopeInfo, UNKNOWN_SCOPE } from './statsScope';
import { within } from './within';

const FRESH_MS = 30_000;
/** What is not there after so long counts as empty. */
const WAIT_MS = { scope: 6000, records: 8000, keptApart: 4000, visits: 6000, templates: 3000 };

interface Counted {
  cards: StatCardData[];
  total: number;
}

async function readRecords(mode: StatsMode): Promise<readonly Fields[]> {
  if (mode === 'outcall')
    return eachOnce((await within(WAIT_MS.records, readLeadList({}, { waits: true }), null))?.leads ?? []);
  const [keptApart, customers] = await Promise.all([
    within(WAIT_MS.keptApart, getOfflineCustomers(), []),
    within(
      WAIT_MS.records,
      readCountedOutlines({ withPlaces: true }).then(
        async (outlined) => (outlined ?? (await readCountedCustomers())).customers,
      ),
      [],
    ),
  ]);
  return eachOnce([...new Map(keptApart.map((customer) => [customer.id, customer])).values(), ...customers]);
}

async function count(mode: StatsMode, range: DetailRange, scope: StatsScopeInfo): Promise<Counted> {
  // Both are read side by side. The visits' time runs from the customers' end: the backend is asked for them by id.
  const reading = getAllLocalVisitsCached({ waits: true });
  const all = await readRecords(mode);
  const [visits, templates] = await Promise.all([
    within(WAIT_MS.visits, reading, []),
    within(WAIT_MS.templates, getAllNoteTemplates(), []),
  ]);
  const records = filterByRange(filterByScope(all, scope), range);
  return { cards: statCards(mode, records, visits, templates), total: records.length };
}

/** What the screen of the detailed statistics shows; what was counted is kept for half a minute. */
export class DetailStats extends Watched<{
  counted: Counted | null;
  isDegraded: boolean;
  isCounting: boolean;
}> {
  private readonly loads = newestLoad();
  private readonly results = new Map<string, { counted: Counted; at: number }>();

  constructor() {
    super({ counted: null, isDegraded: false, isCounting: true });
  }

  async load(mode: StatsMode, range: DetailRange): Promise<void> {
    const isNewest = this.loads.start();
    const scope = await within(WAIT_MS.scope, resolveScopeInfo(), UNKNOWN_SCOPE);
    if (!isNewest()) return;
    const show = (counted: Counted) =>
      this.change({ counted, isDegraded: scope.degraded, isCounting: false });

    const key = [mode, range, scope.scope, scope.groupId, scope.userId].join('|');
    const kept = this.results.get(key);
    if (kept && Date.now() - kept.at < FRESH_MS) return show(kept.counted);

    this.change({ isCounting: true });
    try {
      const counted = await count(mode, range, scope);
      if (!isNewest()) return;
      this.results.set(key, { counted, at: Date.now() });
      show(counted);
    } catch (error) {
      console.error('Failed to load stats:', error);
      if (isNewest()) this.change({ isCounting: false });
    }
  }
}
