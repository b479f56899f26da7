import { getAppMode } from '@/core/session/connectionMode';

import { type FuelSummary, summarizeFuel } from './fuelEstimates';
import type { FuelRecord, TripChange } from './fuelTypes';
import {
  createNetRecord,
  deleteNetRecord,
  readNetHistory,
  readNetRecords,
  updateNetRecord,
} from './store/onBackend';
import {
  addRecordOnPhone,
  addRecordsOnPhone,
  deleteRecordOnPhone,
  putRecordsOnPhone,
  readRecordsOnPhone,
  updateRecordOnPhone,
} from './store/onPhone';
import { getFuelSettings } from './store/settings';

/** Driving costs of both editions: trips, drivers, cost settings and, on the phone, copies of deleted trips. */
export * from './fuelEstimates';
export * from './fuelTypes';
export {
  clearDeletedOnPhone,
  getDeletedFuelRecords,
  /** The same under another name. Offered to features; none calls it. */
  getDeletedFuelRecords as getDeletedRecords,
  saveDeletedFuelRecords,
} from './store/deleted';
export {
  addFuelDriver,
  deleteFuelDriver,
  getFuelDrivers,
  putDriversOnPhone,
  readFuelDrivers,
  saveFuelDrivers,
  updateFuelDriver,
} from './store/drivers';
export { DeletionPendingError, matchesSentTrip, readNetHistory } from './store/onBackend';
export { putRecordsOnPhone } from './store/onPhone';
export {
  findFuelSettings,
  getFuelSettings,
  getFuelSettingsForMonth,
  resetFuelSettingsOnPhone,
  updateFuelSettings,
  upsertFuelMonthlySnapshot,
} from './store/settings';

/** Reads all trips for backups and merges. Throws when they can't be read. */
export const readFuelRecords = async (): Promise<FuelRecord[]> =>
  (await getAppMode()) === 'network' ? readNetRecords() : readRecordsOnPhone();

/**
 * Reads the trips of one day: a small answer also arrives on a weak connection. Throws when they can't be read.
 */
export const readFuelRecordsOf = async (day: string): Promise<FuelRecord[]> =>
  (await getAppMode()) === 'network' ? readNetRecords(day, day) : readRecordsOnPhone(day, day);

/**
 * Reads trips for display, latest day first. Never fails. On the phone, the days only apply when both are
 * given.
 */
export async function getFuelRecords(start?: string, end?: string): Promise<FuelRecord[]> {
  try {
    const isNetwork = (await getAppMode()) === 'network';
    return await (isNetwork
      ? readNetRecords(start, end, { isStrict: false })
      : readRecordsOnPhone(start, end));
  } catch (error) {
    console.error('[getFuelRecords]', error);
    return [];
  }
}

/** Returns the stored trip. */
export async function addFuelRecord(record: Omit<FuelRecord, 'id'>): Promise<FuelRecord> {
  if ((await getAppMode()) === 'offline') return addRecordOnPhone(record);
  return (await createNetRecord(record)) ?? { ...record, id: '' };
}

/** On the phone, each write waits for the disk, however small it is, so many trips are written at once. */
const ADDED_AT_ONCE = 200;

/** Adds trips in order and stops at the first failure. `onAdded` is called with the number stored so far. */
export async function addFuelRecords(
  records: readonly Omit<FuelRecord, 'id'>[],
  onAdded: (count: number) => void,
): Promise<void> {
  const isNetwork = (await getAppMode()) === 'network';
  for (let count = 0; count < records.length;) {
    const next = records.slice(count, count + (isNetwork ? 1 : ADDED_AT_ONCE));
    await (isNetwork ? createNetRecord(next[0]!) : addRecordsOnPhone(next));
    count += next.length;
    onAdded(count);
  }
}

export const updateFuelRecord = async (id: string, changes: Partial<FuelRecord>): Promise<void> =>
  (await getAppMode()) === 'network' ? updateNetRecord(id, changes) : updateRecordOnPhone(id, changes);

/** Deletes a trip. Throws if that fails, or if an administrator has to approve it first. */
export const deleteFuelRecord = async (id: string, operator?: string | null): Promise<void> =>
  (await getAppMode()) === 'network' ? deleteNetRecord(id) : deleteRecordOnPhone(id, operator);

/** Replaces all trips on the phone. Does nothing in the network edition. */
export async function saveFuelRecords(records: readonly FuelRecord[]): Promise<void> {
  if ((await getAppMode()) === 'offline') await putRecordsOnPhone(records);
}

/** Returns every change of every trip, latest first. Offered to features; none calls it. */
export async function getAllChangeHistory(): Promise<TripChange[]> {
  if ((await getAppMode()) === 'network') return (await readNetHistory()).entries;
  const records = await readRecordsOnPhone();
  return records
    .flatMap(({ id, change_history = [] }) => change_history.map((entry) => ({ ...entry, recordId: id })))
    .sort((a, b) => (a.timestamp < b.timestamp ? 1 : -1));
}

/** Returns the totals of these days' trips, at today's settings. Offered to features; none calls it. */
export async function getFuelSummary(start?: string, end?: string): Promise<FuelSummary> {
  const [records, settings] = await Promise.all([getFuelRecords(start, end), getFuelSettings()]);
  return summarizeFuel(records, settings);
}
