import { clearCalendarSync, eventIdOf, getCalendarSyncMap, markCalendarSynced } from '@/records/reminders';

import {
  type CalendarEventInput,
  type CalendarOpResult,
  correctCalendarEvent,
  deleteCalendarEvent,
  syncCalendarEvent,
} from './calendarEvents';

/** A customer's next follow-up in the phone's calendar. `olderEventId` is the one that older records hold themselves. */

const recordedEvent = async (customerId: string, olderEventId?: string | null): Promise<string> =>
  eventIdOf(await getCalendarSyncMap(), customerId) || olderEventId || '';

/** Writes the follow-up in place of the event it had, and remembers the new one. Asks for no permission. */
export async function syncFollowUpEvent(
  event: CalendarEventInput,
  olderEventId?: string | null,
): Promise<CalendarOpResult> {
  const result = await syncCalendarEvent(event, await recordedEvent(event.customerId, olderEventId));
  if (result.success && result.eventId) await markCalendarSynced(event.customerId, result.eventId);
  return result;
}

/** For a follow-up that stays while its customer's number or address is corrected. */
export async function correctFollowUpEvent(
  event: CalendarEventInput,
  olderEventId?: string | null,
): Promise<void> {
  const eventId = await recordedEvent(event.customerId, olderEventId);
  if (eventId) await correctCalendarEvent(eventId, event);
}

/** Deletes the event and forgets it; one that could not be deleted stays recorded. */
export async function removeFollowUpEvent(
  customerId: string,
  olderEventId?: string | null,
): Promise<CalendarOpResult> {
  const eventId = await recordedEvent(customerId, olderEventId);
  const result = eventId ? await deleteCalendarEvent(eventId) : { success: true };
  if (result.success) await clearCalendarSync(customerId);
  return result;
}
