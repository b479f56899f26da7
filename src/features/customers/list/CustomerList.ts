import { newestLoad } from '@/core/lib/async';
import { Watched } from '@/core/lib/Watched';
import { getShowFilterButton } from '@/features/photos';
import { SteadyOrder } from '@/records/activity/steadyOrder';
import type { Customer } from '@/records/base/types';
import { readSavedFilter, saveFilter } from '@/records/customers';
import type { CreatorFilter } from '@/records/people/filter';
import { PagePeople } from '@/records/people/PagePeople';
import type { PeopleShown } from '@/records/people/peopleShown';
import { showToast } from '@/ui/feedback/toast';

import { cardItemFrom, type CustomerCardItem, keepEqualRows } from './cards/cardItem';
import { backendFilter } from './filters/backendFilter';
import { type CustomerFilter, NO_FILTER, NO_PERSONAL_FILTER } from './filters/filter';
import {
  filterCustomers,
  type FilterContext,
  needsPersonalData,
  needsVisits,
  personalTest,
} from './filters/filterCustomers';
import { readSavedPage, savePage, takeHandedFilter } from './filters/savedFilter';
import { dropSearchesOfOthers } from './filters/searcher';
import {
  forgetCustomers,
  isPresent,
  knownCustomers,
  type ListedCustomers,
  loadCustomers,
  searchOutlines,
  showOutlines,
} from './listedCustomers';

export const PAGE_SIZE = 20;

/** While a note is typed, the list waits for a pause. */
const NOTE_PAUSE_MS = 300;
/** What is there sooner needs no spinner. */
const SPINNER_DELAY_MS = 150;

/**
 * Why a load runs; the screen shows it. `page`: other rows, by a search or another page. `filter`: narrowed anew.
 * `quiet`: the same rows, as they are now. `pull` and `changed`: everything is read again, as the user asked for it or
 * because customers were changed.
 */
type LoadKind = 'page' | 'filter' | 'quiet' | 'pull' | 'changed';

interface CustomerListState {
  filter: CustomerFilter;
  rows: readonly CustomerCardItem[];
  total: number;
  page: number;
  pages: number;
  /** How often other rows have taken the place of those before: each time the list begins at its top. */
  turns: number;
  /** Null while nothing is being loaded. */
  loading: LoadKind | null;
  /** The customers are still being gone through: there may be more, and pages beyond this one. */
  isSearching: boolean;
  /** Something was shown since the screen was opened. */
  isLoaded: boolean;
  /** False while the rows are only what the phone knows without the backend. */
  isWhole: boolean;
  /** Then: whether they are only what was entered on this phone and waits there. */
  isOwn: boolean;
  /** Visits are still being read: those of some rows are not known, and by their visits more may match. */
  isReadingVisits: boolean;
  /** The last load had nothing to show. */
  hasFailed: boolean;
  /** Opened over the tabs by a figure: it shows all that was counted, and leaves the tab's list as it was. */
  isOfFigure: boolean;
}

const pageOf = (customers: readonly Customer[], page: number) =>
  customers.slice((page - 1) * PAGE_SIZE, page * PAGE_SIZE);

/** The customers of one screen: narrowed, in pages. Of several loads only the one started last shows its result. */
export class CustomerList extends Watched<CustomerListState> {
  private matching: readonly Customer[] = [];
  private readonly steady = new SteadyOrder<Customer>();
  readonly noteTouch = this.steady.noteTouch;
  private complete: ListedCustomers['complete'];
  private rest: ListedCustomers['rest'];
  /** The page that was asked for last. */
  private wanted = 1;
  readonly people = new PagePeople(
    'customer',
    async () => !this.current().isOfFigure && (await getShowFilterButton()),
  );
  private isLoading = false;
  private noteTimer: ReturnType<typeof setTimeout> | undefined;
  private readonly loads = newestLoad();

  constructor(private readonly isOverTabs = false) {
    super({
      filter: NO_FILTER,
      rows: [],
      total: 0,
      page: 1,
      pages: 1,
      turns: 0,
      loading: null,
      isSearching: false,
      isLoaded: false,
      isWhole: true,
      isOwn: false,
      isReadingVisits: false,
      hasFailed: false,
      isOfFigure: false,
    });
  }

  /** The record behind a row. */
  readonly recordOf = ({ id }: CustomerCardItem): Customer | undefined => {
    const customer = this.matching.find((one) => one.id === id);
    return customer && (this.complete?.(customer) ?? customer);
  };

  /** The ids of all customers that match, in the order of the list. */
  readonly matchingIds = (): string[] => this.matching.map(({ id }) => id).filter(Boolean);

  /** The same once a search is through. */
  readonly allMatchingIds = async (): Promise<string[]> => {
    while (this.current().isSearching) await new Promise<void>(this.nextChange);
    return this.matchingIds();
  };

  private readonly nextChange = (heard: () => void): void => {
    const stop = this.subscribe(() => {
      stop();
      heard();
    });
  };

  /**
   * The screen is seen, for the first time or again: what was chosen elsewhere and what was written meanwhile shows.
   * `onHanded` hears of the filter with which the statistics have sent the user here.
   */
  readonly handleFocus = async (onHanded?: (handed: Partial<CustomerFilter>) => void): Promise<void> => {
    const isNewest = this.loads.start();
    const { isLoaded, page: present } = this.current();
    try {
      const handed = await takeHandedFilter();
      if (handed && this.isOverTabs) this.change({ isOfFigure: true });
      void this.people.load();
      const [saved, page] = await Promise.all([
        dropSearchesOfOthers().then(readSavedFilter),
        isLoaded ? present : readSavedPage(),
      ]);
      void this.followPeople();
      if (handed) {
        // A figure stands for all its customers, whatever the list was narrowed to before.
        this.setValues({ ...NO_FILTER, ...handed });
        onHanded?.(handed);
        await this.loadCustomerPage(1, 'filter');
      } else if (isNewest()) {
        // Else the user has chosen something since.
        if (!this.current().isOfFigure) this.setValues(saved);
        this.steady.release();
        await this.loadCustomerPage(page, 'quiet');
      }
    } catch (error) {
      console.error('Error in handleFocus:', error);
      await this.loadCustomerPage(1, 'quiet');
    }
  };

  private get shownPeople(): PeopleShown {
    return this.people.current().shown!;
  }

  private async followPeople(): Promise<void> {
    await this.people.loaded();
    // A load that is under way will show them.
    if ((await this.people.follow()) && !this.isLoading) await this.refresh('quiet');
  }

  private setValues(changes: Partial<CustomerFilter>): void {
    const { filter } = this.current();
    const fields = Object.keys(changes) as (keyof CustomerFilter)[];
    if (fields.some((field) => changes[field] !== filter[field])) {
      this.change({ filter: { ...filter, ...changes } });
    }
  }

  readonly narrow = (changes: Partial<CustomerFilter>): Promise<void> => {
    clearTimeout(this.noteTimer);
    this.setValues(changes);
    return this.loadCustomerPage(1, 'filter');
  };

  readonly search = (keyword: string): Promise<void> => {
    this.setValues({ keyword });
    return this.loadCustomerPage(1);
  };

  /** While it is typed. */
  readonly narrowByNote = (visitNote: string): void => {
    clearTimeout(this.noteTimer);
    this.setValues({ visitNote });
    this.noteTimer = setTimeout(() => void this.loadCustomerPage(1, 'filter'), NOTE_PAUSE_MS);
  };

  readonly choosePeople = (people: CreatorFilter): Promise<void> => {
    this.people.updateFilter(people);
    return this.loadCustomerPage(1);
  };

  /** A page further or back, where there is one. */
  readonly turn = (by: 1 | -1): void => {
    const { page, pages } = this.current();
    const next = page + by;
    if (next >= 1 && next <= pages) void this.loadCustomerPage(next);
  };

  readonly refresh = (kind: LoadKind = 'pull'): Promise<void> => this.loadCustomerPage(this.wanted, kind);

  readonly leave = (): void => {
    clearTimeout(this.noteTimer);
    this.loads.stop();
  };

  /** Shows at once what is known, then what is new. */
  readonly loadCustomerPage = async (page: number, kind: LoadKind = 'page'): Promise<void> => {
    const isNewest = this.loads.start();
    const isForced = kind === 'pull' || kind === 'changed';
    const turns = this.current().turns + (kind === 'page' || kind === 'filter' ? 1 : 0);
    this.wanted = page;
    if (kind !== 'quiet') this.steady.release();
    // Earlier answers would bring nothing new but their banner, which pushes the cards down.
    const { isWhole, isReadingVisits } = this.current();
    const waits = this.steady.isTouched && isWhole && !isReadingVisits && !this.isLoading;
    this.isLoading = true;
    if (isForced) this.change({ loading: kind });
    const spinner = setTimeout(() => isNewest() && this.change({ loading: kind }), SPINNER_DELAY_MS);
    try {
      await this.people.loaded();
      if (!isNewest()) return;
      const { filter } = this.current();
      const { choice, me } = this.shownPeople.people;
      if (!this.current().isOfFigure) void saveFilter(filter, choice.selectedCreator);
      const filters = me.isNetwork ? backendFilter(filter) : null;
      const known = knownCustomers(filters);
      if (isForced) forgetCustomers();
      else if (known) this.show(known, page, turns);
      if (known && isPresent(known, filters)) return;
      if (!known && !isForced && !me.isNetwork) {
        let search: Promise<void> | null = null;
        await showOutlines((list, hasVisits) => {
          if (!isNewest() || (!hasVisits && needsVisits(filter))) return;
          clearTimeout(spinner);
          if (needsPersonalData(filter)) {
            search ??= this.searchThrough(list, page, turns, isNewest);
            return;
          }
          this.show(list, page, turns);
          this.change({ loading: null });
        });
        await search;
      }
      const showEarly = (early: ListedCustomers) => {
        if (isNewest() && !this.current().isLoaded) this.show(early, page, turns);
      };
      const loaded = await loadCustomers(me.isNetwork, filters, showEarly, { waits });
      if (isNewest()) this.show(loaded, page, turns);
    } catch (error) {
      console.error('Fetch customers error:', error);
      if (!isNewest()) return;
      this.change({ hasFailed: true });
      // The rows that stay would look like those that were asked for.
      if (kind !== 'quiet' && this.current().isLoaded)
        showToast({ kind: 'error', title: '客户列表加载失败' });
    } finally {
      clearTimeout(spinner);
      if (isNewest()) this.isLoading = false;
      const { loading, isSearching } = this.current();
      if (isNewest() && (loading || isSearching)) this.change({ loading: null, isSearching: false });
    }
  };

  /** What fits comes in as it is found, a page of it, while the pager waits for the end. */
  private async searchThrough(
    list: ListedCustomers,
    wanted: number,
    turns: number,
    isNewest: () => boolean,
  ): Promise<void> {
    const { filter } = this.current();
    const others = { ...filter, ...NO_PERSONAL_FILTER };
    const customers = filterCustomers(list.customers, others, this.contextOf(list));
    let shown = -1;
    const found = await searchOutlines({ ...list, customers }, personalTest(filter), (soFar) => {
      if (!isNewest() || knownCustomers(null)) return false;
      const rows = pageOf(soFar, wanted);
      // Beyond a full page only the count would change, which is not shown yet.
      if (rows.length === shown) return true;
      shown = rows.length;
      this.present(soFar, rows, list, { page: 1, pages: 1, turns, isSearching: true, loading: null });
      return true;
    });
    if (found && isNewest()) this.showPage(found, list, wanted, turns);
  }

  private contextOf({ visits, areVisitsKnownOf }: ListedCustomers): FilterContext {
    return { people: this.shownPeople, visits, areVisitsKnownOf, isOfFigure: this.current().isOfFigure };
  }

  /** The page, or the last one that has rows. */
  private show(list: ListedCustomers, wanted: number, turns: number): void {
    const { filter } = this.current();
    const matching = filterCustomers(list.customers, filter, this.contextOf(list));
    this.showPage(this.steady.arrange(matching), list, wanted, turns);
  }

  private showPage(
    matching: readonly Customer[],
    list: ListedCustomers,
    wanted: number,
    turns: number,
  ): void {
    const pages = Math.max(1, Math.ceil(matching.length / PAGE_SIZE));
    const page = Math.min(wanted, pages);
    this.wanted = page;
    this.present(matching, pageOf(matching, page), list, { page, pages, turns, isSearching: false });
    if (!this.current().isOfFigure) void savePage(page);
  }

  private present(
    matching: readonly Customer[],
    customers: readonly Customer[],
    { complete, areVisitsKnownOf, rest, isWhole, isOwn = false }: ListedCustomers,
    {
      turns,
      ...state
    }: Pick<CustomerListState, 'page' | 'pages' | 'turns' | 'isSearching'> & Partial<CustomerListState>,
  ): void {
    const { rows, turns: before } = this.current();
    this.matching = matching;
    this.complete = complete;
    // Visits belong to the customer itself, not to a draft of its changes.
    const areVisitsKnown = ({ id, draft_of }: Customer) => !draft_of && areVisitsKnownOf(id);
    const shown = customers.map((customer) =>
      cardItemFrom(complete?.(customer) ?? customer, areVisitsKnown(customer)),
    );
    const next = keepEqualRows(shown, rows);
    const isSame = next.length === rows.length && next.every((row, index) => row === rows[index]);
    this.change({
      ...state,
      rows: isSame ? rows : next,
      total: matching.length,
      turns: isSame ? before : turns,
      isLoaded: true,
      isWhole,
      isOwn,
      isReadingVisits: rest !== undefined,
      hasFailed: false,
    });
    this.followVisits(rest);
  }

  /** When they come, the list reads again; when they do not, it says so. */
  private followVisits(rest?: Promise<unknown>): void {
    if (this.rest === rest) return;
    this.rest = rest;
    rest?.catch(() => {
      if (this.rest === rest) this.change({ isReadingVisits: false, isWhole: false });
    });
  }
}
