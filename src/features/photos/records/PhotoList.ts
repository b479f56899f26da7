import { refreshServerUploadSwitches } from '@/core/backend/serverSettings';
import { newestLoad } from '@/core/lib/async';
import { monthWindow } from '@/core/lib/dayWindows';
import { toggled } from '@/core/lib/selection';
import { Watched } from '@/core/lib/Watched';
import { getAppModeSafely } from '@/core/session/connectionMode';
import { isAdministrator } from '@/core/session/roles';
import { currentUser, userRole } from '@/core/session/signedIn';
import { getLocalCustomers } from '@/records/customers';
import { emptyFilter, readNameOfUnsigned } from '@/records/people/filter';
import { fetchMemberMaps, type MemberMaps, readMemberMaps } from '@/records/people/memberMaps';
import { membershipOf } from '@/records/people/membership';
import {
  boundNameOf,
  getPhotoStorageMode,
  isCameraUploadOnStrict,
  type PhotoRecord,
  readPhotoList,
} from '@/records/photos';

import type { DateChip, PhotoFilter, PhotoUser } from './photoFilter';

export interface PhotoListState {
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
  user: PhotoUser | null;
  members: MemberMaps;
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

async function readUser(): Promise<PhotoUser | null> {
  const user = await currentUser.read();
  if (!user) return null;
  return { ...membershipOf(user), isAdmin: isAdministrator(await userRole.read()) };
}

/** The photo records with all that narrows and selects them. */
export class PhotoList extends Watched<PhotoListState> {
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
      user: null,
      members: { names: {}, groups: {}, teams: {} },
      boundNames: new Map(),
      filter: { chip: 'today', customStart: '', customEnd: '', people: emptyFilter(), search: '' },
      limit: PAGE,
      selected: null,
    });
  }

  /** Once, when the screen opens. */
  async loadPeople(): Promise<void> {
    const [user, kept, nameOfUnsigned] = await Promise.all([
      readUser(),
      readMemberMaps(),
      readNameOfUnsigned(),
    ]);
    this.change({ user, members: kept, filter: { ...this.current().filter, nameOfUnsigned } });
    if ((await getAppModeSafely()) === 'offline') return;
    const members = await fetchMemberMaps();
    if (members) this.change({ members });
  }

  /** Each time the screen is seen. */
  async refresh(): Promise<void> {
    refreshServerUploadSwitches();
    await Promise.all([this.loadSwitches(), this.loadRecords()]);
  }

  readonly loadRecords = async (): Promise<void> => {
    const isNewest = this.loads.start();
    const spinner = setTimeout(() => isNewest() && this.change({ isLoading: true }), SPINNER_DELAY_MS);
    const listed = await readPhotoList().catch((error: unknown) => {
      console.warn('[photo-records] load failed:', error);
      return null;
    });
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
