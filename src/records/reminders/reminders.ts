import { apiFetch } from '@/core/backend/apiClient';
import { readEnvelope } from '@/core/backend/envelope';
import { DAY_MS, todayKey } from '@/core/lib/dateKeys';
import { makeId } from '@/core/lib/ids';
import { presentAccount } from '@/core/session/account';
import { getAppModeOr } from '@/core/session/connectionMode';
import { insertRows, storeDatabase } from '@/core/storage/database';
import { registerMemoryCache } from '@/core/storage/memoryCaches';
import type { SqlValue } from '@/platform/sqlite/types';
import { givenFields } from '@/records/base/fields';
import { timesAfterChange } from '@/records/base/fieldTimes';
import { answerOrLast, changeAnswers } from '@/records/base/answers/lastAnswers';
import { acceptedData, isUnanswered, query, RefusedError, sent } from '@/records/base/requests';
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

/** Appointments with customers, in both editions: in the phone's own table offline, else on the backend. */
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
/** Those that a change may name. */
const CHANGEABLE = columns.slice(columns.indexOf('reminder_time'), columns.indexOf('created_at'));

const database = storeDatabase('app.db', { reminders: { columns: COLUMNS } });

const REMINDERS = '/api/v1/reminders';
/** Of what is asked about them. */
const KIND = 'reminders';
const reminderPath = (id: string) => `${REMINDERS}/${encodeURIComponent(id)}`;

export async function initReminderTables(): Promise<void> {
  await database.open();
}

/** A failure is noted and reaches the caller. */
async function write<Data>(
  operation: string,
  failure: string,
  path: string,
  ...request: Parameters<typeof sent>
): Promise<Data | undefined> {
  try {
    return await acceptedData<Data>(await apiFetch(path, sent(...request)), failure);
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

/** Every reminder of the backend that this phone knows of; null until they were read. */
let seen: Set<unknown> | null = null;
/**
 * Reminders that were sent and found no answer: tried again, they are looked for first. Each has a test that tells it from an
 * equal one of before.
 */
const doubted = new Map<string, (reminder: Reminder) => boolean>();
registerMemoryCache(() => {
  seen = null;
  doubted.clear();
});

interface SentReminder {
  reminder_time: string;
  customer_id: string | null;
  content: string;
}

/** Makes it once: one whose answer was lost is known by all its values. */
async function createOnBackend(body: SentReminder): Promise<{ id?: string } | undefined> {
  const text = JSON.stringify(body);
  const isNew = doubted.get(text);
  if (isNew) {
    const account = await presentAccount();
    const arrived = (await askBackend('')).find((net) => {
      const reminder = normNetReminder(net);
      const { created_by, reminder_time, customer_id, content } = reminder;
      const isOwn = isNew(reminder) && String(created_by) === account;
      return isOwn && text === JSON.stringify({ reminder_time, customer_id: customer_id || null, content });
    });
    doubted.delete(text);
    if (arrived) return { id: arrived.id as string };
  }
  const [before, time] = [seen && new Set(seen), Date.now()];
  try {
    return await write<{ id?: string }>('addLocalReminder', '创建预约失败', REMINDERS, 'POST', body);
  } catch (error) {
    // Where none were read yet, one of the last day is taken for it: the clocks may differ by hours.
    const madeBy = ({ id, created_at }: Reminder) =>
      before ? !before.has(id) : timeOf(created_at) >= time - DAY_MS;
    if (isUnanswered(error)) doubted.set(text, madeBy);
    throw error;
  }
}

/**
 * For screens. `isWhole` is false while the backend has not answered: then they are those that it has answered before.
 * Periods: "today", "tomorrow", "week", "month" or "expired"; statuses: "pending", "completed" or "expired".
 */
export async function readReminderList(
  period?: string,
  status?: string,
): Promise<{ reminders: Reminder[]; isWhole: boolean }> {
  if ((await getAppModeOr('offline')) === 'offline')
    return { reminders: await listOnPhone(period, status), isWhole: true };
  const asked = query({ period, status });
  const { value, isAnswered } = await answerOrLast(`${KIND} ${asked}`, () => askBackend(asked));
  return { reminders: await fromBackend(value), isWhole: isAnswered };
}

/** The same where nothing is said of a failure: in the network edition empty when they cannot be read. */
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

/** Those of a status, or all, strictly: what cannot be read is an error. */
export const readRemindersOf = async (status?: string): Promise<Reminder[]> =>
  (await getAppModeOr('offline')) === 'network'
    ? fromBackend(await askBackend(query({ status })))
    : listOnPhone(undefined, status);

/** All of the edition's, strictly. For backups and merges. */
export const readReminders = (): Promise<Reminder[]> => readRemindersOf();

/** Answers the stored reminder. */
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
  changeAnswers<NetReminder[]>(KIND, (reminders) => [...reminders, { ...stored }]);
  return stored;
}

const noteChanged = (id: string, changes: Partial<Reminder>) =>
  changeAnswers<NetReminder[]>(KIND, (reminders) =>
    reminders.map((reminder) => (reminder.id === id ? { ...reminder, ...givenFields(changes) } : reminder)),
  );

const OPTIONAL = columns.filter((column) => !COLUMNS[column].includes('NOT NULL'));

/** Optional texts without a value are none. */
const rowOf = (reminder: Reminder): Record<Column, SqlValue> =>
  Object.fromEntries(
    columns.map((column) => [
      column,
      OPTIONAL.includes(column) ? reminder[column] || null : (reminder[column] ?? null),
    ]),
  ) as Record<Column, SqlValue>;

/** Fields without a value stay as they are. An id that is not stored changes nothing offline. */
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

/** They make sense only together. */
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
 * Answers the reminders of one customer, which are another's from now on. The time of their last change stays: it tells
 * which follow-up a completed one has settled.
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
  // Moved to a day that is still to come it is to be announced again.
  if (!isCompleted(next) && changes.appointment_date && next.appointment_date >= todayKey()) {
    next.effective_status = 'active';
  }
  return next;
}

/** Whether an open one has expired is found out by the next look at the days. */
export async function updateLocalReminderStatus(id: string, status: string): Promise<void> {
  if ((await getAppModeOr('offline')) === 'network') {
    await write('updateLocalReminderStatus', '更新预约状态失败', reminderPath(id), 'PUT', { status });
    noteChanged(id, { status });
    return;
  }
  const effective_status = status === 'completed' ? status : 'active';
  await changeOnPhone(id, (stored) => ({ ...stored, status, effective_status }));
}

/** Done, too, where the backend does not know it any more. */
export async function deleteLocalReminder(id: string): Promise<void> {
  if ((await getAppModeOr('offline')) === 'offline') return deleteOnPhone([id]);
  await write('deleteLocalReminder', '删除预约失败', reminderPath(id), 'DELETE').catch((error: unknown) => {
    if (!(error instanceof RefusedError && error.status === 404)) throw error;
  });
  changeAnswers<NetReminder[]>(KIND, (reminders) => reminders.filter((reminder) => reminder.id !== id));
  await forgetOwnEvent(id);
}

export async function deleteLocalReminders(ids: readonly string[]): Promise<void> {
  if (ids.length === 0) return;
  if ((await getAppModeOr('offline')) === 'offline') return deleteOnPhone(ids);
  for (const id of ids) await deleteLocalReminder(id);
}

/** The ids go as one value: a statement takes only so many. */
async function deleteOnPhone(ids: readonly string[]): Promise<void> {
  const among = 'IN (SELECT value FROM json_each(?))';
  await (await database.open()).run(`DELETE FROM reminders WHERE id ${among}`, [JSON.stringify(ids)]);
}

/** Replaces all reminders of the phone; the backend's are not replaced. */
export async function saveLocalReminders(reminders: readonly Reminder[]): Promise<void> {
  if ((await getAppModeOr('offline')) === 'network') return;
  await database.replaceAll('reminders', reminders.map(restoredRow), 'INSERT OR REPLACE');
}

/** The same among those that are there, which stay. */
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

/** Marks what was still open before this day. The backend's reminders are judged whenever they are read. */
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

/** For wipes, in either edition, as are the next two. */
export const readRemindersOnPhone = (): Promise<Reminder[]> => listOnPhone();
export const deleteRemindersOnPhone = deleteOnPhone;
export const clearRemindersOnPhone = (): Promise<void> => database.replaceAll('reminders', []);
