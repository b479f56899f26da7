import { useEffect, useState } from 'react';

import { isSessionReadyForNotificationNavigation } from '@/core/guards/signOut';
import { useBackgroundJob } from '@/core/jobs/useBackgroundJob';
import { delay, newestLoad } from '@/core/lib/async';
import { useOnFocus } from '@/core/navigation/focus';
import { MainTabs } from '@/core/navigation/MainTabs';

import { updateCalendarEvents } from '@/records/reminders';

import { generateAutoMessages } from '../messages/autoMessages';
import { getLocalUnreadCount } from '../messages/messageSync';
import { bootstrapReminderNotifications, canRetryScheduling } from './reminderNotifications';
import { taps } from './taps';

const COUNTING = { everyMs: 30_000 };
/** Runs after the first list has been drawn. */
const SCHEDULING = { firstAfterMs: 2500 };
/** Runs when the user returns from the permission dialog or the system settings, which cover the app. */
const RETRYING = { onForeground: true };
/** Runs when the user returns, since colleagues may have moved or completed reminders meanwhile. */
const RESCHEDULING = { onForeground: true, minimumGapMs: 300_000 };
/** Runs at each start, and when the user returns to an app left open over lunch or the night. */
const NOTICING = { firstAfterMs: 0, onForeground: { afterBackgroundMs: 3_600_000 } };
/** Time until the first screen has loaded the records that notices depend on. */
const LISTS_LOADED_MS = 10_000;

/**
 * Schedules the reminders if somebody is signed in. A sign-in screen above the tabs may have changed the
 * edition meanwhile.
 */
async function scheduleReminders(): Promise<void> {
  if (!(await isSessionReadyForNotificationNavigation())) return;
  await bootstrapReminderNotifications();
  await updateCalendarEvents();
}

function useUnreadCount(): number {
  const [unread, setUnread] = useState(0);
  const [count] = useState(() => {
    const loads = newestLoad();
    return async () => {
      const isNewest = loads.start();
      const counted = await getLocalUnreadCount();
      if (isNewest()) setUnread(counted);
    };
  });
  useOnFocus(() => void count());
  useBackgroundJob(COUNTING, count);
  useBackgroundJob(NOTICING, async (isStopped) => {
    await delay(LISTS_LOADED_MS);
    if (isStopped() || !(await isSessionReadyForNotificationNavigation())) return;
    await generateAutoMessages();
    await count();
  });
  return unread;
}

/** Tabs of both editions, with the number of unread messages. Schedules the reminders once they are shown. */
export function NotifyingTabs() {
  useBackgroundJob(SCHEDULING, scheduleReminders);
  useBackgroundJob(RESCHEDULING, scheduleReminders);
  useBackgroundJob(RETRYING, async () => (await canRetryScheduling()) && scheduleReminders());
  useEffect(() => taps.handleTabsShown(), []);
  return <MainTabs unread={useUnreadCount()} />;
}
