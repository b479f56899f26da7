import { newestLoad } from '@/core/lib/async';
import type { DayWindow } from '@/core/lib/dayWindows';
import { Watched } from '@/core/lib/Watched';
import { userIn, userInfo } from '@/core/session/signedIn';
import {
  DEFAULT_FUEL_SETTINGS,
  deleteFuelRecord,
  findFuelSettings,
  type FuelDriver,
  type FuelRecord,
  type FuelSettings,
  getFuelDrivers,
} from '@/records/driving';
import { PagePeople } from '@/records/people/PagePeople';
import { readDisplayName } from '@/records/people/viewer';
import { showAlert } from '@/ui/dialogs';

import { deletionFailure, sayFailed, sayLoadFailed } from '../messages';
import { listWindow, type Period } from '../ranges';
import { handleExport } from '../spreadsheets/exporting';
import { handleImport, pickImport } from '../spreadsheets/importing';
import { cacheLog, readShownLog, updateCachedTrip } from '../tripLog';
import { textOf } from '../values';

interface TripListState {
  period: Period;
  days: DayWindow | null;
  /** The whole log; null until it could be read. */
  records: readonly FuelRecord[] | null;
  /** False when the backend didn't answer and the trips are cached ones. */
  isWhole: boolean;
  isLoading: boolean;
  settings: FuelSettings;
  /** False while these are only defaults or an older copy, because the stored settings couldn't be read. */
  areSettingsOwn: boolean;
  /** Null until it is known whether there are any. */
  drivers: readonly FuelDriver[] | null;
  currentUserId: string;
  /** The row whose actions show. */
  openRow: string | null;
  pendingDelete: string | null;
  isExporting: boolean;
  isImporting: boolean;
}

const FIRST_SETTINGS: FuelSettings = { ...DEFAULT_FUEL_SETTINGS, id: 0 };
const FIRST_PERIOD: Period = { range: 'month', start: '', end: '' };

/** State of the trip list. Choosing another period or filter doesn't load the trips again. */
export class TripList extends Watched<TripListState> {
  /** Name that is recorded when trips are added or deleted here. */
  readonly operator = readDisplayName().then((name) => name || '管理员');
  readonly people = new PagePeople('fuel-cost');
  private readonly loads = {
    all: newestLoad(),
    records: newestLoad(),
    settings: newestLoad(),
    drivers: newestLoad(),
  };
  /** All trips that are stored; null while a load runs and after one that failed. */
  wholeLog: readonly FuelRecord[] | null = null;

  constructor() {
    super({
      period: FIRST_PERIOD,
      days: listWindow(FIRST_PERIOD),
      records: null,
      isWhole: true,
      isLoading: true,
      settings: FIRST_SETTINGS,
      areSettingsOwn: false,
      drivers: null,
      currentUserId: '',
      openRow: null,
      pendingDelete: null,
      isExporting: false,
      isImporting: false,
    });
  }

  /** Loads the trips and everything that they are filtered and totalled with. */
  async load(onDrivers?: () => void): Promise<void> {
    const isNewest = this.loads.all.start();
    await this.loadRecords([
      this.loadUser(),
      this.people.load(),
      this.loadSettings(),
      this.loadDrivers().then(onDrivers),
    ]);
    void this.people.refresh();
    // Totals at default prices would be taken for the company's. If the trips couldn't be read either, the user
    // already knows.
    if (isNewest() && this.wholeLog && !this.current().areSettingsOwn) {
      sayLoadFailed('Failed to load settings:', 'the totals use default prices');
    }
  }

  private async loadUser(): Promise<void> {
    this.change({ currentUserId: textOf(userIn(await userInfo.read())?.id) });
  }

  async loadSettings(): Promise<void> {
    const isNewest = this.loads.settings.start();
    try {
      const { settings, isStandIn } = await findFuelSettings();
      // Settings that were read before are more accurate than a substitute.
      if (!isNewest() || (isStandIn && this.current().settings !== FIRST_SETTINGS)) return;
      this.change({ settings, areSettingsOwn: !isStandIn });
    } catch (error) {
      console.error('Failed to load settings:', error);
    }
  }

  /** Loads the drivers. If that fails, the previous ones stay. */
  async loadDrivers(): Promise<readonly FuelDriver[] | null> {
    const isNewest = this.loads.drivers.start();
    const found = await getFuelDrivers().catch((error: unknown) => {
      console.error('Failed to load drivers:', error);
      return null;
    });
    if (!found) return this.current().drivers;
    const drivers = found
      .filter((driver, at) => found.findIndex(({ id }) => id === driver.id) === at)
      .map(({ id, name, groupId }) => ({ id: String(id), name: textOf(name), groupId }));
    if (isNewest()) this.change({ drivers });
    return drivers;
  }

  /** Loads the trips, and shows them when the `other` loads have ended, too. */
  async loadRecords(other: readonly Promise<unknown>[] = []): Promise<void> {
    const isNewest = this.loads.records.start();
    this.wholeLog = null;
    this.change({ isLoading: true });
    const reading = readShownLog();
    await Promise.allSettled([reading, ...other]);
    try {
      const { log, isWhole } = await reading;
      if (!isNewest()) return;
      const { settings, areSettingsOwn } = this.current();
      if (log.settings && !areSettingsOwn) this.change({ settings: log.settings });
      this.change({ isWhole });
      this.show(log.records);
      if (isWhole) {
        this.wholeLog = log.records;
        void cacheLog({ ...log, settings: areSettingsOwn ? settings : undefined });
      }
    } catch (error) {
      if (isNewest() && this.current().records) sayLoadFailed('Failed to load records:', error);
    }
    if (isNewest()) this.change({ isLoading: false });
  }

  /** Updates the days as well, as the screen may have been open overnight. */
  private show(records: readonly FuelRecord[]): void {
    this.change({ records, days: listWindow(this.current().period) });
  }

  readonly choosePeriod = (changes: Partial<Period>): void => {
    const period = { ...this.current().period, ...changes };
    this.change({ period, days: listWindow(period) });
  };

  takeSavedSettings(settings: FuelSettings): void {
    this.loads.settings.stop();
    this.change({ settings, areSettingsOwn: true });
  }

  readonly showActions = (openRow: string | null): void => this.change({ openRow });

  readonly handleDeleteRecord = (pendingDelete: string | null): void =>
    this.change({ openRow: null, pendingDelete });

  readonly confirmDelete = async (): Promise<void> => {
    const id = this.current().pendingDelete;
    if (id === null) return;
    try {
      await deleteFuelRecord(id, await this.operator);
    } catch (error) {
      return sayFailed('Delete error:', error, deletionFailure(error, '删除记录失败'));
    }
    updateCachedTrip(id, null);
    showAlert('成功', '记录已删除');
    this.change({ pendingDelete: null, records: this.current().records?.filter((trip) => trip.id !== id) });
    void this.loadRecords();
  };

  async exportTrips(): Promise<void> {
    const { isExporting, period, settings, areSettingsOwn } = this.current();
    if (isExporting) return;
    this.change({ isExporting: true });
    await handleExport(period, areSettingsOwn ? settings : null);
    this.change({ isExporting: false });
  }

  async importTrips(): Promise<void> {
    const file = await pickImport();
    if (!file || this.current().isImporting) return;
    this.change({ isImporting: true });
    if (await handleImport(file, await this.operator)) void this.loadRecords();
    this.change({ isImporting: false });
  }
}
