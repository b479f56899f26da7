import { getAppMode } from '@/core/session/connectionMode';
import { patchCustomerFields } from '@/records/customers';
import { presentId } from '@/records/queue';
import {
  addLocalReminder,
  deleteLocalReminder,
  findAttempted,
  isAlike,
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

/** Changes to a reminder that affect the store, the calendar and its notification. They show no messages. */

/** A reminder that was being saved when the app ended. The backend may have it. */
interface EarlierAttempt {
  attempted: NewReminder;
  /** As the form shows it after the restart. Its moment may be a new one. */
  restored: NewReminder;
}

/**
 * Stores one new reminder, however many attempts it takes. The backend creates it without note and status,
 * which an update adds. If that fails, the next attempt continues with the reminder that exists.
 */
export class ReminderCreation {
  /** The reminder as stored by earlier attempts; null before the first success. */
  stored: Reminder | null = null;
  /** What was last to be stored; null once all of it is. */
  unconfirmed: NewReminder | null;

  constructor(private readonly earlier?: EarlierAttempt) {
    this.unconfirmed = earlier?.attempted ?? null;
  }

  async store(reminder: NewReminder): Promise<Reminder> {
    if (this.earlier) {
      const { attempted, restored } = this.earlier;
      // The user may have typed another appointment over the restored one. It must not replace the first.
      const isSame = restored.customer_id === reminder.customer_id && isAlike(restored, reminder);
      if (isSame) this.stored ??= await findAttempted(attempted);
    }
    this.unconfirmed = reminder;
    // An update can't change the customer, so the reminder is created anew.
    if (this.stored && this.stored.customer_id !== presentId(reminder.customer_id ?? '')) {
      await deleteStored(this.stored);
      this.stored = null;
    }
    const isRetry = this.stored !== null;
    this.stored ??= await addLocalReminder(reminder);
    const hasMore = Boolean(reminder.note) || reminder.status !== 'pending';
    if (isRetry || (hasMore && (await getAppMode()) === 'network'))
      await updateLocalReminder(this.stored.id, reminder);
    this.unconfirmed = null;
    return (this.stored = { ...this.stored, ...reminder });
  }
}

/** Deletes the reminder before its alarm and event, so that one that can't be deleted still rings. */
export async function deleteStored({
  id,
  calendar_event_id,
}: Pick<Reminder, 'id' | 'calendar_event_id'>): Promise<void> {
  await deleteLocalReminder(id);
  await silence({ id, calendar_event_id }, { isGone: true });
}

const NO_FOLLOW_UP = { follow_up_date: '', follow_up_time: '' };

/** Deletes a derived reminder by clearing its customer's follow-up. Returns whether that worked. */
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
    contactName: reminder.contact_name || name,
    contactPhone: reminder.phone ?? undefined,
    address: reminder.address ?? undefined,
    followUpDate: reminder.appointment_date,
    followUpTime: reminder.appointment_time,
    notes: reminder.content,
  };
}

/** Replaces the reminder's calendar event, and stores the new one's id with the reminder. */
export async function syncReminderEvent(reminder: Reminder): Promise<CalendarOpResult> {
  const result = await syncCalendarEvent(eventOf(reminder), reminder.calendar_event_id);
  if (result.success) {
    await updateLocalReminder(reminder.id, {
      calendar_sync_status: 'synced',
      calendar_event_id: result.eventId,
    });
  }
  return result;
}
