import { getAppMode } from '@/core/session/connectionMode';
import { insertRows } from '@/core/storage/database';
import { readStoredList } from '@/records/base/fields';
import { normalizeOperatorName } from '@/records/base/operatorNames';

import type { DeletedFuelRecord } from '../fuelTypes';
import { fuelDatabase, openFuel } from './tables';

/** Copies of trips that were deleted in the offline edition. They are only removed when the phone is wiped. */

interface Row {
  id: string;
  deleted_at: string;
  deleted_by: string | null;
  record_json: string;
}

function parseRecord(text: string): Partial<DeletedFuelRecord> {
  try {
    const record = JSON.parse(text) as Partial<DeletedFuelRecord> | null;
    // The copy is a row of the table, in which lists are stored as text.
    const photos: unknown = record?.toll_photos;
    return typeof photos === 'string'
      ? { ...record, toll_photos: (readStoredList(photos) ?? []) as string[] }
      : { ...record };
  } catch {
    return {};
  }
}

/** Returns the latest deletion first; nothing in the network edition. */
export async function getDeletedFuelRecords(): Promise<DeletedFuelRecord[]> {
  if ((await getAppMode()) === 'network') return [];
  const rows = await (
    await openFuel()
  ).all<Row>('SELECT * FROM fuel_records_deleted ORDER BY deleted_at DESC');
  return rows.map(({ id, deleted_at, deleted_by, record_json }) => ({
    ...parseRecord(record_json),
    id,
    deleted_at,
    deleted_by: normalizeOperatorName(deleted_by),
  }));
}

/** Adds copies or replaces those with the same id; others stay. */
export async function saveDeletedFuelRecords(records?: readonly DeletedFuelRecord[] | null): Promise<void> {
  if (!records?.length || (await getAppMode()) === 'network') return;
  const rows = records.map(({ deleted_at, deleted_by, ...record }) => ({
    id: String(record.id),
    deleted_at: deleted_at || new Date().toISOString(),
    deleted_by: deleted_by || null,
    record_json: JSON.stringify(record),
  }));
  await (
    await openFuel()
  ).transaction((runner) => insertRows(runner, 'fuel_records_deleted', rows, 'INSERT OR REPLACE'));
}

export const clearDeletedOnPhone = (): Promise<void> => fuelDatabase.replaceAll('fuel_records_deleted', []);
