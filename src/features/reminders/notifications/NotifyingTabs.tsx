import { useEffect, useState } from 'react';

import { isSessionReadyForNotificationNavigation } from '@/core/guards/signOut';
import { useBackgroundJob } from '@/core/jobs/useBackgroundJob';
import { newestLoad } from '@/core/lib/async';
import { useOnFocus } from '@/core/navigation/focus';
import { MainTabs } from '@/core/navigation/MainTabs';

import { bringEventsInLine } from '@/records/reminders';

import { getLocalUnreadCount } from '../messages/messageSync';
import { bootstrapReminderNotifications } from './reminderNotifications';
import { taps } from './taps';

const COUNTING = { everyMs: 30_000 };
/** After the first list has been drawn. */
const SCHEDULING = { firstAfterMs: 2500 };

/** A sign-in screen above the tabs may have changed the edition meanwhile, to one where nobody is signed in. */
async function scheduleReminders(): Promise<void> {
  if (!(await isSessionReadyForNotificationNavigation())) return;
  await bootstrapReminderNotifications();
  await bringEventsInLine();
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
  return unread;
}

/** The tabs of either edition with the count of unread messages. Once they stand, the reminders are scheduled anew. */
export function NotifyingTabs() {
  useBackgroundJob(SCHEDULING, scheduleReminders);
  useEffect(() => taps.tabFrameStands(), []);
  return <MainTabs unread={useUnreadCount()} />;
}
