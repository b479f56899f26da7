import { apiFetch } from '@/core/backend/apiClient';
import { readEnvelope } from '@/core/backend/envelope';
import { DAY_MS } from '@/core/lib/dateKeys';
import { currentAccount } from '@/core/session/account';
import { registerMemoryCache } from '@/core/storage/memoryCaches';
import { answerOrLast, changeAnswers } from '@/records/base/answers/lastAnswers';
import { definedFields } from '@/records/base/fields';
import { acceptedData, isUnanswered, query, RefusedError, requestOptions } from '@/records/base/requests';
import { timeOf } from '@/records/base/times';
import { idOnBackend } from '@/records/customers';

import { forgetOwnEvent, keepOwnEvent, withOwnEvents } from './reminderEvents';
import { type NetReminder, normNetReminder, type Reminder, reminderTime } from './reminderTypes';

/** Backend requests for reminders. */

const REMINDERS = '/api/v1/reminders';
/** Prefix of the names under which the backend's answers are remembered. */
const ANSWER_PREFIX = 'reminders';
const reminderPath = (id: string) => `${REMINDERS}/${encodeURIComponent(id)}`;

async function ask(asked: string): Promise<NetReminder[]> {
  const answer = await apiFetch(`${REMINDERS}?${asked}`);
  const { code, msg, data } = await readEnvelope<{ reminders?: NetReminder[] }>(answer);
  if (code !== 200) throw new RefusedError(msg || `HTTP ${answer.status}`, answer.status);
  return data?.reminders ?? [];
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

function fromBackend(reminders: readonly NetReminder[]): Promise<Reminder[]> {
  seen ??= new Set();
  for (const { id } of reminders) seen.add(id);
  return withOwnEvents(reminders.map(normNetReminder));
}

export const readOnBackend = async (status?: string): Promise<Reminder[]> =>
  fromBackend(await ask(query({ status })));

/**
 * Reads reminders for display. `isWhole` is false when the backend hasn't answered and the result is its last
 * known answer.
 */
export async function readShownOnBackend(period?: string, status?: string) {
  const asked = query({ period, status });
  const { value, isAnswered } = await answerOrLast(`${ANSWER_PREFIX} ${asked}`, () => ask(asked));
  return { reminders: await fromBackend(value), isWhole: isAnswered };
}

const changeKnown = (change: (reminders: NetReminder[]) => NetReminder[]) =>
  changeAnswers(ANSWER_PREFIX, change);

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

interface SentReminder {
  reminder_time: string;
  customer_id: string | null;
  content: string;
}

/** Creates a reminder only once: if an earlier answer was lost, the reminder is recognised by its values. */
async function create(body: SentReminder): Promise<{ id?: string } | undefined> {
  const text = JSON.stringify(body);
  const isNew = unansweredCreates.get(text);
  if (isNew) {
    const account = await currentAccount();
    const arrived = (await ask('')).find((net) => {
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

/** Returns the reminder with the backend's ids. */
export async function addOnBackend(reminder: Reminder): Promise<Reminder> {
  const customer_id = reminder.customer_id ? await idOnBackend(reminder.customer_id) : null;
  if (reminder.customer_id && !customer_id) {
    throw new Error('该客户尚未同步到服务器，请联网后再添加提醒');
  }
  const content = reminder.content || reminder.note || '';
  const data = await create({ reminder_time: reminderTime(reminder), customer_id, content });
  const stored = { ...reminder, customer_id, id: data?.id || reminder.id };
  seen?.add(stored.id);
  changeKnown((reminders) => [...reminders, { ...stored }]);
  return stored;
}

const noteChanged = (id: string, changes: NetReminder) =>
  changeKnown((reminders) =>
    reminders.map((reminder) => (reminder.id === id ? { ...reminder, ...definedFields(changes) } : reminder)),
  );

/** Changes a reminder. Its calendar fields are kept on this phone. */
export async function updateOnBackend(id: string, changes: Partial<Reminder>): Promise<void> {
  const { appointment_date, content, note, status } = changes;
  const reminder_time = appointment_date === undefined ? undefined : reminderTime(changes);
  const body = { reminder_time, content, note, status };
  const isOfCalendar = await keepOwnEvent(id, changes);
  if (isOfCalendar && Object.values(body).every((value) => value === undefined)) return;
  const path = reminderPath(id);
  const stored = await write<NetReminder>('updateLocalReminder', '更新预约失败', path, 'PUT', body);
  // The backend's answer also contains what colleagues have changed.
  noteChanged(id, { ...changes, reminder_time, ...stored });
}

export async function updateStatusOnBackend(id: string, status: string): Promise<void> {
  await write('updateLocalReminderStatus', '更新预约状态失败', reminderPath(id), 'PUT', { status });
  noteChanged(id, { status });
}

/** Deletes a reminder. Succeeds even if the backend no longer knows it. */
export async function deleteOnBackend(id: string): Promise<void> {
  await write('deleteLocalReminder', '删除预约失败', reminderPath(id), 'DELETE').catch((error: unknown) => {
    if (!(error instanceof RefusedError && error.status === 404)) throw error;
  });
  changeKnown((reminders) => reminders.filter((reminder) => reminder.id !== id));
  await forgetOwnEvent(id);
}
