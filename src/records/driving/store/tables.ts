import { storeDatabase } from '@/core/storage/database';
import type { SqliteDatabase } from '@/platform/sqlite/types';

import { DEFAULT_FUEL_SETTINGS } from '../fuelTypes';

/** Tables of the offline edition for trips, drivers and cost settings. */

const NOW = "TEXT DEFAULT (datetime('now'))";

export const RECORD_COLUMNS = {
  id: 'TEXT PRIMARY KEY',
  record_date: 'TEXT NOT NULL',
  driver_id: 'TEXT NOT NULL REFERENCES fuel_drivers (id)',
  driver_name: 'TEXT',
  vehicle_type: "TEXT NOT NULL DEFAULT 'fuel'",
  mileage: 'REAL NOT NULL',
  note: 'TEXT',
  photo_uri: 'TEXT',
  photo_local_uri: 'TEXT',
  fuel_cost: 'REAL',
  per_person_cost: 'REAL',
  created_at: NOW,
  updated_at: NOW,
  created_by: 'TEXT',
  updated_by: 'TEXT',
  change_history: 'TEXT',
  business_trip: 'INTEGER NOT NULL DEFAULT 0',
  highway_mileage: 'REAL',
  destination: 'TEXT',
  toll_fee: 'REAL',
  toll_photos: 'TEXT',
} as const;
export type RecordColumn = keyof typeof RECORD_COLUMNS;

const { id: _, ...settings } = DEFAULT_FUEL_SETTINGS;
export const SETTING_NAMES = Object.keys(settings) as (keyof typeof settings)[];

const settingColumns = Object.fromEntries(
  Object.entries(settings).map(([name, value]) => [
    name,
    `${name === 'split_count' ? 'INTEGER' : 'REAL'} NOT NULL DEFAULT ${value}`,
  ]),
);

export const fuelDatabase = storeDatabase(
  'fuel-cost.db',
  {
    fuel_settings: {
      columns: {
        id: 'INTEGER PRIMARY KEY AUTOINCREMENT',
        ...settingColumns,
        created_at: NOW,
        updated_at: NOW,
      },
    },
    fuel_drivers: { columns: { id: 'TEXT PRIMARY KEY', name: 'TEXT NOT NULL', created_at: NOW } },
    fuel_records: {
      columns: RECORD_COLUMNS,
      indexes: ['record_date', 'driver_id'].map(
        (column) => `CREATE INDEX IF NOT EXISTS idx_fuel_records_${column} ON fuel_records (${column})`,
      ),
    },
    fuel_records_deleted: {
      columns: {
        id: 'TEXT PRIMARY KEY',
        deleted_at: 'TEXT NOT NULL',
        deleted_by: 'TEXT',
        record_json: 'TEXT NOT NULL',
      },
    },
  },
  { openTimeoutMs: 5000, timeoutText: '数据库打开超时', mendRows: addMissingSettings },
);

/** Makes sure that the table has its one row of settings. */
export async function addMissingSettings(database: SqliteDatabase): Promise<void> {
  await database.run(
    'INSERT INTO fuel_settings (id) SELECT NULL WHERE NOT EXISTS (SELECT 1 FROM fuel_settings)',
  );
}

export async function openFuel(): Promise<SqliteDatabase> {
  try {
    return await fuelDatabase.open();
  } catch (error) {
    console.error('[localFuelCost] 数据库打开失败:', error);
    throw error;
  }
}
