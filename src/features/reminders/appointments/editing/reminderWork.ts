import { getAppMode } from '@/core/session/connectionMode';
import { patchCustomerFields } from '@/records/customers';
import { presentId } from '@/records/queue';
import {
  addLocalReminder,
  deleteLocalReminder,
  type NewReminder,
  type Reminder,
  silence,
  updateLocalReminder,
} from '@/records/reminders';

import {
  type CalendarEventInput,
  type CalendarOpResult,
  syncCalendarEvent,
} from '../../calendar/calendarEvents';
import { removeFollowUpEvent } from '../../calendar/followUpEvents';
import { cancelReminderNotification } from '../../notifications/reminderNotifications';

/** Changes of one reminder that take several steps in the store, the calendar and the schedule. They show nothing. */

/**
 * Stores one new reminder, however many tries it takes. The backend makes a reminder without note and status, which
 * follow by an update; when that fails, the next try goes on with the reminder that is there.
 */
export class ReminderCreation {
  /** What is stored so far. */
  made: Reminder | null = null;

  async store(reminder: NewReminder): Promise<Reminder> {
    // No update changes the customer.
    if (this.made && this.made.customer_id !== presentId(reminder.customer_id ?? '')) {
      await deleteStored(this.made);
      this.made = null;
    }
    const isRetry = this.made !== null;
    this.made ??= await addLocalReminder(reminder);
    const hasMore = Boolean(reminder.note) || reminder.status !== 'pending';
    if (isRetry || (hasMore && (await getAppMode()) === 'network'))
      await updateLocalReminder(this.made.id, reminder);
    return (this.made = { ...this.made, ...reminder });
  }
}

/** The reminder goes first: one that cannot be deleted still rings. */
export async function deleteStored({
  id,
  calendar_event_id,
}: Pick<Reminder, 'id' | 'calendar_event_id'>): Promise<void> {
  await deleteLocalReminder(id);
  await silence({ id, calendar_event_id }, { isGone: true });
}

const NO_FOLLOW_UP = { follow_up_date: '', follow_up_time: '' };

/** Deletes a derived reminder by taking the follow-up from its customer; answers whether that could be done. */
export async function deleteDerived({ id, customer_id }: Reminder): Promise<boolean> {
  const customerId = customer_id ?? '';
  try {
    if (!(await patchCustomerFields(customerId, NO_FOLLOW_UP))) return false;
  } catch (error) {
    console.error('Clear follow_up_date failed:', error);
    return false;
  }
  await removeFollowUpEvent(customerId);
  await cancelReminderNotification(id);
  return true;
}

export function eventOf(reminder: Reminder): CalendarEventInput {
  const name = reminder.customer_name || '未知客户';
  return {
    customerId: reminder.customer_id ?? '',
    shopSignName: name,
    contactName: name,
    followUpDate: reminder.appointment_date,
    followUpTime: reminder.appointment_time,
    notes: reminder.content,
  };
}

/** Writes the event in place of the one the reminder had, and records it there. */
export async function syncStored(reminder: Reminder, event = eventOf(reminder)): Promise<CalendarOpResult> {
  const result = await syncCalendarEvent(event, reminder.calendar_event_id);
  if (result.success) {
    await updateLocalReminder(reminder.id, {
      calendar_sync_status: 'synced',
      calendar_event_id: result.eventId,
    });
  }
  return result;
}
