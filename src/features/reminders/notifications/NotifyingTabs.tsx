import { useEffect, useState } from 'react';

import { isSessionReadyForNotificationNavigation } from '@/core/guards/signOut';
import { useBackgroundJob } from '@/core/jobs/useBackgroundJob';
import { delay, newestLoad } from '@/core/lib/async';
import { useOnFocus } from '@/core/navigation/focus';
import { MainTabs } from '@/core/navigation/MainTabs';

import { generateAutoMessages } from '../messages/autoMessages';
import { getLocalUnreadCount } from '../messages/messageSync';
import { useReminderUpkeep } from '../useReminderUpkeep';
import { taps } from './taps';

const COUNTING = { everyMs: 30_000 };
/** Runs at each start, and when the user returns to an app left open over lunch or the night. */
const NOTICING = { firstAfterMs: 0, onForeground: { afterBackgroundMs: 3_600_000 } };
/** Time until the first screen has loaded the records that notices depend on. */
const LISTS_LOADED_MS = 10_000;

function useUnreadCount() {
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
  return { unread, count };
}

/** Updates the app's own notices, and then the number of unread messages. */
function useNotices(countUnread: () => Promise<void>): void {
  useBackgroundJob(NOTICING, async (isStopped) => {
    await delay(LISTS_LOADED_MS);
    if (isStopped() || !(await isSessionReadyForNotificationNavigation())) return;
    await generateAutoMessages();
    await countUnread();
  });
}

/**
 * Tabs of both editions, with the number of unread messages. While they are open, reminders and notices are kept
 * up to date.
 */
export function NotifyingTabs() {
  useReminderUpkeep();
  useEffect(() => taps.handleTabsShown(), []);
  const { unread, count } = useUnreadCount();
  useNotices(count);
  return <MainTabs unread={unread} />;
}
