import { storeDatabase, type TableDefinition } from '@/core/storage/database';
import type { SqliteDatabase } from '@/platform/sqlite/types';

/**
 * The database of an older design. Nothing writes to it any more, but phones that have been in use for long
 * may still hold records in it, so it takes part in every wipe.
 */
const FILE = 'offline_crm.db';

const ID = 'TEXT PRIMARY KEY';
const LOCAL_TIME = "TEXT NOT NULL DEFAULT (datetime('now', 'localtime'))";
const text = (initial = '') => `TEXT NOT NULL DEFAULT '${initial}'`;

const index = (name: string, table: string, column: string) =>
  `CREATE INDEX IF NOT EXISTS ${name} ON ${table} (${column})`;

const TABLES: Record<string, TableDefinition> = {
  users: {
    columns: {
      id: ID,
      username: 'TEXT NOT NULL UNIQUE',
      password_hash: 'TEXT NOT NULL',
      password_salt: 'TEXT NOT NULL',
      display_name: 'TEXT NOT NULL',
      role: text('user'),
      security_question: 'TEXT',
      security_answer_hash: 'TEXT',
      created_at: LOCAL_TIME,
      updated_at: LOCAL_TIME,
    },
  },
  customers: {
    columns: {
      id: ID,
      company_name: 'TEXT NOT NULL',
      contact_person: text(),
      phone: text(),
      email: text(),
      address: text(),
      latitude: 'REAL',
      longitude: 'REAL',
      category: text('A'),
      status: text('active'),
      source: text(),
      notes: text(),
      next_follow_date: 'TEXT',
      created_by: 'TEXT NOT NULL',
      created_at: LOCAL_TIME,
      updated_at: LOCAL_TIME,
    },
    indexes: [
      index('idx_customers_status', 'customers', 'status'),
      index('idx_customers_category', 'customers', 'category'),
      index('idx_customers_phone', 'customers', 'phone'),
      index('idx_customers_next_follow', 'customers', 'next_follow_date'),
      index('idx_customers_created_by', 'customers', 'created_by'),
    ],
  },
  call_records: {
    columns: {
      id: ID,
      customer_id: 'TEXT',
      unknown_phone: text(),
      call_type: text('outgoing'),
      call_result: text('no_answer'),
      duration_seconds: 'INTEGER NOT NULL DEFAULT 0',
      notes: text(),
      follow_up_needed: 'INTEGER NOT NULL DEFAULT 0',
      next_follow_date: 'TEXT',
      created_by: 'TEXT NOT NULL',
      created_at: LOCAL_TIME,
    },
    indexes: [
      index('idx_call_records_customer', 'call_records', 'customer_id'),
      index('idx_call_records_time', 'call_records', 'created_at'),
      index('idx_call_records_created_by', 'call_records', 'created_by'),
    ],
  },
  check_in_records: {
    columns: {
      id: ID,
      customer_id: 'TEXT',
      check_type: text('visit'),
      latitude: 'REAL NOT NULL',
      longitude: 'REAL NOT NULL',
      address: text(),
      photo_uri: text(),
      notes: text(),
      check_time: LOCAL_TIME,
      created_by: 'TEXT NOT NULL',
    },
    indexes: [
      index('idx_checkin_time', 'check_in_records', 'check_time'),
      index('idx_checkin_customer', 'check_in_records', 'customer_id'),
      index('idx_checkin_created_by', 'check_in_records', 'created_by'),
    ],
  },
  driving_records: {
    columns: {
      id: ID,
      customer_id: 'TEXT',
      start_time: 'TEXT NOT NULL',
      end_time: 'TEXT',
      start_latitude: 'REAL',
      start_longitude: 'REAL',
      end_latitude: 'REAL',
      end_longitude: 'REAL',
      start_address: text(),
      end_address: text(),
      distance: 'REAL NOT NULL DEFAULT 0',
      duration: 'INTEGER NOT NULL DEFAULT 0',
      purpose: text(),
      track_data: text('[]'),
      status: text('ongoing'),
      notes: text(),
      photo_uri: text(),
      created_by: 'TEXT NOT NULL',
      created_at: LOCAL_TIME,
    },
    indexes: [
      index('idx_driving_status', 'driving_records', 'status'),
      index('idx_driving_start_time', 'driving_records', 'start_time'),
      index('idx_driving_customer', 'driving_records', 'customer_id'),
      index('idx_driving_created_by', 'driving_records', 'created_by'),
    ],
  },
  follow_up_reminders: {
    columns: {
      id: ID,
      customer_id: 'TEXT NOT NULL',
      reminder_time: 'TEXT NOT NULL',
      reminder_type: text('follow_up'),
      notes: text(),
      is_completed: 'INTEGER NOT NULL DEFAULT 0',
      created_by: 'TEXT NOT NULL',
      created_at: LOCAL_TIME,
    },
    indexes: [
      index('idx_reminders_time', 'follow_up_reminders', 'reminder_time'),
      index('idx_reminders_completed', 'follow_up_reminders', 'is_completed'),
      index('idx_reminders_customer', 'follow_up_reminders', 'customer_id'),
    ],
  },
  /** Exactly one row. Its key and password stay empty: secrets belong in the secure store. */
  server_config: {
    columns: {
      id: 'INTEGER PRIMARY KEY CHECK (id = 1)',
      server_url: text(),
      api_key: text(),
      domain: text(),
      db_host: text(),
      db_port: text(),
      db_name: text(),
      db_user: text(),
      db_password: text(),
      connection_mode: text('offline'),
      updated_at: LOCAL_TIME,
    },
  },
};

const file = storeDatabase(FILE, {});

/** Opens the file as it is. On a new phone it has no tables. */
export const getDB = (): Promise<SqliteDatabase> => file.open();

/** Makes what is missing of the tables. Offered to features; none calls it. */
export async function initDatabase(): Promise<void> {
  const database = await storeDatabase(FILE, TABLES).open();
  await database.run('INSERT OR IGNORE INTO server_config (id) VALUES (1)');
}
