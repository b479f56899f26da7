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

/**
 * Stores one new reminder, however many attempts it takes. The backend creates it without note and status,
 * which an update adds. If that fails, the next attempt continues with the reminder that exists.
 */
export class ReminderCreation {
  /** The reminder as stored by earlier attempts; null before the first success. */
  stored: Reminder | null = null;
  /** What was last to be stored; null once all of it is. */
  unconfirmed: NewReminder | null;

  /**
   * `earlier` is what was unconfirmed when the app ended. The backend may have it. `proposed` is the moment
   * that the form proposes now.
   */
  constructor(
    private readonly earlier: NewReminder | null = null,
    private readonly proposed?: Pick<NewReminder, 'appointment_date' | 'appointment_time'>,
  ) {
    this.unconfirmed = earlier;
  }

  /**
   * Returns what the earlier attempt has stored. Returns null if there is nothing, or if the user has typed another
   * appointment over the restored one: that one must not replace the first.
   */
  private async findEarlier(reminder: NewReminder): Promise<Reminder | null> {
    const { earlier, proposed } = this;
    if (!earlier || earlier.customer_id !== reminder.customer_id) return null;
    const isSame = isAlike(earlier, reminder) || isAlike({ ...earlier, ...proposed }, reminder);
    return isSame ? findAttempted(earlier) : null;
  }

  async store(reminder: NewReminder): Promise<Reminder> {
    this.stored ??= await this.findEarlier(reminder);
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
