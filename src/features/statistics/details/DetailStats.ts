import { getAllNoteTemplates } from '@/core/fields/quickNotes';
import { newestLoad } from '@/core/lib/async';
import { memoizeLast } from '@/core/lib/memoizeLast';
import { Watched } from '@/core/lib/Watched';
import type { Fields } from '@/records/base/fields';
import { netListCacheEpoch } from '@/records/base/answers/networkListCache';
import type { Visit } from '@/records/base/types';
import { readLeadList } from '@/records/leads';
import { getOfflineCustomers } from '@/records/older/offlineCache';

import { readCountedCustomers, readCountedOutlines, uniqueById } from '../counting/customers';
import { readCountedVisits } from '../counting/sources';
import { type DetailRange, filterByRange } from './detailRanges';
import { type StatCardData, statCards, type StatsMode } from './statCards';
import {
  filterByScope,
  forgetDerivedScope,
  resolveScopeInfo,
  type StatsScopeInfo,
  UNKNOWN_SCOPE,
} from './statsScope';
import { within } from './within';

/** How long loaded records are reused, so that choosing another period doesn't load them again. */
const FRESH_MS = 30_000;
const SCOPE_MS = 6000;

interface Counted {
  cards: StatCardData[];
  total: number;
  /** False when the backend didn't answer and cached records were counted. */
  isWhole: boolean;
}

interface Read {
  records: readonly Fields[];
  visits: readonly Visit[];
  templates: readonly string[];
  isWhole: boolean;
}

async function readRecords(mode: StatsMode): Promise<Pick<Read, 'records' | 'isWhole'>> {
  if (mode === 'outcall') {
    const { leads, isWhole } = await readLeadList({}, { counts: true });
    return { records: uniqueById(leads), isWhole };
  }
  const [legacy, { customers, isWhole }] = await Promise.all([
    getOfflineCustomers(),
    readCountedOutlines({ withPlaces: true }).then((outlined) => outlined ?? readCountedCustomers()),
  ]);
  const legacyById = new Map(legacy.map((customer) => [customer.id, customer]));
  return { records: uniqueById([...legacyById.values(), ...customers]), isWhole };
}

async function readAll(mode: StatsMode): Promise<Read> {
  const [{ records, isWhole }, { visits, isWhole: hasAllVisits }, templates] = await Promise.all([
    readRecords(mode),
    readCountedVisits(),
    getAllNoteTemplates(),
  ]);
  return { records, visits, templates, isWhole: isWhole && hasAllVisits };
}

function count(mode: StatsMode, range: DetailRange, scope: StatsScopeInfo, read: Read): Counted {
  const records = filterByRange(filterByScope(read.records, scope), range);
  const cards = statCards(mode, records, read.visits, read.templates);
  return { cards, total: records.length, isWhole: read.isWhole };
}

/** State of the detailed statistics screen. */
export class DetailStats extends Watched<{
  /** Null until something is counted, and when nothing could be read: then the figures are not 0, but unknown. */
  counted: Counted | null;
  isDegraded: boolean;
  isCounting: boolean;
}> {
  private readonly loads = newestLoad();
  private readonly reads = new Map<StatsMode, { read: Read; at: number; epoch: number }>();
  private readonly count = memoizeLast(count);

  constructor() {
    super({ counted: null, isDegraded: false, isCounting: true });
  }

  /**
   * Reloads once the backend can be reached again. A scope that was derived on the phone is asked for again,
   * too.
   */
  renew(mode: StatsMode, range: DetailRange): Promise<void> {
    forgetDerivedScope();
    return this.load(mode, range);
  }

  async load(mode: StatsMode, range: DetailRange): Promise<void> {
    const isNewest = this.loads.start();
    const fresh = this.freshRead(mode);
    if (!fresh) this.change({ isCounting: true });
    try {
      const [read, scope] = await Promise.all([
        fresh ?? this.readNow(mode),
        within(SCOPE_MS, resolveScopeInfo(), UNKNOWN_SCOPE),
      ]);
      if (!isNewest()) return;
      const counted = this.count(mode, range, scope, read);
      this.change({ counted, isDegraded: scope.degraded, isCounting: false });
    } catch (error) {
      console.error('Failed to load stats:', error);
      if (isNewest()) this.change({ counted: null, isCounting: false });
    }
  }

  private freshRead(mode: StatsMode): Read | null {
    const last = this.reads.get(mode);
    return last && last.epoch === netListCacheEpoch() && Date.now() - last.at < FRESH_MS ? last.read : null;
  }

  private async readNow(mode: StatsMode): Promise<Read> {
    const epoch = netListCacheEpoch();
    const read = await readAll(mode);
    if (read.isWhole) this.reads.set(mode, { read, at: Date.now(), epoch });
    return read;
  }
}
