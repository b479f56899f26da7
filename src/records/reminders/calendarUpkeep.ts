import { currentAccount, OFFLINE } from '@/core/session/account';
import { createSessionEndCheck } from '@/core/session/netToken';
import { calendar } from '@/platform/calendar';
import { readAllCustomers, readAllVisitsCached } from '@/records/customers';
import { presentId } from '@/records/queue';

import { eventIdOf, getCalendarSyncMap } from './calendarSyncMap';
import { eventStart, momentText, noteEventMoment, readEventMoments } from './eventMoments';
import { followUpStates, followUpTime } from './followUps';
import { forgetOwnEvent, readOwnEvents } from './reminderEvents';
import { isCompleted, type Reminder, readReminders } from './reminders';
import { isOrphaned, removeEvent, silence, silenceFollowUp } from './ringing';

/**
 * Moves a calendar event when its appointment has changed since the event was written. `before` must have been
 * read before the appointment: an event written since is newer than it and stays.
 */
async function move(eventId: string, day: string, time: string | null | undefined, before: Moments) {
  const start = eventStart(day.slice(0, 10), time);
  const written = before[eventId];
  if (!start || written === momentText(start) || written !== (await readEventMoments())[eventId]) return;
  // Events of older versions have no recorded time: they are left where they are, since the user may have moved
  // them.
  if (written !== undefined) await calendar.moveEvent(eventId, start);
  await noteEventMoment(eventId, start);
}

type Moments = Awaited<ReturnType<typeof readEventMoments>>;
type OwnEvents = Awaited<ReturnType<typeof readOwnEvents>>;

/**
 * Updates the calendar events of reminders. `events` must have been read before the reminders; otherwise a
 * reminder added in between would seem deleted.
 */
async function checkReminders(
  reminders: readonly Reminder[],
  events: OwnEvents,
  moments: Moments,
  account: string,
): Promise<void> {
  for (const reminder of reminders) {
    const { calendar_event_id, appointment_date, appointment_time } = reminder;
    if (!calendar_event_id) continue;
    if (isCompleted(reminder) || (await isOrphaned(reminder))) await silence(reminder);
    else await move(calendar_event_id, appointment_date, appointment_time, moments);
  }
  const present = new Set(reminders.map(({ id }) => id));
  for (const [id, event] of Object.entries(events)) {
    const isGone = event.account === account && !present.has(id);
    if (isGone && (await removeEvent(event.calendar_event_id))) await forgetOwnEvent(id);
  }
}

async function checkFollowUps(
  reminders: readonly Reminder[],
  moments: Moments,
  account: string,
): Promise<void> {
  const events = Object.entries(await getCalendarSyncMap()).filter(([, { eventId }]) => eventId);
  if (events.length === 0) return;
  const [customers, visits] = await Promise.all([readAllCustomers(), readAllVisitsCached()]);
  const stateOf = await followUpStates(visits, reminders);
  const present = new Map(customers.map((customer) => [String(customer.id), customer]));
  for (const [id, event] of events) {
    // The user may have planned a new follow-up meanwhile.
    if (eventIdOf(await getCalendarSyncMap(), id) !== event.eventId) continue;
    const customer = present.get(presentId(id));
    const isGone = !customer && event.account === account;
    if (isGone || (customer && (!customer.follow_up_date || stateOf(customer) === 'settled'))) {
      await silenceFollowUp(id);
    } else if (customer) {
      await move(event.eventId, customer.follow_up_date!, followUpTime(customer), moments);
    }
  }
}

/**
 * Updates the phone's calendar after appointments were completed, moved or deleted elsewhere. Never fails;
 * events that can't be checked stay as they are, as do those of another account or edition.
 */
export async function updateCalendarEvents(): Promise<void> {
  const hasEnded = createSessionEndCheck();
  try {
    const [events, moments] = [await readOwnEvents(), await readEventMoments()];
    const recorded = { ...(await getCalendarSyncMap()), ...events };
    const account = await currentAccount();
    if (account !== OFFLINE && Object.keys(recorded).length === 0) return;
    const reminders = await readReminders();
    if (!hasEnded()) await checkReminders(reminders, events, moments, account);
    if (!hasEnded()) await checkFollowUps(reminders, moments, account);
  } catch (error) {
    console.info('[reminders] 日历未能核对:', error);
  }
}
