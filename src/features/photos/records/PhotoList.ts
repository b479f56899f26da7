import { refreshServerUploadSwitches } from '@/core/backend/serverSettings';
import { newestLoad } from '@/core/lib/async';
import { monthWindow } from '@/core/lib/dayWindows';
import { toggled } from '@/core/lib/selection';
import { Watched } from '@/core/lib/Watched';
import { getLocalCustomers } from '@/records/customers';
import { PagePeople } from '@/records/people/PagePeople';
import {
  boundNameOf,
  getPhotoStorageMode,
  isCameraUploadOnStrict,
  type PhotoRecord,
  readPhotoList,
} from '@/records/photos';

import type { DateChip, PhotoFilter } from './photoFilter';

interface PhotoListState {
  records: readonly PhotoRecord[];
  isLoading: boolean;
  /** False when the backend hasn't answered: the list then contains what the phone knows. */
  isWhole: boolean;
  /** There may be older photos that the backend doesn't return. */
  isCut: boolean;
  /** Whether loading failed with nothing to show. */
  hasFailed: boolean;
  /** As last set on the backend; true before it has answered. */
  isUploadOn: boolean;
  /** Whether the backend is known to accept pictures, so that failed uploads are worth showing. */
  showsFailures: boolean;
  /** Customer names by id, for records that were bound without a name. */
  boundNames: ReadonlyMap<string, string>;
  filter: PhotoFilter;
  /** How many of the filtered records are shown. */
  limit: number;
  /** Null outside of selection mode. */
  selected: ReadonlySet<string> | null;
}

const PAGE = 20;
/** Faster loads show no spinner. */
const SPINNER_DELAY_MS = 150;

/** The photo records with their filters and selection. */
export class PhotoList extends Watched<PhotoListState> {
  readonly people = new PagePeople('photo');
  private readonly loads = newestLoad();

  constructor() {
    super({
      records: [],
      isLoading: true,
      isWhole: true,
      isCut: false,
      hasFailed: false,
      isUploadOn: true,
      showsFailures: false,
      boundNames: new Map(),
      filter: { chip: 'today', customStart: '', customEnd: '', search: '' },
      limit: PAGE,
      selected: null,
    });
  }

  /** Reloads the list. Must be called each time the screen is focused. */
  async refresh(): Promise<void> {
    refreshServerUploadSwitches();
    void this.people.load().then(this.people.refresh);
    await Promise.all([this.loadSwitches(), this.loadRecords()]);
  }

  readonly loadRecords = async (): Promise<void> => {
    const isNewest = this.loads.start();
    const spinner = setTimeout(() => isNewest() && this.change({ isLoading: true }), SPINNER_DELAY_MS);
    const listed = await readPhotoList().catch((error: unknown) => {
      console.warn('[photo-records] load failed:', error);
      return null;
    });
    await this.people.loaded();
    clearTimeout(spinner);
    if (!isNewest()) return;
    const { records, isWhole, isCut } = listed ?? { records: [], isWhole: true, isCut: false };
    this.change({ records, isWhole, isCut, hasFailed: !listed, isLoading: false });
    if (!records.some((record) => record.boundCustomerId && !record.boundCustomerName)) return;
    await getLocalCustomers().then(
      (customers) =>
        this.change({ boundNames: new Map(customers.map((one) => [String(one.id), boundNameOf(one)])) }),
      () => undefined,
    );
  };

  private async loadSwitches(): Promise<void> {
    const [isOn, mode] = await Promise.all([isCameraUploadOnStrict(), getPhotoStorageMode()]);
    const isUploadOn = isOn ?? this.current().isUploadOn;
    this.change({ isUploadOn, showsFailures: isOn === true && mode === 'server' });
  }

  /** Applies a filter without changing how many rows are shown. */
  readonly applyFilter = (changes: Partial<PhotoFilter>): void =>
    this.change({ filter: { ...this.current().filter, ...changes } });

  readonly search = (search: string): void => this.beginWith({ search });

  /** Selects a period. A custom range starts as the current month. */
  chooseChip(chip: DateChip): void {
    const { chip: before, customStart } = this.current().filter;
    const [first, last] = monthWindow(0);
    const isFresh = chip === 'custom' && before !== 'custom' && !customStart;
    this.beginWith({ chip, ...(isFresh && { customStart: first, customEnd: last }) });
  }

  private beginWith(changes: Partial<PhotoFilter>): void {
    this.change({ filter: { ...this.current().filter, ...changes }, limit: PAGE });
  }

  readonly handleLoadMore = (): void => this.change({ limit: this.current().limit + PAGE });

  /** Selects these photos; null ends selection mode. */
  readonly select = (ids: readonly string[] | null): void => this.change({ selected: ids && new Set(ids) });

  readonly toggleSelect = (id: string): void =>
    this.change({ selected: toggled(this.current().selected ?? new Set(), id) });
}
