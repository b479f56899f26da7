import { insertRows, storeDatabase } from '@/core/storage/database';
import type { SqlRunner, SqlValue } from '@/platform/sqlite/types';
import { definedFields } from '@/records/base/fields';
import { resolveOperatorName } from '@/records/base/operatorNames';

/**
 * Trips with start, end and a history of changes, which only backups contain. The trips that users enter are
 * in `records/driving`. Backups read and replace these lists. The rest is offered to features; none calls it.
 */
export interface DrivingRecord {
  id: string;
  start_time: string;
  end_time?: string | null;
  distance?: number | null;
  duration?: number | null;
  purpose?: string | null;
  status?: string | null;
  start_latitude?: number | null;
  start_longitude?: number | null;
  photo_uri?: string | null;
  created_at?: string | null;
  created_by?: string | null;
  updated_at?: string | null;
  updated_by?: string | null;
  change_history?: DrivingChange[];
}

interface DrivingChange {
  timestamp: string;
  action: 'create' | 'edit';
  user: string;
  /** The changes in words. */
  changes: string;
  /** For an edit: the record before and after it, without the history. */
  before?: DrivingRecord;
  after?: DrivingRecord;
}

export interface DeletedDrivingRecord {
  id: string;
  deleted_at: string;
  deleted_by: string | null;
  record: DrivingRecord;
}

const TABLE = 'driving_records';
const DELETED = 'driving_records_deleted';

const database = storeDatabase(
  'driving_records.db',
  {
    [TABLE]: {
      columns: {
        id: 'TEXT PRIMARY KEY',
        start_time: 'TEXT NOT NULL',
        end_time: 'TEXT',
        distance: 'REAL DEFAULT 0',
        duration: 'INTEGER DEFAULT 0',
        purpose: "TEXT DEFAULT ''",
        status: "TEXT DEFAULT 'ongoing'",
        start_latitude: 'REAL DEFAULT 0',
        start_longitude: 'REAL DEFAULT 0',
        photo_uri: "TEXT DEFAULT ''",
        created_at: 'TEXT',
        created_by: 'TEXT',
        updated_at: 'TEXT',
        updated_by: 'TEXT',
        change_history: "TEXT DEFAULT '[]'",
      },
    },
    [DELETED]: {
      columns: {
        id: 'TEXT PRIMARY KEY',
        deleted_at: 'TEXT NOT NULL',
        deleted_by: 'TEXT',
        record_json: 'TEXT NOT NULL',
      },
    },
  },
  {
    noteFailure: (step, error) =>
      console.error(
        `[DrivingRecords] Failed to ${step === 'file' ? 'open SQLite DB' : 'init SQLite tables'}:`,
        error,
      ),
    // The store works without its indexes too.
    async mendRows(opened) {
      for (const column of ['start_time', 'created_by']) {
        const index = `CREATE INDEX IF NOT EXISTS idx_${TABLE}_${column} ON ${TABLE} (${column})`;
        await opened.exec(index).catch(() => undefined);
      }
    },
  },
);

type Row = Omit<DrivingRecord, 'change_history'> & { change_history: string | null };

const now = () => new Date().toISOString();

const rowOf = (record: DrivingRecord): Record<string, SqlValue> => ({
  id: record.id,
  start_time: record.start_time,
  end_time: record.end_time ?? null,
  distance: record.distance ?? 0,
  duration: record.duration ?? 0,
  purpose: record.purpose ?? '',
  status: record.status ?? 'ongoing',
  start_latitude: record.start_latitude ?? 0,
  start_longitude: record.start_longitude ?? 0,
  photo_uri: record.photo_uri ?? '',
  created_at: record.created_at ?? null,
  created_by: record.created_by ?? '',
  updated_at: record.updated_at ?? '',
  updated_by: record.updated_by ?? '',
  change_history: JSON.stringify(record.change_history ?? []),
});

const fromRow = (row: Row): DrivingRecord => ({
  ...row,
  change_history: JSON.parse(row.change_history || '[]') as DrivingChange[],
});

/** Returns the latest start first. */
export async function getDrivingRecords(): Promise<DrivingRecord[]> {
  const rows = await (await database.open()).all<Row>(`SELECT * FROM ${TABLE} ORDER BY start_time DESC`);
  return rows.map(fromRow);
}

/** Returns the latest deletion first. */
export async function getDeletedRecords(): Promise<DeletedDrivingRecord[]> {
  const rows = await (
    await database.open()
  ).all<Omit<DeletedDrivingRecord, 'record'> & { record_json: string }>(
    `SELECT * FROM ${DELETED} ORDER BY deleted_at DESC`,
  );
  return rows.map(({ record_json, ...row }) => ({
    ...row,
    record: JSON.parse(record_json) as DrivingRecord,
  }));
}

/** Replaces all of them, or none. */
export const saveDrivingRecords = (records: readonly DrivingRecord[]): Promise<void> =>
  database.replaceAll(TABLE, records.map(rowOf));

export const clearDeletedDrivingRecords = (): Promise<void> => database.replaceAll(DELETED, []);

export async function addDrivingRecord(record: DrivingRecord): Promise<DrivingRecord> {
  const timestamp = now();
  const user = await resolveOperatorName(record.created_by);
  const added: DrivingRecord = {
    ...record,
    created_at: record.created_at || timestamp,
    change_history: [{ timestamp, action: 'create', user, changes: '创建记录' }],
  };
  await insertRows(await database.open(), TABLE, [rowOf(added)]);
  return added;
}

const DESCRIBED: [field: keyof DrivingRecord, label: string, shown: (value: unknown) => unknown][] = [
  ['distance', '里程', String],
  ['duration', '时长', String],
  ['purpose', '用途', (value) => value || '无'],
  ['photo_uri', '照片', (value) => (value ? '有' : '无')],
  ['status', '状态', String],
];

const changeText = (before: DrivingRecord, after: DrivingRecord): string =>
  DESCRIBED.filter(([field]) => before[field] !== after[field])
    .map(([field, label, shown]) => `${label}: ${shown(before[field])} → ${shown(after[field])}`)
    .join(', ') || '修改记录';

/** Runs `work` with a stored record, or returns null if there is none with this id. */
async function withRecord(
  id: string,
  work: (stored: DrivingRecord, runner: SqlRunner) => Promise<DrivingRecord>,
): Promise<DrivingRecord | null> {
  return (await database.open()).transaction(async (runner) => {
    const [row] = await runner.all<Row>(`SELECT * FROM ${TABLE} WHERE id = ?`, [id]);
    return row ? work(fromRow(row), runner) : null;
  });
}

export async function updateDrivingRecord(
  id: string,
  changes: Partial<DrivingRecord>,
  operator?: string,
): Promise<DrivingRecord | null> {
  const user = await resolveOperatorName(operator);
  return withRecord(id, async ({ change_history = [], ...before }, runner) => {
    const { id: _, created_at, created_by, change_history: __, ...given } = definedFields(changes);
    const after = { ...before, ...given };
    const timestamp = now();
    const edited: DrivingRecord = {
      ...after,
      updated_at: timestamp,
      updated_by: operator || before.updated_by,
      change_history: [
        ...change_history,
        { timestamp, action: 'edit', user, before, after, changes: changeText(before, after) },
      ],
    };
    await insertRows(runner, TABLE, [rowOf(edited)], 'INSERT OR REPLACE');
    return edited;
  });
}

/** Deletes a record, keeps a copy among the deleted ones, and returns it. */
export async function deleteDrivingRecord(id: string, operator?: string): Promise<DrivingRecord | null> {
  const deleted_by = await resolveOperatorName(operator);
  return withRecord(id, async (record, runner) => {
    const copy = { id, deleted_at: now(), deleted_by, record_json: JSON.stringify(record) };
    await insertRows(runner, DELETED, [copy], 'INSERT OR REPLACE');
    await runner.run(`DELETE FROM ${TABLE} WHERE id = ?`, [id]);
    return record;
  });
}

export async function exportDrivingRecords() {
  const records = await getDrivingRecords();
  const deletedRecords = await getDeletedRecords();
  return { version: '1.0.0', exportDate: now(), records, deletedRecords };
}

/** Stops at the first record that fails; those before it stay written. */
export async function importDrivingRecords({ records }: { records: readonly DrivingRecord[] }) {
  const known = new Set((await getDrivingRecords()).map(({ id }) => id));
  const counts = { added: 0, updated: 0 };
  for (const record of records) {
    const isKnown = known.has(record.id);
    await (isKnown ? updateDrivingRecord(record.id, record, '导入') : addDrivingRecord(record));
    counts[isKnown ? 'updated' : 'added']++;
  }
  return counts;
}
