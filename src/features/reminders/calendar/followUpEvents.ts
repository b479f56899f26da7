import { storedRemark } from '@/records/base/customerFields';
import { type Fields, trimmedText } from '@/records/base/fields';
import { withoutSealed } from '@/records/base/sealedText';
import {
  clearCalendarSync,
  eventIdOf,
  followUpTime,
  getCalendarSyncMap,
  markCalendarSynced,
} from '@/records/reminders';

import {
  type CalendarEventInput,
  type CalendarOpResult,
  correctCalendarEvent,
  deleteCalendarEvent,
  syncCalendarEvent,
} from './calendarEvents';

/**
 * A customer's next follow-up in the phone's calendar. `olderEventId` is the event id that older records store
 * themselves.
 */

/** Returns the event of a stored customer's next follow-up. */
export function followUpEventOf(customer: Fields): CalendarEventInput {
  const readable = withoutSealed(customer);
  const text = (field: string) => trimmedText(readable[field]);
  return {
    customerId: String(customer.id),
    shopSignName: text('shop_sign_name') || text('name'),
    contactName: text('contact_name'),
    contactPhone: text('phone'),
    address: text('address'),
    followUpDate: text('follow_up_date').slice(0, 10),
    followUpTime: followUpTime(customer as never),
    notes: storedRemark(readable),
    status: text('status'),
  };
}

const recordedEvent = async (customerId: string, olderEventId?: string | null): Promise<string> =>
  eventIdOf(await getCalendarSyncMap(), customerId) || olderEventId || '';

/** Replaces the follow-up's event and remembers the new one. Doesn't ask for the permission. */
export async function syncFollowUpEvent(
  event: CalendarEventInput,
  olderEventId?: string | null,
): Promise<CalendarOpResult> {
  const result = await syncCalendarEvent(event, await recordedEvent(event.customerId, olderEventId));
  if (result.success && result.eventId) await markCalendarSynced(event.customerId, result.eventId);
  return result;
}

/** Updates the customer's details in the event of a follow-up that itself hasn't changed. */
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
