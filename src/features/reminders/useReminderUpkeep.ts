import { isSessionReadyForNotificationNavigation } from '@/core/guards/signOut';
import { useBackgroundJob } from '@/core/jobs/useBackgroundJob';
import { updateCalendarEvents } from '@/records/reminders';

import { bootstrapReminderNotifications, canRetryScheduling } from './notifications/reminderNotifications';

/** Runs after the first list has been drawn. */
const AT_START = { firstAfterMs: 2500 };
/** Runs when the user returns, since colleagues may have moved or completed reminders meanwhile. */
const ON_RETURN = { onForeground: true, minimumGapMs: 300_000 };
/** Runs when the user returns from the permission dialog or the system settings, which cover the app. */
const AFTER_PERMISSION = { onForeground: true };

/**
 * Schedules the reminders if somebody is signed in. A sign-in screen above the tabs may have changed the
 * edition meanwhile.
 */
async function scheduleReminders(): Promise<void> {
  if (!(await isSessionReadyForNotificationNavigation())) return;
  await bootstrapReminderNotifications();
  await updateCalendarEvents();
}

/**
 * Keeps the phone's notifications and calendar up to date while the tabs are open, for example after a
 * colleague has moved a reminder.
 */
export function useReminderUpkeep(): void {
  useBackgroundJob(AT_START, scheduleReminders);
  useBackgroundJob(ON_RETURN, scheduleReminders);
  useBackgroundJob(AFTER_PERMISSION, async () => (await canRetryScheduling()) && scheduleReminders());
}
