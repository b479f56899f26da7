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

import { dropSearchesOfOthers } from '../searches';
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
import {
  forgetCustomers,
  isUpToDate,
  knownCustomers,
  type ListedCustomers,
  loadCustomers,
  searchOutlines,
  showOutlines,
} from './listedCustomers';

export const PAGE_SIZE = 20;

/** While a visit note is typed, the list is filtered after a pause of this length. */
const NOTE_PAUSE_MS = 300;
/** No spinner is shown for a load that takes less than this. */
const SPINNER_DELAY_MS = 150;

/**
 * Why the list is loading, which the screen shows. `page`: a search or another page. `filter`: another filter.
 * `quiet`: an update of the same rows. `pull`, `changed`: a full reload, by the user or after changes.
 */
type LoadKind = 'page' | 'filter' | 'quiet' | 'pull' | 'changed';

interface CustomerListState {
  filter: CustomerFilter;
  rows: readonly CustomerCardItem[];
  total: number;
  page: number;
  pages: number;
  /** Counts how often the rows were replaced by others. Each time, the list scrolls to its top. */
  rowsVersion: number;
  /** Null while nothing is being loaded. */
  loading: LoadKind | null;
  /** A search is still running, so there may be more rows and pages. */
  isSearching: boolean;
  /** False until the screen has shown a first result. */
  isLoaded: boolean;
  /** False while the backend hasn't answered, so that the rows are only those known on this phone. */
  isWhole: boolean;
  /** The rows are only changes that wait on this phone; nothing from the backend is cached. */
  isOnlyUnsent: boolean;
  /** Visits are still being read: rows may lack theirs, and filters by visits may find more customers later. */
  isReadingVisits: boolean;
  hasFailed: boolean;
  /** Opened from a figure of the statistics: shows what was counted there, and leaves the tab's list alone. */
  isFromStatistics: boolean;
}

const pageOf = (customers: readonly Customer[], page: number) =>
  customers.slice((page - 1) * PAGE_SIZE, page * PAGE_SIZE);

/** The filtered customer list of a screen, in pages. Only the latest load shows its result. */
export class CustomerList extends Watched<CustomerListState> {
  private matching: readonly Customer[] = [];
  private readonly steady = new SteadyOrder<Customer>();
  readonly noteTouch = this.steady.noteTouch;
  private decrypt: ListedCustomers['decrypt'];
  private remainingVisits: ListedCustomers['remainingVisits'];
  /** The page that was asked for last. */
  private wanted = 1;
  readonly people = new PagePeople(
    'customer',
    async () => !this.current().isFromStatistics && (await getShowFilterButton()),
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
      rowsVersion: 0,
      loading: null,
      isSearching: false,
      isLoaded: false,
      isWhole: true,
      isOnlyUnsent: false,
      isReadingVisits: false,
      hasFailed: false,
      isFromStatistics: false,
    });
  }

  /** Returns the record behind a row. */
  readonly recordOf = ({ id }: CustomerCardItem): Customer | undefined => {
    const customer = this.matching.find((one) => one.id === id);
    return customer && (this.decrypt?.(customer) ?? customer);
  };

  /** Returns the ids of all matching customers, in the order of the list. */
  readonly matchingIds = (): string[] => this.matching.map(({ id }) => id).filter(Boolean);

  /** Waits for a running search to end, then returns the same as `matchingIds`. */
  readonly allMatchingIds = async (): Promise<string[]> => {
    while (this.current().isSearching) await new Promise<void>(this.nextChange);
    return this.matchingIds();
  };

  private readonly nextChange = (resolve: () => void): void => {
    const stop = this.subscribe(() => {
      stop();
      resolve();
    });
  };

  /** Called when the screen gains focus. `onHanded` receives the filter when the statistics have set one. */
  readonly handleFocus = async (onHanded?: (handed: Partial<CustomerFilter>) => void): Promise<void> => {
    const isNewest = this.loads.start();
    const { isLoaded, page: present } = this.current();
    try {
      const handed = await takeHandedFilter();
      if (handed && this.isOverTabs) this.change({ isFromStatistics: true });
      void this.people.load();
      const [saved, page] = await Promise.all([
        dropSearchesOfOthers().then(readSavedFilter),
        isLoaded ? present : readSavedPage(),
      ]);
      void this.followPeople();
      if (handed) {
        // The figure counted all its customers, whatever the list was filtered by.
        this.setValues({ ...NO_FILTER, ...handed });
        onHanded?.(handed);
        await this.loadCustomerPage(1, 'filter');
      } else if (isNewest()) {
        // The user hasn't started another load in the meantime.
        if (!this.current().isFromStatistics) this.setValues(saved);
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
    // A load in progress will show the customers of the selected people.
    if ((await this.people.refresh()) && !this.isLoading) await this.refresh('quiet');
  }

  private setValues(changes: Partial<CustomerFilter>): void {
    const { filter } = this.current();
    const fields = Object.keys(changes) as (keyof CustomerFilter)[];
    if (fields.some((field) => changes[field] !== filter[field])) {
      this.change({ filter: { ...filter, ...changes } });
    }
  }

  readonly applyFilter = (changes: Partial<CustomerFilter>): Promise<void> => {
    clearTimeout(this.noteTimer);
    this.setValues(changes);
    return this.loadCustomerPage(1, 'filter');
  };

  readonly search = (keyword: string): Promise<void> => {
    this.setValues({ keyword });
    return this.loadCustomerPage(1);
  };

  /** Filters by a visit note while it is being typed. */
  readonly filterByNote = (visitNote: string): void => {
    clearTimeout(this.noteTimer);
    this.setValues({ visitNote });
    this.noteTimer = setTimeout(() => void this.loadCustomerPage(1, 'filter'), NOTE_PAUSE_MS);
  };

  readonly choosePeople = (people: CreatorFilter): Promise<void> => {
    this.people.updateFilter(people);
    return this.loadCustomerPage(1);
  };

  /** Goes to the next or previous page, if there is one. */
  readonly turnPage = (by: 1 | -1): void => {
    const { page, pages } = this.current();
    const next = page + by;
    if (next >= 1 && next <= pages) void this.loadCustomerPage(next);
  };

  readonly refresh = (kind: LoadKind = 'pull'): Promise<void> => this.loadCustomerPage(this.wanted, kind);

  readonly leave = (): void => {
    clearTimeout(this.noteTimer);
    this.loads.stop();
  };

  /** Shows what is cached at once, then the result of the load. */
  readonly loadCustomerPage = async (page: number, kind: LoadKind = 'page'): Promise<void> => {
    const isNewest = this.loads.start();
    const isForced = kind === 'pull' || kind === 'changed';
    const rowsVersion = this.current().rowsVersion + (kind === 'page' || kind === 'filter' ? 1 : 0);
    this.wanted = page;
    if (kind !== 'quiet') this.steady.release();
    // On a complete list that is being touched, cached rows would only add a banner that pushes the cards down.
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
      if (!this.current().isFromStatistics) void saveFilter(filter, choice.selectedCreator);
      const filters = me.isNetwork ? backendFilter(filter) : null;
      const known = knownCustomers(filters);
      if (isForced) forgetCustomers();
      else if (known) this.show(known, page, rowsVersion);
      if (known && isUpToDate(known, filters)) return;
      if (!known && !isForced && !me.isNetwork) {
        let search: Promise<void> | null = null;
        await showOutlines((list, hasVisits) => {
          if (!isNewest() || (!hasVisits && needsVisits(filter))) return;
          clearTimeout(spinner);
          if (needsPersonalData(filter)) {
            search ??= this.searchThrough(list, page, rowsVersion, isNewest);
            return;
          }
          this.show(list, page, rowsVersion);
          this.change({ loading: null });
        });
        await search;
      }
      const showEarly = (early: ListedCustomers) => {
        if (isNewest() && !this.current().isLoaded) this.show(early, page, rowsVersion);
      };
      const loaded = await loadCustomers(me.isNetwork, filters, showEarly, { waits });
      if (isNewest()) this.show(loaded, page, rowsVersion);
    } catch (error) {
      console.error('Fetch customers error:', error);
      if (!isNewest()) return;
      this.change({ hasFailed: true });
      // Without a message, the old rows would look like the requested ones.
      if (kind !== 'quiet' && this.current().isLoaded)
        showToast({ kind: 'error', title: '客户列表加载失败' });
    } finally {
      clearTimeout(spinner);
      if (isNewest()) this.isLoading = false;
      const { loading, isSearching } = this.current();
      if (isNewest() && (loading || isSearching)) this.change({ loading: null, isSearching: false });
    }
  };

  /** Shows the matches page by page as they are found. The number of pages follows at the end. */
  private async searchThrough(
    list: ListedCustomers,
    wanted: number,
    rowsVersion: number,
    isNewest: () => boolean,
  ): Promise<void> {
    const { filter } = this.current();
    const others = { ...filter, ...NO_PERSONAL_FILTER };
    const customers = filterCustomers(list.customers, others, this.contextOf(list));
    let shown = -1;
    const found = await searchOutlines({ ...list, customers }, personalTest(filter), (soFar) => {
      if (!isNewest() || knownCustomers(null)) return false;
      const rows = pageOf(soFar, wanted);
      // Once the page is full, only the count would change, and that isn't shown yet.
      if (rows.length === shown) return true;
      shown = rows.length;
      this.present(soFar, rows, list, {
        page: 1,
        pages: 1,
        rowsVersion,
        isSearching: true,
        loading: null,
      });
      return true;
    });
    if (found && isNewest()) this.showPage(found, list, wanted, rowsVersion);
  }

  private contextOf({ visits, areVisitsKnownOf }: ListedCustomers): FilterContext {
    return {
      people: this.shownPeople,
      visits,
      areVisitsKnownOf,
      isFromStatistics: this.current().isFromStatistics,
    };
  }

  /** Shows the wanted page, or the last one if there are fewer. */
  private show(list: ListedCustomers, wanted: number, rowsVersion: number): void {
    const { filter } = this.current();
    const matching = filterCustomers(list.customers, filter, this.contextOf(list));
    this.showPage(this.steady.arrange(matching), list, wanted, rowsVersion);
  }

  private showPage(
    matching: readonly Customer[],
    list: ListedCustomers,
    wanted: number,
    rowsVersion: number,
  ): void {
    const pages = Math.max(1, Math.ceil(matching.length / PAGE_SIZE));
    const page = Math.min(wanted, pages);
    this.wanted = page;
    this.present(matching, pageOf(matching, page), list, {
      page,
      pages,
      rowsVersion,
      isSearching: false,
    });
    if (!this.current().isFromStatistics) void savePage(page);
  }

  private present(
    matching: readonly Customer[],
    customers: readonly Customer[],
    { decrypt, areVisitsKnownOf, remainingVisits, isWhole, isOnlyUnsent = false }: ListedCustomers,
    {
      rowsVersion,
      ...state
    }: Pick<CustomerListState, 'page' | 'pages' | 'rowsVersion' | 'isSearching'> & Partial<CustomerListState>,
  ): void {
    const { rows, rowsVersion: before } = this.current();
    this.matching = matching;
    this.decrypt = decrypt;
    // Visits belong to the customer itself, not to a draft of its changes.
    const areVisitsKnown = ({ id, draft_of }: Customer) => !draft_of && areVisitsKnownOf(id);
    const shown = customers.map((customer) =>
      cardItemFrom(decrypt?.(customer) ?? customer, areVisitsKnown(customer)),
    );
    const next = keepEqualRows(shown, rows);
    const isSame = next.length === rows.length && next.every((row, index) => row === rows[index]);
    this.change({
      ...state,
      rows: isSame ? rows : next,
      total: matching.length,
      rowsVersion: isSame ? before : rowsVersion,
      isLoaded: true,
      isWhole,
      isOnlyUnsent,
      isReadingVisits: remainingVisits !== undefined,
      hasFailed: false,
    });
    this.followVisits(remainingVisits);
  }

  /** Marks the list as incomplete if the remaining visits can't be read. Otherwise it is loaded again. */
  private followVisits(rest?: Promise<unknown>): void {
    if (this.remainingVisits === rest) return;
    this.remainingVisits = rest;
    rest?.catch(() => {
      if (this.remainingVisits === rest) this.change({ isReadingVisits: false, isWhole: false });
    });
  }
}
