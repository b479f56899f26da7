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

import { countWithCache } from '../counting/countWithCache';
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
import { RecordCache, Sources } from '../counting/sources';
import { NO_STATUS_STATS } from '../counting/statusStats';
import { visitList, type VisitTypeFilter } from '../counting/visitRows';
import { askExportSwitch } from '../export/guard';
import { DEFAULT_EXPORT_SETTINGS, readExportSettings } from '../settings/exportSettings';
import { loadShareSettings, TAB_SHARE_SETTINGS } from '../settings/shareSettings';

/** A faster reload shows no busy bar. */
const BUSY_BAR_DELAY_MS = 400;
/**
 * Age after which figures are reloaded to include colleagues' records. Not sooner, as each load reads all
 * customers and visits.
 */
const FIGURES_HOLD_MS = 5 * 60_000;

export const NOT_LOADED = '客户列表加载失败';

interface StatsState extends Omit<Figures, 'sources'> {
  statusPeriod: StatusPeriod;
  /** Dates of the visits shown, such as "12/14 ~ 12/17". */
  spanText: string;
  visitType: VisitTypeFilter;
  signedThisPeriod: number;
  regions: RegionDistribution;
  remindersToday: number;
  unreadCount: number;
  /** Signed in to the network edition. */
  isNetwork: boolean;
  isExportOff: boolean;
  /** False until these figures are counted, and when that failed: they are then unknown, not 0. */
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

/** The loads that shared texts, pictures and spreadsheets need. */
const SENT_LOADS: Load[] = ['stats', 'visits', 'span'];
const UNKNOWN: Partial<Record<Load, Partial<StatsState>>> = {
  stats: { hasStatuses: false },
  visits: { hasVisits: false },
};

/**
 * State of the statistics tab, and its loads. When two loads of one kind overlap, only the later one is shown.
 */
export class StatsTab extends Watched<StatsState> {
  private cache = new RecordCache();
  readonly people = new PagePeople('stats');
  /** Key of the people, records and day of the last full load; null before the first. */
  private loadedFor: string | null = null;
  private loadedAt = Infinity;
  private readonly loads = new Map(LOADS.map((kind) => [kind, newestLoad()]));
  private readonly follows = newestLoad();
  /** How the latest load of each kind ended. */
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

  /** Called when the tab gains focus. Shows people, settings and records that were changed meanwhile. */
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
    // A new reminder doesn't invalidate the other figures, so reminders are loaded every time.
    const loading = this.isUpToDate()
      ? Promise.all([this.loadReminders(), this.pickUpColleaguesChanges()])
      : this.reloadIfOutdated();
    if (isNetwork) {
      const [isOn] = await Promise.all([askExportSwitch(), this.followPeople()]);
      if (isOn !== null) show({ isExportOff: !isOn });
    }
    await loading;
  };

  readonly handleBlur = (): void => this.focuses.stop();

  private async followPeople(): Promise<void> {
    if (await this.people.refresh()) await this.reloadIfOutdated();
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

  /** Toggles a share setting until the tab is closed, without storing it. */
  readonly toggleShareContent = (key: string): void => {
    const { shareSettings } = this.current();
    this.change({ shareSettings: { ...shareSettings, [key]: !Reflect.get(shareSettings, key) } });
  };

  readonly choosePeople = async (people: CreatorFilter): Promise<void> => {
    this.people.updateFilter(people);
    // If the first load is still to come, it will count these people.
    if (this.loadedFor !== null) await this.reloadIfOutdated();
  };

  readonly chooseStatusPeriod = async (statusPeriod: StatusPeriod): Promise<void> => {
    if (statusPeriod === this.current().statusPeriod) return;
    this.change({ statusPeriod });
    await this.underBusyBar(this.loadStatuses);
  };

  /** Changes the days of the visits. An end before the start is moved to the start. */
  readonly chooseSpan = async (changes: Partial<VisitSpan>): Promise<void> => {
    const before = this.current().span;
    const span = { ...before, ...changes };
    if (span.customEnd < span.customStart) span.customEnd = span.customStart;
    if (JSON.stringify(span) === JSON.stringify(before)) return;
    this.change({ span });
    await this.underBusyBar(this.loadVisits);
  };

  /** Filters the visits by type. Pressing the active type again shows all. */
  readonly toggleVisitType = async (pressed: VisitTypeFilter): Promise<void> => {
    const before = this.current().visitType;
    if (pressed === 'all' && before === 'all') return;
    this.change({ visitType: pressed === before ? 'all' : pressed });
    await this.underBusyBar(this.loadVisitList);
  };

  /** Reloads everything at the user's request, without using the caches. */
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

  /** Reloads everything unless the figures are still valid. */
  readonly reloadIfOutdated = async (): Promise<void> => {
    if (this.loadedFor === null) return this.loadAll();
    if (!this.isUpToDate()) await this.underBusyBar(this.loadAll);
  };

  /** Reloads when the day has changed while the tab was open. */
  readonly reloadOnNewDay = async (): Promise<void> => {
    if (this.loadedFor !== null && !this.loadedFor.endsWith(todayKey())) await this.reloadIfOutdated();
  };

  /**
   * Reloads old figures in the network edition, as colleagues may have added records. Until the backend has
   * answered completely the current figures stay: with a bad connection they can still be read and shared.
   */
  readonly pickUpColleaguesChanges = async (): Promise<void> => {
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

  private readonly isUpToDate = () => this.loadedFor === this.currentKey() && this.current().isWhole;

  /**
   * Returns the figures for texts, pictures and spreadsheets once all loads have ended. Throws when one that
   * they need has failed.
   */
  readonly figures = async (): Promise<Figures> => {
    await this.settled();
    await this.reloadIfOutdated();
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

  private readonly currentKey = () =>
    `${this.people.current().shown!.key} ${netListCacheEpoch()} ${todayKey()}`;
  private readonly sources = () => new Sources(this.cache, this.people.current().shown!);

  private readonly loadAll = async (): Promise<void> => {
    const asked = (this.loadedFor = this.currentKey());
    this.loadedAt = Date.now();
    await this.track(
      inTurn('statistics tab', async () => {
        // Other people were chosen while this load was waiting: they get a load of their own.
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

  /**
   * Loads the visits, and the counts for shared texts: the connection may be gone by the time the user
   * shares.
   */
  readonly loadVisits = async (): Promise<void> => {
    await Promise.all([this.loadVisitList(), this.load('span')]);
  };

  /**
   * Loads one kind of figure. Resolves as soon as something is shown, counted from cached records while the
   * backend doesn't answer. Never rejects. On failure regions and reminders stay; statuses and visits become
   * unknown, as the old ones would seem to belong to the new period.
   */
  private load(kind: Load): Promise<void> {
    const isNewest = this.loads.get(kind)!.start();
    // Stops a reload for the previous choice, which would overwrite this one.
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
        countWithCache(this.cache, this.people.current().shown!, this.counts[kind], showEarly).then(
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

  /** Shows the busy bar during a reload. Overlapping reloads share one bar until the last has ended. */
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
