import { makeId } from '@/core/lib/ids';
import { getAppModeOr } from '@/core/session/connectionMode';

import {
  addOnBackend,
  deleteOnBackend,
  readOnBackend,
  readShownOnBackend,
  updateOnBackend,
  updateStatusOnBackend,
} from './onBackend';
import {
  addOnPhone,
  addRestoredOnPhone,
  deleteRemindersOnPhone,
  expireOnPhone,
  readRemindersOnPhone,
  replaceOnPhone,
  updateOnPhone,
  updateStatusOnPhone,
} from './onPhone';
import type { NewReminder, Reminder } from './reminderTypes';

/** Appointments with customers: offline in the phone's own table, in the network edition on the backend. */
export {
  appointmentMoment,
  isCompleted,
  type NewReminder,
  normNetReminder,
  type Reminder,
} from './reminderTypes';
export {
  clearRemindersOnPhone,
  deleteRemindersOnPhone,
  initReminderTables,
  moveRemindersOnPhone,
  readRemindersOnPhone,
} from './onPhone';

const isOffline = async (): Promise<boolean> => (await getAppModeOr('offline')) === 'offline';

/**
 * Reads reminders for display. `isWhole` is false when the backend hasn't answered and the result is its last
 * known answer. Periods: "today", "tomorrow", "week", "month" or "expired"; statuses: "pending", "completed" or
 * "expired".
 */
export const readReminderList = async (
  period?: string,
  status?: string,
): Promise<{ reminders: Reminder[]; isWhole: boolean }> =>
  (await isOffline())
    ? { reminders: await readRemindersOnPhone(period, status), isWhole: true }
    : readShownOnBackend(period, status);

/** Reads for callers that don't report errors: in the network edition, returns an empty list on failure. */
export async function getLocalReminders(period?: string, status?: string): Promise<Reminder[]> {
  try {
    return (await readReminderList(period, status)).reminders;
  } catch (error) {
    if (await isOffline()) throw error;
    console.warn('[getLocalReminders] network fallback error:', error);
    return [];
  }
}

/** Offered to features; none calls it. */
export const getReminders = (): Promise<Reminder[]> => getLocalReminders();

/** Returns the reminders with this status, or all. Throws when they can't be read. */
export const readRemindersOf = async (status?: string): Promise<Reminder[]> =>
  (await isOffline()) ? readRemindersOnPhone(undefined, status) : readOnBackend(status);

/** Returns all reminders of the edition, for backups and merges. Throws when they can't be read. */
export const readReminders = (): Promise<Reminder[]> => readRemindersOf();

/** Returns the stored reminder. */
export async function addLocalReminder(reminder: NewReminder): Promise<Reminder> {
  const added = { ...reminder, id: makeId('reminder', 9), created_at: new Date().toISOString() };
  if (!(await isOffline())) return addOnBackend(added);
  await addOnPhone(added);
  return added;
}

/** Fields that are null or undefined aren't changed. Offline, an unknown id is ignored. */
export const updateLocalReminder = async (id: string, changes: Partial<Reminder>): Promise<void> =>
  (await isOffline()) ? updateOnPhone(id, changes) : updateOnBackend(id, changes);

export const updateLocalReminderStatus = async (id: string, status: string): Promise<void> =>
  (await isOffline()) ? updateStatusOnPhone(id, status) : updateStatusOnBackend(id, status);

export const deleteLocalReminder = (id: string): Promise<void> => deleteLocalReminders([id]);

export async function deleteLocalReminders(ids: readonly string[]): Promise<void> {
  if (ids.length === 0) return;
  if (await isOffline()) return deleteRemindersOnPhone(ids);
  for (const id of ids) await deleteOnBackend(id);
}

/** Replaces all reminders on the phone. Does nothing in the network edition. */
export async function saveLocalReminders(reminders: readonly Reminder[]): Promise<void> {
  if (await isOffline()) await replaceOnPhone(reminders);
}

/** Adds restored reminders to the existing ones. Does nothing in the network edition. */
export async function addRestoredReminders(reminders: readonly Reminder[]): Promise<void> {
  if (await isOffline()) await addRestoredOnPhone(reminders);
}

export const saveReminders = saveLocalReminders;

/**
 * Marks open reminders from before this day as expired. Those of the backend are checked whenever they are
 * read.
 */
export async function updateExpiredReminders(dayKey: string): Promise<void> {
  if (await isOffline()) await expireOnPhone(dayKey);
}
