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
  /** False while the backend has not answered: then they are what the phone knows. */
  isWhole: boolean;
  /** There may be older ones that the backend doesn't answer. */
  isCut: boolean;
  /** There was nothing to show. */
  hasFailed: boolean;
  /** The last thing the backend said; yes before it has said anything. */
  isUploadOn: boolean;
  /** The backend is known to take pictures, so a failed upload is worth telling of. */
  showsFailures: boolean;
  /** Of customers by id, for records that were bound without a name. */
  boundNames: ReadonlyMap<string, string>;
  filter: PhotoFilter;
  /** How many of the filtered records are shown. */
  limit: number;
  /** Null outside of selection mode. */
  selected: ReadonlySet<string> | null;
}

const PAGE = 20;
/** What is there sooner needs no spinner. */
const SPINNER_DELAY_MS = 150;

/** The photo records with all that narrows and selects them. */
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

  /** Each time the screen is seen. */
  async refresh(): Promise<void> {
    refreshServerUploadSwitches();
    void this.people.load().then(this.people.follow);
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

  /** Keeps as many rows on show as there are. */
  readonly narrow = (changes: Partial<PhotoFilter>): void =>
    this.change({ filter: { ...this.current().filter, ...changes } });

  readonly search = (search: string): void => this.beginWith({ search });

  /** A custom range begins as the present month. */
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

  /** Null ends selection mode. */
  readonly select = (ids: readonly string[] | null): void => this.change({ selected: ids && new Set(ids) });

  readonly toggleSelect = (id: string): void =>
    this.change({ selected: toggled(this.current().selected ?? new Set(), id) });
}
