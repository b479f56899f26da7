import { dateKeyToLocal, toLocalDateKey } from '@/core/lib/dateKeys';
import { isNetworkMode } from '@/core/session/connectionMode';
import { sessionMark } from '@/core/session/netToken';
import { calendar } from '@/platform/calendar';
import { readAllCustomers, readAllVisitsCached } from '@/records/customers';
import { presentId, signedInAccount } from '@/records/queue';

import { eventIdOf, getCalendarSyncMap } from './calendarSyncMap';
import { followUpStates, followUpTime } from './followUps';
import { forgetOwnEvent, readOwnEvents } from './reminderEvents';
import { isCompleted, type Reminder, readReminders } from './reminders';
import { isOrphaned, removeEvent, silence, silenceFollowUp } from './ringing';

const DEFAULT_HOUR = 9;

/** When an appointment begins in the calendar; null for a day that there is not. Midnight stands for no time. */
export function eventStart(day: string, time: string | null | undefined): Date | null {
  const start = dateKeyToLocal(day);
  if (!start || toLocalDateKey(start) !== day.trim()) return null;
  const [, hour, minute] = /^(\d{1,2}):(\d{2})$/.exec((time ?? '').trim())?.map(Number) ?? [];
  const isTime = hour! < 24 && minute! < 60 && hour! + minute! > 0;
  start.setHours(isTime ? hour! : DEFAULT_HOUR, isTime ? minute! : 0, 0, 0);
  return start;
}

async function move(eventId: string, day: string, time: string | null | undefined): Promise<void> {
  const start = eventStart(day.slice(0, 10), time);
  if (start) await calendar.moveEvent(eventId, start);
}

type OwnEvents = Awaited<ReturnType<typeof readOwnEvents>>;

/** `events` as they were before the reminders were read: what is added since has one that they don't name. */
async function checkReminders(
  reminders: readonly Reminder[],
  events: OwnEvents,
  account: string | undefined,
): Promise<void> {
  for (const reminder of reminders) {
    const { calendar_event_id, appointment_date, appointment_time } = reminder;
    if (!calendar_event_id) continue;
    if (isCompleted(reminder) || (await isOrphaned(reminder))) await silence(reminder);
    else await move(calendar_event_id, appointment_date, appointment_time);
  }
  const present = new Set(reminders.map(({ id }) => id));
  for (const [id, event] of Object.entries(events)) {
    const isGone = account !== undefined && event.account === account && !present.has(id);
    if (isGone && (await removeEvent(event.calendar_event_id))) await forgetOwnEvent(id);
  }
}

async function checkFollowUps(reminders: readonly Reminder[], account: string | undefined): Promise<void> {
  const events = Object.entries(await getCalendarSyncMap()).filter(([, { eventId }]) => eventId);
  if (events.length === 0) return;
  const [customers, visits] = await Promise.all([readAllCustomers(), readAllVisitsCached()]);
  const stateOf = followUpStates(visits, reminders);
  const present = new Map(customers.map((customer) => [customer.id, customer]));
  for (const [id, event] of events) {
    // The user may have planned it anew meanwhile.
    if (eventIdOf(await getCalendarSyncMap(), id) !== event.eventId) continue;
    const customer = present.get(presentId(id));
    const isGone = !customer && account !== undefined && event.account === account;
    if (isGone || (customer && (!customer.follow_up_date || stateOf(customer) === 'settled'))) {
      await silenceFollowUp(id);
    } else if (customer) await move(event.eventId, customer.follow_up_date!, followUpTime(customer));
  }
}

/**
 * Brings the phone's calendar in line with what was completed, moved or deleted elsewhere. Never fails; while not all can be
 * read, the calendar stays as it is. What another account or edition has put there is left to it.
 */
export async function bringEventsInLine(): Promise<void> {
  const hasEnded = sessionMark();
  try {
    const isNetwork = await isNetworkMode();
    const events = await readOwnEvents();
    const recorded = { ...(await getCalendarSyncMap()), ...events };
    if (isNetwork && Object.keys(recorded).length === 0) return;
    const account = isNetwork ? await signedInAccount() : undefined;
    const reminders = await readReminders();
    if (!hasEnded()) await checkReminders(reminders, events, account);
    if (!hasEnded()) await checkFollowUps(reminders, account);
  } catch (error) {
    console.info('[reminders] 日历未能核对:', error);
  }
}
