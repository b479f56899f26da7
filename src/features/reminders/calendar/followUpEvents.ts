import type { Customer } from '@/records/base/types';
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

type FollowedUp = Pick<
  Customer,
  | 'id'
  | 'name'
  | 'shop_sign_name'
  | 'contact_name'
  | 'phone'
  | 'address'
  | 'follow_up_date'
  | 'follow_up_time'
  | 'notes'
  | 'status'
>;

/** Returns the event of a stored customer's next follow-up. */
export const followUpEventOf = (customer: FollowedUp): CalendarEventInput => ({
  customerId: customer.id,
  shopSignName: customer.shop_sign_name || customer.name || '',
  contactName: customer.contact_name ?? '',
  contactPhone: customer.phone ?? undefined,
  address: customer.address ?? '',
  followUpDate: customer.follow_up_date ?? '',
  followUpTime: followUpTime(customer),
  notes: customer.notes ?? '',
  status: customer.status ?? undefined,
});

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
