import { inTurn, newestLoad } from '@/core/lib/async';
import { todayKey, toLocalDateKey } from '@/core/lib/dateKeys';
import { Watched } from '@/core/lib/Watched';
import { getAppMode, getAppModeOr } from '@/core/session/connectionMode';
import { sortOutcallCustomersByActivity } from '@/records/activity/activityOrder';
import { SteadyOrder } from '@/records/activity/steadyOrder';
import type { Lead, LeadFollowup } from '@/records/base/leadTypes';
import { clearNetLeadsCache, NET_LIST_CACHE_TTL_MS } from '@/records/base/answers/networkListCache';
import { dayOf } from '@/records/base/times';
import { consumeOutcallDirty, readLeadList, updateLocalOutcallCustomer } from '@/records/leads';
import type { CreatorFilter } from '@/records/people/filter';
import { PagePeople } from '@/records/people/PagePeople';
import type { PeopleShown } from '@/records/people/peopleShown';
import { presentId } from '@/records/queue';
import { showAlert } from '@/ui/dialogs';

import { type ChangeNote, recordChange } from '../history/autoFollowup';
import { readVisibleFollowups } from '../history/visibleFollowups';
import { takeInitialFilter } from '../rules/handOff';
import { withPresentTags } from '../tags/presentTags';
import { filterLeads, type LeadFilter, NO_FILTER, withoutStaleOptions } from './filters/leadFilter';
import {
  type FollowupSummary,
  type LastFollowup,
  NO_SUMMARY,
  summarise,
  withFollowup,
} from './lastFollowups';
import { migrateLegacyTags } from './legacyTags';
import { isSameLead, RunningChanges } from './RunningChanges';

export const PAGE_SIZE = 20;

export interface LeadListState {
  /** All loaded leads, in the store's order. */
  leads: readonly Lead[];
  /** The leads that match search and filters, most recent activity first. `rows` is the current page. */
  matches: readonly Lead[];
  rows: readonly Lead[];
  page: number;
  pages: number;
  /** Number of times that the user has changed the filter or the page. */
  rowsVersion: number;
  filter: LeadFilter;
  /** The people whose leads are shown; null until loaded. */
  people: PeopleShown | null;
  /** Opened from a figure in the statistics: shows all leads counted there, whoever owns them. */
  isFromStatistics: boolean;
  summary: FollowupSummary;
  isSummaryReady: boolean;
  savingLeadIds: ReadonlySet<string>;
  isLoading: boolean;
  isRefreshing: boolean;
  /** False when the backend hasn't answered the last load: the leads are then cached ones. */
  isWhole: boolean;
  /** True if nothing was cached either: these are then only new leads that wait for upload. */
  isOnlyUnsent: boolean;
}

const backendFilterOf = ({ status, entry }: LeadFilter) => ({ status, entryStatus: entry });

/** State of the lead list screen. All leads are in memory, where they are filtered and paged. */
export class LeadList extends Watched<LeadListState> {
  private readonly loads = newestLoad();
  private readonly rebuilds = newestLoad();
  private readonly running = new RunningChanges();
  private readonly steady = new SteadyOrder<Lead>();
  readonly noteTouch = this.steady.noteTouch;
  /** Indexes into `leads`, in display order. */
  private order: number[] = [];
  /** Follow-ups that were saved while the summary was being read, which may lack them. */
  private recorded: [string, LastFollowup][] = [];
  private loadedFor: string | null = null;
  /** The load that was started last. */
  private loading = Promise.resolve();
  private loadedAt = 0;
  readonly people = new PagePeople('outcall', () => this.hasPeopleButton());
  private opening: Promise<void> | null = null;
  /** The tag migrations that the loads have started, one after the other. */
  migrating = Promise.resolve();

  /** Reads the follow-ups only after `drawn`, when the first page is on the screen: there are many of them. */
  constructor(private readonly drawn: Promise<void> = Promise.resolve()) {
    super({
      leads: [],
      matches: [],
      rows: [],
      page: 1,
      pages: 1,
      rowsVersion: 0,
      filter: NO_FILTER,
      people: null,
      isFromStatistics: false,
      summary: NO_SUMMARY,
      isSummaryReady: false,
      savingLeadIds: new Set(),
      isLoading: true,
      isRefreshing: false,
      isWhole: true,
      isOnlyUnsent: false,
    });
  }

  readonly handleFocus = (): Promise<void> => {
    this.restoreSortOrder();
    return this.loadChanges();
  };

  /** Loads the leads the first time, and later if they have changed or may have. */
  readonly loadChanges = async (): Promise<void> => {
    await (this.opening ??= this.open());
    await Promise.all([this.loadPeople(), this.renew()]);
  };

  private async renew(): Promise<void> {
    const isChanged = consumeOutcallDirty(this) || this.isOtherFilter();
    // A load in flight may have read the leads before the change, so wait for it only if nothing has changed.
    if (!isChanged) await this.loading;
    if (isChanged || !this.current().isWhole || (await this.isOld())) await this.load(!isChanged);
  }

  /** Returns whether to reload: colleagues may have changed leads, and some filters depend on the date. */
  private async isOld(): Promise<boolean> {
    if (toLocalDateKey(this.loadedAt) !== todayKey()) return true;
    return (
      Date.now() - this.loadedAt > NET_LIST_CACHE_TTL_MS && (await getAppModeOr('network')) === 'network'
    );
  }

  readonly leave = (): void => {
    this.loads.stop();
    this.rebuilds.stop();
  };

  private async open(): Promise<void> {
    try {
      const initial = await takeInitialFilter();
      if (!initial) return;
      const filter = { ...this.current().filter, ...initial, isRegionOfBar: initial.region !== '' };
      this.show({ filter, isFromStatistics: true });
    } catch (error) {
      console.error('[OutcallList] apply stats filter failed:', error);
    }
  }

  /** Tells whether the screen has a people button. The offline edition's lead list has none. */
  private readonly hasPeopleButton = async (): Promise<boolean> =>
    !this.current().isFromStatistics && (await getAppModeOr('network')) === 'network';

  private async loadPeople(): Promise<void> {
    const showPeople = () => this.show({ people: this.people.current().shown });
    await this.people.load();
    showPeople();
    void this.people.refresh().then((isChanged) => isChanged && showPeople());
  }

  private isOtherFilter(): boolean {
    return this.loadedFor !== JSON.stringify(backendFilterOf(this.current().filter));
  }

  readonly loadData = (): Promise<void> => {
    this.restoreSortOrder();
    return this.load();
  };

  private load(isRoutine = false): Promise<void> {
    this.loading = this.read(isRoutine);
    return this.loading;
  }

  /** Loads the leads; never fails. Only the first load shows the spinner. */
  private async read(isRoutine: boolean): Promise<void> {
    const isNewest = this.loads.start();
    const wanted = backendFilterOf(this.current().filter);
    this.loadedFor = JSON.stringify(wanted);
    // Wait for the backend: cached leads would add nothing but their banner, which pushes the cards down.
    const waits = (isRoutine || this.steady.isTouched) && this.current().isWhole;
    this.running.forgetSaved();
    consumeOutcallDirty(this);
    try {
      const isNetwork = (await getAppMode()) === 'network';
      const [answer] = await Promise.all([readLeadList(wanted, { waits }), this.people.loaded()]);
      if (!isNewest()) return;
      const leads = this.running.applyTo(answer.leads);
      const people = this.people.current().shown;
      const { isWhole, isOnlyUnsent = false } = answer;
      this.loadedAt = Date.now();
      // The previous summary stays until the new one is read: without any, the follow-up filter does nothing.
      this.showLeads(leads, { people, isWhole, isOnlyUnsent, isLoading: false });
      const areAll = isWhole && !(isNetwork && (wanted.status || wanted.entryStatus));
      this.migrating = this.migrating.then(() => this.migrate(leads, areAll));
      void this.rebuildSummary(isNetwork ? leads : []);
    } catch (error) {
      console.error('[OutcallList] loadData error:', error);
      if (isNewest()) this.change({ isLoading: false, isWhole: false });
    }
  }

  readonly refresh = async (): Promise<void> => {
    this.change({ isRefreshing: true });
    clearNetLeadsCache();
    await this.loadData();
    this.change({ isRefreshing: false });
  };

  private async migrate(leads: readonly Lead[], areAll: boolean): Promise<void> {
    const written = await migrateLegacyTags(leads, areAll, this.find);
    if (written.size > 0) this.merge(written);
  }

  private async rebuildSummary(contacted: readonly Lead[]): Promise<void> {
    const isNewest = this.rebuilds.start();
    await this.drawn;
    if (!isNewest()) return;
    this.recorded = [];
    const read = await readVisibleFollowups()
      .then((followups) => summarise(followups, contacted))
      .catch(() => this.current().summary);
    if (isNewest()) this.show({ summary: this.recorded.reduce(withFollowup, read), isSummaryReady: true });
  }

  readonly applyFilter = (changes: Partial<LeadFilter>): void => {
    this.showOthers({ filter: { ...this.current().filter, ...changes }, page: 1 });
    if (this.loadedFor !== null && this.isOtherFilter()) void this.load();
  };

  readonly resetFilters = (): void => this.applyFilter(NO_FILTER);

  readonly choosePeople = (choice: CreatorFilter): void => {
    this.people.updateFilter(choice);
    this.showOthers({ people: this.people.current().shown, page: 1 });
  };

  readonly goTo = (page: number): void => this.showOthers({ page });

  private showOthers(changes: Partial<LeadListState>): void {
    const next: Partial<LeadListState> = { ...changes, rowsVersion: this.current().rowsVersion + 1 };
    if (this.steady.release()) this.showLeads(this.current().leads, next);
    else this.show(next);
  }

  /** Sorts rows that were kept in place while the user was touching them. */
  private restoreSortOrder(): void {
    if (this.steady.release()) this.showLeads(this.current().leads);
  }

  readonly find = (id: string): Lead | undefined =>
    this.current().leads.find((lead) => isSameLead(lead.id, id));

  /** Shows saved changes, by lead ID, without waiting for a reload, which may be slow or fail. */
  merge(patches: ReadonlyMap<string, Partial<Lead>>): void {
    const byId = new Map([...patches].map(([id, patch]) => [presentId(id), patch]));
    const leads = this.current().leads.map((lead) => {
      const patch = byId.get(presentId(lead.id));
      return patch ? { ...lead, ...patch } : lead;
    });
    this.show({ leads });
  }

  /** Removes deleted leads without waiting for a reload. */
  forget(ids: readonly string[]): void {
    const gone = new Set(ids.map(presentId));
    this.showLeads(this.current().leads.filter(({ id }) => !gone.has(presentId(id))));
  }

  /** Shows a change at once and saves it. If that fails, the old values come back. */
  async optimisticPatch(given: Lead, patch: Partial<Lead>, note?: ChangeNote): Promise<void> {
    const lead = this.find(given.id) ?? given;
    const change = this.running.begin(lead, patch);
    this.merge(new Map([[lead.id, patch]]));
    this.change({ savingLeadIds: new Set(this.current().savingLeadIds).add(lead.id) });
    try {
      await inTurn(`quick change ${lead.id}`, async () => {
        change.patch = await withPresentTags(given, patch);
        await updateLocalOutcallCustomer(lead.id, change.patch);
      });
      change.isSaved = true;
      if (change.patch !== patch) this.merge(new Map([[lead.id, change.patch]]));
      if (note) await this.addToHistory(lead, note);
    } catch (error) {
      console.error('[OutcallList] optimisticPatch failed:', error);
      this.merge(new Map([[lead.id, this.running.fail(change)]]));
      showAlert('保存失败', '已恢复原来的值，请检查网络后重试');
    }
    this.change({ savingLeadIds: new Set([...this.current().savingLeadIds].filter((id) => id !== lead.id)) });
  }

  /** Adds a saved change to the lead's history. Never fails, since the change itself is saved. */
  async addToHistory(lead: Lead, note: ChangeNote): Promise<void> {
    const showStored = ({ created_at }: LeadFollowup) => {
      const last: [string, LastFollowup] = [
        this.find(lead.id)?.id ?? lead.id,
        { date: dayOf(created_at), note: note.content.trim() },
      ];
      this.recorded.push(last);
      this.show({ summary: withFollowup(this.current().summary, last) });
    };
    await recordChange(lead, note, showStored).catch((error: unknown) =>
      console.error('[OutcallList] follow-up record not stored:', error),
    );
  }

  private showLeads(leads: readonly Lead[], changes: Partial<LeadListState> = {}): void {
    const places = new Map(leads.map((lead, place) => [lead, place]));
    const arranged = this.steady.arrange(sortOutcallCustomersByActivity(leads));
    this.order = arranged.map((lead) => places.get(lead)!);
    this.show({ ...changes, leads });
  }

  /** Updates the state, with everything that is derived from the changes. */
  private show(changes: Partial<LeadListState>): void {
    const state = { ...this.current(), ...changes };
    const { leads, summary, isSummaryReady, people } = state;
    const filter =
      state.isLoading || !state.isWhole ? state.filter : withoutStaleOptions(state.filter, leads);
    const sorted = this.order.map((place) => leads[place]!);
    const matches = filterLeads(sorted, filter, isSummaryReady ? summary : null, people);
    const pages = Math.max(1, Math.ceil(matches.length / PAGE_SIZE));
    const page = Math.min(state.page, pages);
    const rows = matches.slice((page - 1) * PAGE_SIZE, page * PAGE_SIZE);
    this.change({ ...changes, filter, matches, pages, page, rows });
  }
}
