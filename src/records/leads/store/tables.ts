import { storeDatabase } from '@/core/storage/database';
import type { SqliteDatabase, SqlRunner } from '@/platform/sqlite/types';
import { type LeadFieldName, leadFields } from '@/records/base/leadFields';

/** Columns whose declaration doesn't follow from the kind of field. */
const DECLARATIONS: Partial<Record<LeadFieldName, string>> = {
  customer_name: 'TEXT NOT NULL',
  phone: 'TEXT NOT NULL',
  created_at: 'TEXT NOT NULL',
  updated_at: 'TEXT NOT NULL',
  // `entry_status` has no default: older rows take their `market_status`.
  market_status: "TEXT DEFAULT '未入市'",
  customer_status: "TEXT DEFAULT '待跟进'",
  status: "TEXT DEFAULT '未联系'",
  price_mode: "TEXT DEFAULT '固定价'",
  electricity_usage: 'REAL',
};

const columnOf = (name: LeadFieldName, kind?: string) =>
  DECLARATIONS[name] ?? (kind === 'amount' || kind === 'position' ? 'REAL' : 'TEXT');

/** Columns of the table of leads. The follow-ups of older versions are in the same file. */
export const LEAD_COLUMNS: Readonly<Record<string, string>> = {
  id: 'TEXT PRIMARY KEY',
  ...Object.fromEntries(
    leadFields
      .filter(([, { isOnlyOnBackend }]) => !isOnlyOnBackend)
      .map(([name, { kind }]) => [name, columnOf(name, kind)]),
  ),
  /** JSON text; see `fieldTimes.ts`. */
  field_times: 'TEXT',
};

const FOLLOWUP_COLUMNS = {
  id: 'TEXT PRIMARY KEY',
  customer_id: 'TEXT NOT NULL REFERENCES outcall_customers (id)',
  contact_type: 'TEXT NOT NULL',
  contact_time: 'TEXT NOT NULL',
  notes: 'TEXT',
  next_contact_time: 'TEXT',
  created_at: 'TEXT NOT NULL',
  followup_type: 'TEXT',
  contact_status: 'TEXT',
  content: 'TEXT',
  next_action: 'TEXT',
  created_by: 'TEXT',
};

const index = (table: string, column: string) =>
  `CREATE INDEX IF NOT EXISTS idx_${table}_${column} ON ${table} (${column})`;

/** Fills in what older rows lack: both fields of a pair, and the statuses. */
const MENDS = [
  `UPDATE outcall_customers SET entry_status = market_status
   WHERE coalesce(entry_status, '') = '' AND coalesce(market_status, '') <> ''`,
  "UPDATE outcall_customers SET customer_status = '待跟进' WHERE coalesce(customer_status, '') = ''",
  `UPDATE outcall_customers SET name = customer_name
   WHERE coalesce(name, '') = '' AND coalesce(customer_name, '') <> ''`,
  `UPDATE outcall_customers SET customer_name = name
   WHERE coalesce(customer_name, '') = '' AND coalesce(name, '') <> ''`,
  "UPDATE outcall_customers SET entry_status = '未入市' WHERE coalesce(entry_status, '') = ''",
];

async function mendLeads(database: SqliteDatabase): Promise<void> {
  for (const statement of MENDS) await database.run(statement).catch(() => undefined);
}

/** Removes the sample leads that older versions added to empty lists. */
async function removeDemonstration(database: SqliteDatabase): Promise<void> {
  try {
    const found = await database.all("SELECT id FROM outcall_customers WHERE id LIKE 'test-%' LIMIT 1");
    if (found.length === 0) return;
    await database.run("DELETE FROM outcall_followup_records WHERE customer_id LIKE 'test-%'");
    await database.run("DELETE FROM outcall_customers WHERE id LIKE 'test-%'");
  } catch (error) {
    console.warn('[localOutcall] 测试假数据清理跳过:', error);
  }
}

const database = storeDatabase(
  'local_outcall.db',
  {
    outcall_customers: {
      columns: LEAD_COLUMNS,
      indexes: [index('outcall_customers', 'customer_name'), index('outcall_customers', 'contact_person')],
    },
    outcall_followup_records: {
      columns: FOLLOWUP_COLUMNS,
      indexes: [index('outcall_followup_records', 'customer_id')],
    },
  },
  {
    timeoutText: 'Database open timeout',
    mendRows: async (opened) => {
      await mendLeads(opened);
      await removeDemonstration(opened);
    },
  },
);

async function openLeads(): Promise<SqliteDatabase> {
  try {
    return await database.open();
  } catch (error) {
    console.error('[localOutcall] Failed to open database:', error);
    throw error;
  }
}

/** Offered to features; none calls it. */
export const initOutcallTable = async (): Promise<void> => mendLeads(await openLeads());

/** Runs statements on these tables. Errors are logged and rethrown. */
export async function inLeadTables<Result>(
  work: (database: SqliteDatabase) => Promise<Result>,
): Promise<Result> {
  const opened = await openLeads();
  try {
    return await work(opened);
  } catch (error) {
    console.error('[Operation error]', error);
    throw error;
  }
}

/** Runs the work in a transaction. */
export const changeLeadTables = <Result>(work: (runner: SqlRunner) => Promise<Result>): Promise<Result> =>
  inLeadTables((opened) => opened.transaction(work));
