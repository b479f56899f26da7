import { inTurn, newestLoad } from '@/core/lib/async';
import { todayKey } from '@/core/lib/dateKeys';
import { Watched } from '@/core/lib/Watched';
import { getLocalUnreadCount } from '@/features/reminders';
import {
  clearNetCustomersCache,
  clearNetLeadsCache,
  netListCacheEpoch,
} from '@/records/base/answers/networkListCache';
import { invalidateVisitsCache } from '@/records/customers';
import type { CreatorFilter } from '@/records/people/filter';
import { PagePeople } from '@/records/people/PagePeople';

import { countSoon } from '../counting/countSoon';
import type { Figures } from '../counting/figures';
import {
  loadRegions,
  loadRemindersOfToday,
  loadSpanStats,
  loadStatusStats,
  loadVisitList,
} from '../counting/loads';
import { describeVisitPeriod, statusDays, type StatusPeriod, type VisitSpan } from '../counting/periods';
import { countRegions, type RegionDistribution } from '../counting/regions';
import { RunCache, Sources } from '../counting/sources';
import { NO_STATUS_STATS } from '../counting/statusStats';
import { visitList, type VisitTypeFilter } from '../counting/visitRows';
import { askExportSwitch } from '../export/guard';
import { DEFAULT_EXPORT_SETTINGS, readExportSettings } from '../settings/exportSettings';
import { loadShareSettings, TAB_SHARE_SETTINGS } from '../settings/shareSettings';

/** A reload that ends sooner shows nothing. */
const BUSY_BAR_DELAY_MS = 400;
/** A team owner reports what colleagues have recorded, too; but each load reads all customers and visits. */
const FIGURES_HOLD_MS = 5 * 60_000;

export const NOT_LOADED = '客户列表加载失败';

interface StatsState extends Omit<Figures, 'sources'> {
  statusPeriod: StatusPeriod;
  /** The days whose visits are shown. */
  spanText: string;
  visitType: VisitTypeFilter;
  signedThisPeriod: number;
  regions: RegionDistribution;
  remindersToday: number;
  unreadCount: number;
  /** Signed in to the network edition. */
  isNetwork: boolean;
  isExportOff: boolean;
  /** False before these figures are counted, and once they could not be: then they are not 0, but unknown. */
  hasStatuses: boolean;
  hasVisits: boolean;
  isFirstLoad: boolean;
  isRefreshing: boolean;
  hasBusyBar: boolean;
}

const LOADS = ['stats', 'visits', 'span', 'region data', 'reminders'] as const;
type Load = (typeof LOADS)[number];
const COUNTED = LOADS.filter((kind) => kind !== 'reminders');
type Outcome = 'whole' | 'partial' | 'failed';

/** What is sent to others is made of these. */
const SENT_LOADS: Load[] = ['stats', 'visits', 'span'];
const UNKNOWN: Partial<Record<Load, Partial<StatsState>>> = {
  stats: { hasStatuses: false },
  visits: { hasVisits: false },
};

/** What the statistics tab shows, and when it is loaded. Of two loads of one kind only the later one shows. */
export class StatsTab extends Watched<StatsState> {
  private cache = new RunCache();
  readonly people = new PagePeople('stats');
  /** For which people, records and day the last full load was asked. */
  private loadedFor: string | null = null;
  private loadedAt = Infinity;
  private readonly loads = new Map(LOADS.map((kind) => [kind, newestLoad()]));
  private readonly follows = newestLoad();
  /** How the newest load of each kind has ended. */
  private readonly outcomes = new Map<Load, Outcome>();
  private readonly running = new Set<Promise<unknown>>();
  private readonly focuses = newestLoad();
  private busyReloads = 0;
  private busyTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(isNetwork = false) {
    const span: VisitSpan = { period: 'today', customStart: todayKey(), customEnd: todayKey() };
    super({
      statusPeriod: 'month',
      span,
      spanText: describeVisitPeriod(span),
      visitType: 'all',
      statusStats: NO_STATUS_STATS,
      spanStats: NO_STATUS_STATS,
      added: 0,
      signedThisPeriod: 0,
      ...visitList([]),
      regions: countRegions([]),
      remindersToday: 0,
      unreadCount: 0,
      isNetwork,
      isExportOff: false,
      shareSettings: TAB_SHARE_SETTINGS,
      exportSettings: DEFAULT_EXPORT_SETTINGS,
      isWhole: true,
      hasStatuses: false,
      hasVisits: false,
      isFirstLoad: true,
      isRefreshing: false,
      hasBusyBar: false,
    });
  }

  /** The tab is seen, for the first time or again: what was chosen, set and written meanwhile shows. */
  readonly handleFocus = async (): Promise<void> => {
    const isFocused = this.focuses.start();
    const show = (changes: Partial<StatsState>) => isFocused() && this.change(changes);
    getLocalUnreadCount().then(
      (unreadCount) => show({ unreadCount }),
      () => undefined,
    );
    await this.track(Promise.all([this.people.load(), this.readSettings()]));
    const { isNetwork } = this.people.current().shown!.people.me;
    show(isNetwork ? { isNetwork } : { isNetwork, isExportOff: false });
    // A reminder that was added meanwhile outdates none of the other figures: it is looked for each time.
    const loading = this.holds()
      ? Promise.all([this.loadReminders(), this.followColleagues()])
      : this.catchUp();
    if (isNetwork) {
      const [isOn] = await Promise.all([askExportSwitch(), this.followPeople()]);
      if (isOn !== null) show({ isExportOff: !isOn });
    }
    await loading;
  };

  readonly handleBlur = (): void => this.focuses.stop();

  private async followPeople(): Promise<void> {
    if (await this.people.follow()) await this.catchUp();
  }

  private async readSettings(): Promise<void> {
    await Promise.all([
      loadShareSettings().then(
        (stored) => this.change({ shareSettings: { ...this.current().shareSettings, ...stored } }),
        (error: unknown) => console.error('Failed to load share settings:', error),
      ),
      readExportSettings().then(
        (exportSettings) => this.change({ exportSettings }),
        (error: unknown) => console.error('Failed to load export template:', error),
      ),
    ]);
  }

  /** For as long as the tab lives; nothing is stored. */
  readonly toggleShareContent = (key: string): void => {
    const { shareSettings } = this.current();
    this.change({ shareSettings: { ...shareSettings, [key]: !Reflect.get(shareSettings, key) } });
  };

  readonly choosePeople = async (people: CreatorFilter): Promise<void> => {
    this.people.updateFilter(people);
    // Else the first load is still to come, and counts theirs.
    if (this.loadedFor !== null) await this.catchUp();
  };

  readonly chooseStatusPeriod = async (statusPeriod: StatusPeriod): Promise<void> => {
    if (statusPeriod === this.current().statusPeriod) return;
    this.change({ statusPeriod });
    await this.underBusyBar(this.loadStatuses);
  };

  /** A start after the end takes the end along. */
  readonly chooseSpan = async (changes: Partial<VisitSpan>): Promise<void> => {
    const before = this.current().span;
    const span = { ...before, ...changes };
    if (span.customEnd < span.customStart) span.customEnd = span.customStart;
    if (JSON.stringify(span) === JSON.stringify(before)) return;
    this.change({ span });
    await this.underBusyBar(this.loadVisits);
  };

  /** The chosen type a second time shows all again. */
  readonly toggleVisitType = async (pressed: VisitTypeFilter): Promise<void> => {
    const before = this.current().visitType;
    if (pressed === 'all' && before === 'all') return;
    this.change({ visitType: pressed === before ? 'all' : pressed });
    await this.underBusyBar(this.loadVisitList);
  };

  /** The user asks for it: what the stores remember of the backend is left aside. */
  readonly refresh = async (): Promise<void> => {
    this.change({ isRefreshing: true });
    if (this.current().isNetwork) {
      clearNetCustomersCache();
      clearNetLeadsCache();
      invalidateVisitsCache();
    }
    await this.loadAll();
    this.change({ isRefreshing: false });
  };

  /** Loads everything unless the figures still hold. */
  readonly catchUp = async (): Promise<void> => {
    if (this.loadedFor === null) return this.loadAll();
    if (!this.holds()) await this.underBusyBar(this.loadAll);
  };

  /** For a tab that stays open over midnight. */
  readonly followDay = async (): Promise<void> => {
    if (this.loadedFor !== null && !this.loadedFor.endsWith(todayKey())) await this.catchUp();
  };

  /**
   * What colleagues have recorded since, only the backend knows. Until it has answered all of it the figures stay: where the
   * line is bad they can still be read and sent.
   */
  readonly followColleagues = async (): Promise<void> => {
    const isOld = Date.now() - this.loadedAt > FIGURES_HOLD_MS;
    if (!isOld || !this.current().isNetwork) return;
    const isNewest = this.follows.start();
    const asked = Date.now();
    const cache = this.cache.renewed();
    const sources = new Sources(cache, this.people.current().shown!);
    const counting = COUNTED.map((kind) => this.counts[kind](sources));
    const counted = await Promise.all(counting).catch(() => [{ isWhole: false }]);
    if (!isNewest() || counted.some(({ isWhole }) => isWhole === false)) return;
    this.cache = cache;
    this.loadedAt = asked;
    this.outcomes.clear();
    this.change(Object.assign({}, ...counted));
  };

  private readonly holds = () => this.loadedFor === this.present() && this.current().isWhole;

  /** For texts, pictures and spreadsheets: once all loads have ended. Fails when one that they need has failed. */
  readonly figures = async (): Promise<Figures> => {
    await this.settled();
    await this.catchUp();
    await this.settled();
    if (this.hasEnded('failed')) throw new Error(NOT_LOADED);
    return { ...this.current(), sources: this.sources() };
  };

  private async settled(): Promise<void> {
    while (this.running.size > 0) await Promise.allSettled(this.running);
  }

  private track<Result>(work: Promise<Result>): Promise<Result> {
    const tracked = work.finally(() => this.running.delete(tracked));
    this.running.add(tracked);
    return tracked;
  }

  private readonly present = () => `${this.people.current().shown!.key} ${netListCacheEpoch()} ${todayKey()}`;
  private readonly sources = () => new Sources(this.cache, this.people.current().shown!);

  private readonly loadAll = async (): Promise<void> => {
    const asked = (this.loadedFor = this.present());
    this.loadedAt = Date.now();
    await this.track(
      inTurn('statistics tab', async () => {
        // Other people were chosen while this waited for its turn: their own load follows.
        if (asked !== this.loadedFor) return;
        this.cache = this.cache.renewed();
        const statuses = this.loadStatuses();
        const others = [this.loadVisits(), this.load('region data')];
        await statuses;
        this.change({ isFirstLoad: false });
        void this.loadReminders();
        await Promise.all(others);
      }),
    );
    await this.settled();
  };

  private readonly counts: Record<Load, (sources: Sources) => Promise<Partial<StatsState>>> = {
    stats: (sources) => loadStatusStats(sources, statusDays(this.current().statusPeriod)),
    visits: (sources) => loadVisitList(sources, this.current().span, this.current().visitType),
    span: (sources) => loadSpanStats(sources, this.current().span),
    'region data': loadRegions,
    reminders: loadRemindersOfToday,
  };

  private readonly loadStatuses = () => this.load('stats');
  private readonly loadReminders = () => this.load('reminders');
  private readonly loadVisitList = () => this.load('visits');

  /** With what shared texts count of the same days: when they are copied, the line may be gone. */
  readonly loadVisits = async (): Promise<void> => {
    await Promise.all([this.loadVisitList(), this.load('span')]);
  };

  /**
   * Ends when something is shown: while the backend does not answer, what the phone's records give. Never fails:
   * regions and reminders stay as they were. Statuses and visits become unknown: those of the former period would pass
   * for those of the chosen one.
   */
  private load(kind: Load): Promise<void> {
    const isNewest = this.loads.get(kind)!.start();
    // What is still counted of the former choice would take its place.
    if (kind !== 'reminders') this.follows.stop();
    return new Promise((onShown) => {
      const showEarly = (counted: Partial<StatsState>) => {
        if (isNewest()) this.change({ ...counted, isWhole: this.current().isWhole });
        onShown();
      };
      const end = (outcome: Outcome, counted?: Partial<StatsState>) => {
        if (isNewest()) {
          this.outcomes.set(kind, outcome);
          this.change({ ...counted, isWhole: !this.hasEnded('failed') && !this.hasEnded('partial') });
        }
        onShown();
      };
      void this.track(
        countSoon(this.cache, this.people.current().shown!, this.counts[kind], showEarly).then(
          (counted) => end(counted.isWhole === false ? 'partial' : 'whole', counted),
          (error: unknown) => {
            console.error(`Failed to fetch ${kind}:`, error);
            end('failed', UNKNOWN[kind]);
          },
        ),
      );
    });
  }

  private hasEnded(outcome: Outcome): boolean {
    return SENT_LOADS.some((kind) => this.outcomes.get(kind) === outcome);
  }

  /** Reloads that overlap show one bar, until the last has ended. */
  private async underBusyBar(reload: () => Promise<void>): Promise<void> {
    if (++this.busyReloads === 1) {
      this.busyTimer = setTimeout(() => this.change({ hasBusyBar: true }), BUSY_BAR_DELAY_MS);
    }
    await reload();
    await this.settled();
    if (--this.busyReloads > 0) return;
    clearTimeout(this.busyTimer);
    if (this.current().hasBusyBar) this.change({ hasBusyBar: false });
  }
}
