import { makeId } from '@/core/lib/ids';
import { insertRows, readInPieces } from '@/core/storage/database';
import type { SqlValue } from '@/platform/sqlite/types';
import { numberOrNull, readStoredList } from '@/records/base/fields';
import { resolveOperatorName } from '@/records/base/operatorNames';

import { type FuelRecord, toVehicleType } from '../fuelTypes';
import { changeEntry, editEntry } from './history';
import { fuelDatabase, openFuel, RECORD_COLUMNS, type RecordColumn } from './tables';

/** Trips of the offline edition. Each contains its change history; deleting one leaves a copy. */

type Row = Record<RecordColumn, SqlValue> & { id: string };

/** Returns the fields that belong to business trips, as stored in a row. */
const businessTripColumns = (record: Partial<FuelRecord>) => ({
  business_trip: record.business_trip ? 1 : 0,
  highway_mileage: numberOrNull(record.highway_mileage),
  destination: record.destination || null,
  toll_fee: numberOrNull(record.toll_fee),
  toll_photos: record.toll_photos ? JSON.stringify(record.toll_photos) : null,
});

const rowOf = (record: FuelRecord, now = new Date().toISOString()) => ({
  id: record.id,
  record_date: record.record_date,
  driver_id: record.driver_id,
  driver_name: record.driver_name || null,
  vehicle_type: toVehicleType(record.vehicle_type),
  mileage: record.mileage,
  note: record.note || null,
  photo_uri: record.photo_uri || null,
  photo_local_uri: record.photo_local_uri || null,
  fuel_cost: record.fuel_cost || null,
  per_person_cost: record.per_person_cost || null,
  ...businessTripColumns(record),
  created_at: record.created_at || now,
  created_by: record.created_by || null,
  change_history: record.change_history ? JSON.stringify(record.change_history) : null,
});

/** Converts a row to a trip, even if its history is unreadable. */
const fromRow = (row: Row): FuelRecord =>
  ({
    ...row,
    change_history: readStoredList(row.change_history) ?? undefined,
    toll_photos: readStoredList(row.toll_photos) ?? [],
  }) as unknown as FuelRecord;

/** Returns the latest day first. The days only apply when both are given. */
export async function readRecordsOnPhone(start?: string, end?: string): Promise<FuelRecord[]> {
  const days = start && end ? [start, end] : [];
  return readInPieces(
    await openFuel(),
    {
      columns: Object.keys(RECORD_COLUMNS),
      rest: `FROM fuel_records ${days.length > 0 ? 'WHERE record_date BETWEEN ? AND ?' : ''}
        ORDER BY record_date DESC, created_at DESC`,
    },
    days,
    fromRow,
  );
}

async function newRecord(record: Omit<FuelRecord, 'id'>): Promise<FuelRecord> {
  const user = await resolveOperatorName(record.created_by);
  const created = changeEntry('create', user, '创建记录');
  return {
    ...record,
    id: makeId('record', 9),
    created_at: created.timestamp,
    created_by: user,
    change_history: record.change_history ?? [created],
  };
}

export async function addRecordOnPhone(record: Omit<FuelRecord, 'id'>): Promise<FuelRecord> {
  const added = await newRecord(record);
  await insertRows(await openFuel(), 'fuel_records', [rowOf(added)]);
  return added;
}

/** Adds all trips or none. */
export async function addRecordsOnPhone(records: readonly Omit<FuelRecord, 'id'>[]): Promise<void> {
  const rows = (await Promise.all(records.map(newRecord))).map((record) => rowOf(record));
  await (await openFuel()).transaction((runner) => insertRows(runner, 'fuel_records', rows));
}

/**
 * Undefined fields aren't changed. Null has no effect either, except that it clears the fields of a business
 * trip.
 */
function changedRow(stored: Row, changes: Partial<FuelRecord>): Row {
  const kept = (name: RecordColumn & keyof FuelRecord) => (changes[name] as SqlValue) ?? stored[name];
  const businessTrip = Object.entries(businessTripColumns(changes)).filter(
    ([name]) => changes[name as keyof FuelRecord] !== undefined,
  );
  return {
    ...stored,
    record_date: kept('record_date'),
    driver_id: kept('driver_id'),
    driver_name: kept('driver_name'),
    vehicle_type: kept('vehicle_type') || 'fuel',
    mileage: kept('mileage'),
    note: kept('note'),
    photo_uri: kept('photo_uri'),
    photo_local_uri: kept('photo_local_uri'),
    fuel_cost: kept('fuel_cost'),
    per_person_cost: kept('per_person_cost'),
    ...Object.fromEntries(businessTrip),
  };
}

/** Does nothing when the id is unknown. */
export async function updateRecordOnPhone(id: string, changes: Partial<FuelRecord>): Promise<void> {
  const user = await resolveOperatorName(changes.updated_by);
  await (
    await openFuel()
  ).transaction(async (runner) => {
    const [stored] = await runner.all<Row>('SELECT * FROM fuel_records WHERE id = ?', [id]);
    if (!stored) return;
    const { id: _, created_at, created_by, updated_at, ...next } = changedRow(stored, changes);
    const history = [...(readStoredList(stored.change_history) ?? []), editEntry(user, stored, next)];
    const values = { ...next, updated_by: user, change_history: JSON.stringify(history) };
    const set = Object.keys(values).map((column) => `${column} = ?`);
    await runner.run(`UPDATE fuel_records SET ${set.join(', ')}, updated_at = datetime('now') WHERE id = ?`, [
      ...Object.values(values),
      id,
    ]);
  });
}

export async function deleteRecordOnPhone(id: string, operator?: string | null): Promise<void> {
  const user = await resolveOperatorName(operator);
  await (
    await openFuel()
  ).transaction(async (runner) => {
    const [stored] = await runner.all<Row>('SELECT * FROM fuel_records WHERE id = ?', [id]);
    if (!stored) return;
    const deletion = changeEntry('delete', user, '删除记录');
    const change_history = [...(readStoredList(stored.change_history) ?? []), deletion];
    const copy = {
      id,
      deleted_at: deletion.timestamp,
      deleted_by: user,
      record_json: JSON.stringify({ ...stored, change_history }),
    };
    await insertRows(runner, 'fuel_records_deleted', [copy], 'INSERT OR REPLACE');
    await runner.run('DELETE FROM fuel_records WHERE id = ?', [id]);
  });
}

export async function putRecordsOnPhone(records: readonly FuelRecord[]): Promise<void> {
  await openFuel();
  const now = new Date().toISOString();
  const rows = records.map((record) => ({
    ...rowOf(record, now),
    // The time in SQLite's format.
    updated_at: record.updated_at || now.slice(0, 19).replace('T', ' '),
    updated_by: record.updated_by || null,
  }));
  await fuelDatabase.replaceAll('fuel_records', rows, 'INSERT OR REPLACE');
}
