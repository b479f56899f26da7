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

export { readNetHistory };

/**
 * Driving costs in both editions: trips, the drivers, what trips are reckoned with, and on the phone the copies of
 * deleted trips.
 */
export * from './fuelEstimates';
export {
  getDeletedFuelRecords,
  getDeletedFuelRecords as getDeletedRecords,
  saveDeletedFuelRecords,
} from './store/deleted';
export {
  addFuelDriver,
  deleteFuelDriver,
  getFuelDrivers,
  readFuelDrivers,
  saveFuelDrivers,
  updateFuelDriver,
} from './store/drivers';
export {
  findFuelSettings,
  getFuelSettings,
  getFuelSettingsForMonth,
  resetFuelSettingsOnPhone,
  updateFuelSettings,
  upsertFuelMonthlySnapshot,
} from './store/settings';
export * from './fuelTypes';
export { clearDeletedOnPhone } from './store/deleted';
export { DeletionHeldError, isSentTrip } from './store/onBackend';
export { putDriversOnPhone } from './store/drivers';
export { putRecordsOnPhone } from './store/onPhone';

/** Strictly: what cannot be read is an error. For backups and merges. */
export const readFuelRecords = async (): Promise<FuelRecord[]> =>
  (await getAppMode()) === 'network' ? readNetRecords({}, { isStrict: true }) : readRecordsOnPhone();

/** The same for one day: a small answer also comes on a weak line. */
export const readFuelRecordsOf = async (day: string): Promise<FuelRecord[]> =>
  (await getAppMode()) === 'network'
    ? readNetRecords({ start: day, end: day }, { isStrict: true })
    : readRecordsOnPhone(day, day);

/** For display, latest day first; never fails. On the phone only both days together narrow the list. */
export async function getFuelRecords(start?: string, end?: string): Promise<FuelRecord[]> {
  try {
    if ((await getAppMode()) === 'network') return await readNetRecords({ start, end }, { isStrict: false });
    return await readRecordsOnPhone(start, end);
  } catch (error) {
    console.error('[getFuelRecords]', error);
    return [];
  }
}

/** Answers the stored trip. */
export async function addFuelRecord(record: Omit<FuelRecord, 'id'>): Promise<FuelRecord> {
  if ((await getAppMode()) === 'offline') return addRecordOnPhone(record);
  return (await createNetRecord(record)) ?? { ...record, id: '' };
}

/** The phone waits for its disk with each write, however little is written. */
const ADDED_AT_ONCE = 200;

/** In their order, up to the first failure. `onAdded` hears each time how many are stored so far. */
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

/** Fails also when an administrator has to agree first. */
export const deleteFuelRecord = async (id: string, operator?: string | null): Promise<void> =>
  (await getAppMode()) === 'network' ? deleteNetRecord(id) : deleteRecordOnPhone(id, operator);

/** Replaces all trips of the phone; the backend's are not replaced. */
export async function saveFuelRecords(records: readonly FuelRecord[]): Promise<void> {
  if ((await getAppMode()) === 'offline') await putRecordsOnPhone(records);
}

/** Every change of every trip, latest first. Offered to features; none calls it. */
export async function getAllChangeHistory(): Promise<TripChange[]> {
  if ((await getAppMode()) === 'network') return (await readNetHistory()).entries;
  const records = await readRecordsOnPhone();
  return records
    .flatMap(({ id, change_history = [] }) => change_history.map((entry) => ({ ...entry, recordId: id })))
    .sort((a, b) => (a.timestamp < b.timestamp ? 1 : -1));
}

/** The trips of these days together, at today's settings. Offered to features; none calls it. */
export async function getFuelSummary(start?: string, end?: string): Promise<FuelSummary> {
  const [records, settings] = await Promise.all([getFuelRecords(start, end), getFuelSettings()]);
  return summarizeFuel(records, settings);
}
