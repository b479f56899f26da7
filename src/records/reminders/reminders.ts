import { apiFetch } from '@/core/backend/apiClient';
import { readEnvelope } from '@/core/backend/envelope';
import { DAY_MS, todayKey } from '@/core/lib/dateKeys';
import { makeId } from '@/core/lib/ids';
import { currentAccount } from '@/core/session/account';
import { getAppModeOr } from '@/core/session/connectionMode';
import { insertRows, storeDatabase } from '@/core/storage/database';
import { registerMemoryCache } from '@/core/storage/memoryCaches';
import type { SqlValue } from '@/platform/sqlite/types';
import { definedFields } from '@/records/base/fields';
import { timesAfterChange } from '@/records/base/fieldTimes';
import { answerOrLast, changeAnswers } from '@/records/base/answers/lastAnswers';
import { acceptedData, isUnanswered, query, RefusedError, requestOptions } from '@/records/base/requests';
import { timeOf } from '@/records/base/times';
import { idOnBackend } from '@/records/customers';

import { periodWindow } from './periods';
import { forgetOwnEvent, keepOwnEvent, withOwnEvents } from './reminderEvents';
import {
  isCompleted,
  type NetReminder,
  type NewReminder,
  normNetReminder,
  type Reminder,
  reminderTime,
} from './reminderTypes';

/** Appointments with customers: offline in the phone's own table, in the network edition on the backend. */
export {
  appointmentMoment,
  isCompleted,
  type NewReminder,
  normNetReminder,
  type Reminder,
} from './reminderTypes';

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
  /** See `fieldTimes.ts`; JSON. */
  field_times: 'TEXT',
} as const;
type Column = keyof typeof COLUMNS;
const columns = Object.keys(COLUMNS) as Column[];
/** Columns that an update may change. */
const CHANGEABLE = columns.slice(columns.indexOf('reminder_time'), columns.indexOf('created_at'));

const database = storeDatabase('app.db', { reminders: { columns: COLUMNS } });

const REMINDERS = '/api/v1/reminders';
/** Prefix of the names under which the backend's answers are remembered. */
const ANSWER_PREFIX = 'reminders';
const reminderPath = (id: string) => `${REMINDERS}/${encodeURIComponent(id)}`;

export async function initReminderTables(): Promise<void> {
  await database.open();
}

/** Logs and rethrows errors. */
async function write<Data>(
  operation: string,
  failure: string,
  path: string,
  ...request: Parameters<typeof requestOptions>
): Promise<Data | undefined> {
  try {
    return await acceptedData<Data>(await apiFetch(path, requestOptions(...request)), failure);
  } catch (error) {
    console.error(`[${operation}]`, error);
    throw error;
  }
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

async function listOnPhone(period?: string, status?: string): Promise<Reminder[]> {
  const conditions = [statusCondition(status), periodCondition(period)].filter((one) => one !== null);
  const where = conditions.length > 0 ? `WHERE ${conditions.map(([sql]) => sql).join(' AND ')}` : '';
  return (await database.open()).all<Reminder>(
    `SELECT * FROM reminders ${where} ORDER BY appointment_date, appointment_time`,
    conditions.flatMap(([, ...values]) => values),
  );
}

async function askBackend(asked: string): Promise<NetReminder[]> {
  const answer = await apiFetch(`${REMINDERS}?${asked}`);
  const { code, msg, data } = await readEnvelope<{ reminders?: NetReminder[] }>(answer);
  if (code !== 200) throw new RefusedError(msg || `HTTP ${answer.status}`, answer.status);
  return data?.reminders ?? [];
}

function fromBackend(reminders: readonly NetReminder[]): Promise<Reminder[]> {
  seen ??= new Set();
  for (const { id } of reminders) seen.add(id);
  return withOwnEvents(reminders.map(normNetReminder));
}

/** Ids of all reminders on the backend that this phone knows; null until they were read. */
let seen: Set<unknown> | null = null;
/**
 * Reminders whose creation got no answer. Before a retry, the backend is searched for them. Each value is a
 * test that tells the new reminder from an identical earlier one.
 */
const unansweredCreates = new Map<string, (reminder: Reminder) => boolean>();
registerMemoryCache(() => {
  seen = null;
  unansweredCreates.clear();
});

interface SentReminder {
  reminder_time: string;
  customer_id: string | null;
  content: string;
}

/** Creates a reminder only once: if an earlier answer was lost, the reminder is recognised by its values. */
async function createOnBackend(body: SentReminder): Promise<{ id?: string } | undefined> {
  const text = JSON.stringify(body);
  const isNew = unansweredCreates.get(text);
  if (isNew) {
    const account = await currentAccount();
    const arrived = (await askBackend('')).find((net) => {
      const reminder = normNetReminder(net);
      const { created_by, reminder_time, customer_id, content } = reminder;
      const isOwn = isNew(reminder) && String(created_by) === account;
      return isOwn && text === JSON.stringify({ reminder_time, customer_id: customer_id || null, content });
    });
    unansweredCreates.delete(text);
    if (arrived) return { id: arrived.id as string };
  }
  const [before, time] = [seen && new Set(seen), Date.now()];
  try {
    return await write<{ id?: string }>('addLocalReminder', '创建预约失败', REMINDERS, 'POST', body);
  } catch (error) {
    // If none were read yet, one from the last day is taken for it, since the clocks may differ by hours.
    const madeBy = ({ id, created_at }: Reminder) =>
      before ? !before.has(id) : timeOf(created_at) >= time - DAY_MS;
    if (isUnanswered(error)) unansweredCreates.set(text, madeBy);
    throw error;
  }
}

/**
 * Reads reminders for display. `isWhole` is false when the backend hasn't answered and the result is its last
 * known answer. Periods: "today", "tomorrow", "week", "month" or "expired"; statuses: "pending", "completed" or
 * "expired".
 */
export async function readReminderList(
  period?: string,
  status?: string,
): Promise<{ reminders: Reminder[]; isWhole: boolean }> {
  if ((await getAppModeOr('offline')) === 'offline')
    return { reminders: await listOnPhone(period, status), isWhole: true };
  const asked = query({ period, status });
  const { value, isAnswered } = await answerOrLast(`${ANSWER_PREFIX} ${asked}`, () => askBackend(asked));
  return { reminders: await fromBackend(value), isWhole: isAnswered };
}

/** For callers that don't report errors: in the network edition, returns an empty list on failure. */
export async function getLocalReminders(period?: string, status?: string): Promise<Reminder[]> {
  try {
    return (await readReminderList(period, status)).reminders;
  } catch (error) {
    if ((await getAppModeOr('offline')) === 'offline') throw error;
    console.warn('[getLocalReminders] network fallback error:', error);
    return [];
  }
}

/** Offered to features; none calls it. */
export const getReminders = (): Promise<Reminder[]> => getLocalReminders();

/** Returns the reminders with this status, or all. Throws when they can't be read. */
export const readRemindersOf = async (status?: string): Promise<Reminder[]> =>
  (await getAppModeOr('offline')) === 'network'
    ? fromBackend(await askBackend(query({ status })))
    : listOnPhone(undefined, status);

/** Returns all reminders of the edition, for backups and merges. Throws when they can't be read. */
export const readReminders = (): Promise<Reminder[]> => readRemindersOf();

/** Returns the stored reminder. */
export async function addLocalReminder(reminder: NewReminder): Promise<Reminder> {
  const added: Reminder = {
    ...reminder,
    id: makeId('reminder', 9),
    created_at: new Date().toISOString(),
  };
  if ((await getAppModeOr('offline')) === 'offline') {
    await insertRows(await database.open(), 'reminders', [
      rowOf({ ...added, updated_at: null, created_by: null }),
    ]);
    return added;
  }
  const customerId = reminder.customer_id ? await idOnBackend(reminder.customer_id) : null;
  if (reminder.customer_id && !customerId) {
    throw new Error('该客户尚未同步到服务器，请联网后再添加提醒');
  }
  const body = {
    reminder_time: reminderTime(reminder),
    customer_id: customerId,
    content: reminder.content || reminder.note || '',
  };
  const data = await createOnBackend(body);
  const stored = { ...added, customer_id: customerId, id: data?.id || added.id };
  seen?.add(stored.id);
  changeAnswers<NetReminder[]>(ANSWER_PREFIX, (reminders) => [...reminders, { ...stored }]);
  return stored;
}

const noteChanged = (id: string, changes: Partial<Reminder>) =>
  changeAnswers<NetReminder[]>(ANSWER_PREFIX, (reminders) =>
    reminders.map((reminder) => (reminder.id === id ? { ...reminder, ...definedFields(changes) } : reminder)),
  );

const OPTIONAL = columns.filter((column) => !COLUMNS[column].includes('NOT NULL'));

/** Stores empty optional values as null. */
const rowOf = (reminder: Reminder): Record<Column, SqlValue> =>
  Object.fromEntries(
    columns.map((column) => [
      column,
      OPTIONAL.includes(column) ? reminder[column] || null : (reminder[column] ?? null),
    ]),
  ) as Record<Column, SqlValue>;

/** Fields that are null or undefined aren't changed. Offline, an unknown id is ignored. */
export async function updateLocalReminder(id: string, changes: Partial<Reminder>): Promise<void> {
  if ((await getAppModeOr('offline')) === 'network') {
    const { appointment_date, content, note, status } = changes;
    const reminder_time = appointment_date === undefined ? undefined : reminderTime(changes);
    const body = { reminder_time, content, note, status };
    const isOfCalendar = await keepOwnEvent(id, changes);
    if (isOfCalendar && Object.values(body).every((value) => value === undefined)) return;
    await write('updateLocalReminder', '更新预约失败', reminderPath(id), 'PUT', body);
    noteChanged(id, { ...changes, reminder_time });
    return;
  }
  await changeOnPhone(id, (stored) => afterChange(stored, changes));
}

/** These always change together. */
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

function afterChange(stored: Reminder, changes: Partial<Reminder>): Reminder {
  const given = Object.entries(changes).filter(([, value]) => value != null);
  const next: Reminder = { ...stored, ...Object.fromEntries(given) };
  // Moved to today or later, it must be announced again.
  if (!isCompleted(next) && changes.appointment_date && next.appointment_date >= todayKey()) {
    next.effective_status = 'active';
  }
  return next;
}

/** On the phone, a reopened reminder counts as active until `updateExpiredReminders` checks its day. */
export async function updateLocalReminderStatus(id: string, status: string): Promise<void> {
  if ((await getAppModeOr('offline')) === 'network') {
    await write('updateLocalReminderStatus', '更新预约状态失败', reminderPath(id), 'PUT', { status });
    noteChanged(id, { status });
    return;
  }
  const effective_status = status === 'completed' ? status : 'active';
  await changeOnPhone(id, (stored) => ({ ...stored, status, effective_status }));
}

/** Also succeeds when the backend no longer knows the reminder. */
export async function deleteLocalReminder(id: string): Promise<void> {
  if ((await getAppModeOr('offline')) === 'offline') return deleteOnPhone([id]);
  await write('deleteLocalReminder', '删除预约失败', reminderPath(id), 'DELETE').catch((error: unknown) => {
    if (!(error instanceof RefusedError && error.status === 404)) throw error;
  });
  changeAnswers<NetReminder[]>(ANSWER_PREFIX, (reminders) =>
    reminders.filter((reminder) => reminder.id !== id),
  );
  await forgetOwnEvent(id);
}

export async function deleteLocalReminders(ids: readonly string[]): Promise<void> {
  if (ids.length === 0) return;
  if ((await getAppModeOr('offline')) === 'offline') return deleteOnPhone(ids);
  for (const id of ids) await deleteLocalReminder(id);
}

/** The ids are passed as a single value, because SQLite limits the number of parameters. */
async function deleteOnPhone(ids: readonly string[]): Promise<void> {
  const among = 'IN (SELECT value FROM json_each(?))';
  await (await database.open()).run(`DELETE FROM reminders WHERE id ${among}`, [JSON.stringify(ids)]);
}

/** Replaces all reminders on the phone. Does nothing in the network edition. */
export async function saveLocalReminders(reminders: readonly Reminder[]): Promise<void> {
  if ((await getAppModeOr('offline')) === 'network') return;
  await database.replaceAll('reminders', reminders.map(restoredRow), 'INSERT OR REPLACE');
}

/** Adds restored reminders to the existing ones. Does nothing in the network edition. */
export async function addRestoredReminders(reminders: readonly Reminder[]): Promise<void> {
  if ((await getAppModeOr('offline')) === 'network') return;
  await insertRows(await database.open(), 'reminders', reminders.map(restoredRow), 'INSERT OR REPLACE');
}

const restoredRow = (reminder: Reminder) =>
  rowOf({
    ...reminder,
    calendar_sync_status: reminder.calendar_sync_status || 'not_synced',
    updated_at: reminder.updated_at || reminder.created_at,
  });

export const saveReminders = saveLocalReminders;

/**
 * Marks open reminders from before this day as expired. Those of the backend are checked whenever they are
 * read.
 */
export async function updateExpiredReminders(dayKey: string): Promise<void> {
  if ((await getAppModeOr('offline')) === 'network') return;
  await (
    await database.open()
  ).run(
    `UPDATE reminders SET effective_status = 'expired'
     WHERE appointment_date < ? AND status <> 'completed' AND effective_status <> 'completed'`,
    [dayKey],
  );
}

/** This and the next two are for wipes and work on the phone's table in either edition. */
export const readRemindersOnPhone = (): Promise<Reminder[]> => listOnPhone();
export const deleteRemindersOnPhone = deleteOnPhone;
export const clearRemindersOnPhone = (): Promise<void> => database.replaceAll('reminders', []);
