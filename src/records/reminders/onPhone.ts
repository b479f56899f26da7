import { todayKey } from '@/core/lib/dateKeys';
import { insertRows, storeDatabase } from '@/core/storage/database';
import type { SqlValue } from '@/platform/sqlite/types';
import { timesAfterChange } from '@/records/base/fieldTimes';

import { periodWindow } from './periods';
import { isCompleted, type Reminder } from './reminderTypes';

/** The phone's table of reminders. Only the offline edition uses it, but wipes empty it in either edition. */

const COLUMNS = {
  id: 'TEXT PRIMARY KEY',
  reminder_time: 'TEXT NOT NULL',
  appointment_date: 'TEXT NOT NULL',
  appointment_time: 'TEXT NOT NULL',
  customer_id: 'TEXT',
  customer_name: 'TEXT',
  contact_name: 'TEXT',
  phone: 'TEXT',
  address: 'TEXT',
  content: 'TEXT NOT NULL',
  note: 'TEXT',
  status: "TEXT NOT NULL DEFAULT 'pending'",
  effective_status: "TEXT NOT NULL DEFAULT 'active'",
  calendar_event_id: 'TEXT',
  calendar_sync_status: "TEXT NOT NULL DEFAULT 'not_synced'",
  created_at: 'TEXT NOT NULL',
  updated_at: 'TEXT',
  created_by: 'TEXT',
  /** JSON text; see `fieldTimes.ts`. */
  field_times: 'TEXT',
} as const;
type Column = keyof typeof COLUMNS;
const columns = Object.keys(COLUMNS) as Column[];
/** Columns that an update may change. */
const CHANGEABLE = columns.slice(columns.indexOf('reminder_time'), columns.indexOf('created_at'));

const database = storeDatabase('app.db', { reminders: { columns: COLUMNS } });

export async function initReminderTables(): Promise<void> {
  await database.open();
}

function periodCondition(period: string | undefined): [sql: string, ...values: string[]] | null {
  const window = periodWindow(period);
  return window && ['appointment_date >= ? AND appointment_date < ?', window.from, window.until];
}

function statusCondition(status: string | undefined): [sql: string, ...values: string[]] | null {
  if (!status || status === 'all') return null;
  if (status === 'expired') return ["effective_status = 'expired'"];
  if (status === 'completed') return ["(status = 'completed' OR effective_status = 'completed')"];
  return ['status = ?', status];
}

export async function readRemindersOnPhone(period?: string, status?: string): Promise<Reminder[]> {
  const conditions = [statusCondition(status), periodCondition(period)].filter((one) => one !== null);
  const where = conditions.length > 0 ? `WHERE ${conditions.map(([sql]) => sql).join(' AND ')}` : '';
  return (await database.open()).all<Reminder>(
    `SELECT * FROM reminders ${where} ORDER BY appointment_date, appointment_time`,
    conditions.flatMap(([, ...values]) => values),
  );
}

const OPTIONAL = columns.filter((column) => !COLUMNS[column].includes('NOT NULL'));

/** Stores empty optional values as null. */
const rowOf = (reminder: Reminder): Record<Column, SqlValue> =>
  Object.fromEntries(
    columns.map((column) => [
      column,
      OPTIONAL.includes(column) ? reminder[column] || null : (reminder[column] ?? null),
    ]),
  ) as Record<Column, SqlValue>;

export const addOnPhone = async (reminder: Reminder): Promise<void> =>
  insertRows(await database.open(), 'reminders', [
    rowOf({ ...reminder, updated_at: null, created_by: null }),
  ]);

const restoredRow = (reminder: Reminder) =>
  rowOf({
    ...reminder,
    calendar_sync_status: reminder.calendar_sync_status || 'not_synced',
    updated_at: reminder.updated_at || reminder.created_at,
  });

export const addRestoredOnPhone = async (reminders: readonly Reminder[]): Promise<void> =>
  insertRows(await database.open(), 'reminders', reminders.map(restoredRow), 'INSERT OR REPLACE');

export const replaceOnPhone = (reminders: readonly Reminder[]): Promise<void> =>
  database.replaceAll('reminders', reminders.map(restoredRow), 'INSERT OR REPLACE');

/** Columns that always change together. */
const MOMENT: readonly Column[] = ['reminder_time', 'appointment_date', 'appointment_time'];

const changeOnPhone = async (id: string, change: (stored: Reminder) => Reminder): Promise<void> =>
  (await database.open()).transaction(async (runner) => {
    const [stored] = await runner.all<Reminder>('SELECT * FROM reminders WHERE id = ?', [id]);
    if (!stored) return;
    const next = change(stored);
    const changed = CHANGEABLE.filter((column) => (next[column] ?? null) !== stored[column]);
    const names = changed.some((column) => MOMENT.includes(column)) ? [...changed, ...MOMENT] : changed;
    await runner.run(
      `UPDATE reminders SET ${CHANGEABLE.map((column) => `${column} = ?`).join(', ')}, field_times = ?,
       updated_at = datetime('now') WHERE id = ?`,
      [
        ...CHANGEABLE.map((column) => next[column] ?? null),
        JSON.stringify(timesAfterChange({ ...stored }, names)),
        id,
      ],
    );
  });

/** Fields that are null or undefined aren't changed, and an unknown id is ignored. */
export const updateOnPhone = (id: string, changes: Partial<Reminder>): Promise<void> =>
  changeOnPhone(id, (stored) => {
    const given = Object.entries(changes).filter(([, value]) => value != null);
    const next: Reminder = { ...stored, ...Object.fromEntries(given) };
    // Moved to today or later, it must be announced again.
    if (!isCompleted(next) && changes.appointment_date && next.appointment_date >= todayKey()) {
      next.effective_status = 'active';
    }
    return next;
  });

/** A reopened reminder counts as active until `expireOnPhone` checks its day. */
export const updateStatusOnPhone = (id: string, status: string): Promise<void> =>
  changeOnPhone(id, (stored) => ({
    ...stored,
    status,
    effective_status: status === 'completed' ? status : 'active',
  }));

/** Marks open reminders from before this day as expired. */
export async function expireOnPhone(dayKey: string): Promise<void> {
  await (
    await database.open()
  ).run(
    `UPDATE reminders SET effective_status = 'expired'
     WHERE appointment_date < ? AND status <> 'completed' AND effective_status <> 'completed'`,
    [dayKey],
  );
}

/**
 * Moves a customer's reminders to another one and returns them as they were. `updated_at` isn't changed, since
 * it tells which follow-up a completed reminder has settled.
 */
export const moveRemindersOnPhone = async (
  fromId: string,
  to: { id: string; name: string },
): Promise<Reminder[]> =>
  (await database.open()).transaction(async (runner) => {
    const moving = await runner.all<Reminder>('SELECT * FROM reminders WHERE customer_id = ?', [fromId]);
    for (const reminder of moving) {
      const times = timesAfterChange({ ...reminder }, ['customer_id', 'customer_name']);
      await runner.run(
        'UPDATE reminders SET customer_id = ?, customer_name = ?, field_times = ? WHERE id = ?',
        [to.id, to.name, JSON.stringify(times), reminder.id],
      );
    }
    return moving;
  });

/** Passes the ids as a single value, because SQLite limits the number of parameters. */
export async function deleteRemindersOnPhone(ids: readonly string[]): Promise<void> {
  const among = 'IN (SELECT value FROM json_each(?))';
  await (await database.open()).run(`DELETE FROM reminders WHERE id ${among}`, [JSON.stringify(ids)]);
}

export const clearRemindersOnPhone = (): Promise<void> => database.replaceAll('reminders', []);
