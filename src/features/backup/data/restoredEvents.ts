import { getAppMode } from '@/core/session/connectionMode';
import {
  type CalendarEventInput,
  eventOf,
  followUpEventOf,
  requestCalendarPermission,
  restoreCalendarEvent,
} from '@/features/reminders';
import { type Fields, trimmedText } from '@/records/base/fields';
import { readAllVisitsCached, readLocalCustomersRaw } from '@/records/customers';
import {
  eventStart,
  followUpStates,
  followUpTime,
  getCalendarSyncMap,
  isCompleted,
  isSynced,
  markCalendarSynced,
  readReminders,
  updateLocalReminder,
} from '@/records/reminders';

import { type BackupData, listOf } from './backupData';
import { followUpOf, momentOf } from './calendar';

/** Restores calendar events after a backup was imported, also on another phone. */

const isToCome = (day: unknown, time: unknown): boolean =>
  Number(eventStart(trimmedText(day).slice(0, 10), trimmedText(time))) > Date.now();
const hasPlans = (customer: Fields): boolean =>
  isToCome(customer.follow_up_date, followUpTime(customer as never));

/** Returns `inCalendar` of `BackupData`. */
export async function followUpsInCalendar(customers: readonly Fields[]): Promise<Record<string, boolean>> {
  const events = await getCalendarSyncMap();
  return Object.fromEntries(
    customers.filter(hasPlans).map(({ id }) => [String(id), isSynced(events, String(id))]),
  );
}

/**
 * Creates calendar events, if permitted, for future appointments that had one where the backup was made. Older
 * backups don't tell for follow-ups: these are only counted, if the customer is new here. Returns how many have
 * no event.
 */
async function restoreEvents(data: BackupData, idsBefore: ReadonlySet<string>): Promise<number> {
  const { inCalendar } = data;
  const plans = listOf(data, 'customers').filter(
    (customer) => hasPlans(customer) && (!inCalendar || inCalendar[String(customer.id)] === true),
  );
  const appointments = listOf(data, 'reminders').filter(
    ({ calendar_sync_status, appointment_date, appointment_time }) =>
      calendar_sync_status === 'synced' && isToCome(appointment_date, appointment_time),
  );
  if (plans.length + appointments.length === 0) return 0;
  // On a new phone, the restore is often the first use of the calendar.
  if (inCalendar || appointments.length > 0) await requestCalendarPermission();

  const [reminders, events] = [await readReminders(), await getCalendarSyncMap()];
  const stateOf = await followUpStates(await readAllVisitsCached(), reminders);
  const customers = new Map((await readLocalCustomersRaw()).map((one) => [String(one.id), one]));
  const present = new Map(reminders.map((one) => [one.id, one]));
  const known = new Set(
    [
      ...Object.values(events).map(({ eventId }) => eventId),
      ...reminders.map((one) => one.calendar_event_id),
    ].map(String),
  );
  let missing = 0;
  const restore = async (event: CalendarEventInput, keep: (eventId: string) => Promise<unknown>) => {
    const { eventId } = await restoreCalendarEvent(event, known);
    if (!eventId) return void missing++;
    known.add(eventId);
    await keep(eventId);
  };
  for (const plan of plans) {
    const customer = customers.get(String(plan.id));
    if (!customer || followUpOf(customer) !== followUpOf(plan) || stateOf(customer) !== 'open') continue;
    if (isSynced(events, customer.id) || customer.calendar_event_id) continue;
    if (inCalendar) await restore(followUpEventOf(customer), (id) => markCalendarSynced(customer.id, id));
    else if (!idsBefore.has(customer.id)) missing++;
  }
  for (const one of appointments) {
    const reminder = present.get(String(one.id));
    if (!reminder || reminder.calendar_event_id || isCompleted(reminder)) continue;
    if (momentOf(reminder) !== momentOf(one as never)) continue;
    await restore(eventOf(reminder), (calendar_event_id) =>
      updateLocalReminder(reminder.id, { calendar_event_id, calendar_sync_status: 'synced' }),
    );
  }
  return missing;
}

/**
 * Called before a restore by the user, which itself writes no calendar events. The returned function adds them
 * afterwards and returns how many appointments have none. It does nothing in the network edition, where
 * restored appointments don't show. Neither throws.
 */
export async function prepareEventRestore(): Promise<(data: BackupData) => Promise<number>> {
  const idsBefore = new Set((await readLocalCustomersRaw().catch(() => [])).map(({ id }) => id));
  return async (data) => {
    if ((await getAppMode()) === 'network') return 0;
    return restoreEvents(data, idsBefore).catch((error: unknown) => {
      console.warn('[importData] 日历未能还原:', error);
      return 0;
    });
  };
}
