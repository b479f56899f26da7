import { useEffect, useEffectEvent } from 'react';

import { useBackgroundJob } from '@/core/jobs/useBackgroundJob';
import { useSafeRouter } from '@/core/navigation/safeRouter';

import { handleReminderNotifications, type Push, routeMessageTaps } from './arrivals';
import { Broadcasts } from './broadcasts';
import { type Taps, taps } from './taps';

const POLL = { firstAfterMs: 0, everyMs: 40_000 };
const broadcasts = new Broadcasts();

function useListening(start: (taps: Taps, push: Push) => () => void): void {
  const router = useSafeRouter();
  const push = useEffectEvent<Push>((path, params) => router.push(path, params));
  useEffect(() => start(taps, (path, params) => push(path, params)), [start]);
}

/** Announces the backend's messages and opens the tapped one. Mounted once, by the root layout. */
export function BroadcastNotifier(): null {
  useBackgroundJob(POLL, broadcasts.pollOnce);
  useListening(routeMessageTaps);
  return null;
}

/** Shows reminders that ring and opens the tapped one's customer. Mounted once, by the root layout. */
export function ReminderNotifier(): null {
  useListening(handleReminderNotifications);
  return null;
}
