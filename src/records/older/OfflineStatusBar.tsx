import { useEffect, useEffectEvent, useState } from 'react';

import { useNetwork } from '@/core/backend/useNetwork';
import { useWatched } from '@/core/lib/Watched';
import { hues } from '@/ui/basics/theme';
import { Banner } from '@/ui/feedback/Banner';

import { bannerFrom, OfflineStatus } from './offlineStatus';

/** Shows that the phone is offline or that data is waiting to be sent, until the user closes it. */
export function OfflineStatusBar({ onSyncComplete }: { onSyncComplete?: () => void }) {
  const { isOffline, justCameOnline } = useNetwork();
  const [status] = useState(() => new OfflineStatus());
  const state = useWatched(status);

  useEffect(() => void status.load(), [status]);
  useEffect(() => void status.count(), [status, isOffline, justCameOnline]);

  const syncsNow = justCameOnline && state.pending > 0 && state.isSignedIn && !state.isSyncing;
  const syncSilently = useEffectEvent(() => status.syncSilently(onSyncComplete));
  useEffect(() => {
    if (syncsNow) void syncSilently();
  }, [syncsNow]);

  const banner = bannerFrom(state, isOffline);
  if (!banner) return null;
  const tone = isOffline ? 'warning' : 'primary';
  return (
    <Banner
      tone={tone}
      text={banner.text}
      hint={banner.hint}
      dot={hues[banner.isDone ? 'success' : tone].bright}
      busy={state.isSyncing}
      action={state.pending > 0 ? { label: '同步', onPress: () => status.sync(onSyncComplete) } : undefined}
      onClose={() => status.close()}
    />
  );
}
