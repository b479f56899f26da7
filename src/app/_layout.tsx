import '@/core/session/deviceSession';

import { Stack } from 'expo-router';
import { useEffect } from 'react';

import { flushDataExitAudit } from '@/core/exchange/dataExitAudit';
import { registerWaitingCount } from '@/core/guards/sessionEnd';
import {
  useAppActivity,
  useBackgroundKeepAlive,
  useForceUpdateGuard,
  useLocationHeartbeat,
  useSessionGuard,
} from '@/core/guards/useBackgroundGuards';
import { AppLockGate } from '@/core/lock/AppLockGate';
import { ErrorBoundary } from '@/core/start/ErrorBoundary';
import { UpdateDownloadHost } from '@/core/update/UpdateDownloadHost';
import { GlobalWatermark } from '@/core/watermark/GlobalWatermark';
import { useLatePlaces } from '@/features/maps/latePlaces';
import { useAutoPhotoUpload } from '@/features/photos/autoPhotoUpload';
import { removeOlderCopies } from '@/features/backup/ownCopies';
import { BroadcastNotifier, ReminderNotifier } from '@/features/reminders/notifications/notifiers';
import { Provider } from '@/features/root/Provider';
import { hideSplash, holdSplash } from '@/platform/splash';
import { completeInterruptedVisits } from '@/records/customers';
import { removeUnusedFiles } from '@/records/files/keptFiles';
import { recordIdsRead } from '@/records/queue';
import { useAutoCustomerSync } from '@/records/upkeep/useAutoCustomerSync';
import { countWaiting } from '@/records/upkeep/waiting';
import { DialogHost } from '@/ui/dialogs/DialogHost';
import { ToastHost } from '@/ui/feedback/ToastHost';
import { OverlayHost } from '@/ui/overlay/OverlayHost';

/** The splash screen is hidden after this time at the latest. */
const LONGEST_SPLASH_MS = 2500;

registerWaitingCount(countWaiting);
holdSplash();
// The backend gives a new customer another id, but screens may still be opened with the first one.
void recordIdsRead().catch(() => undefined);
void removeUnusedFiles(30_000);
void removeOlderCopies();
void completeInterruptedVisits().catch((error: unknown) => console.warn('[visits]', error));
setTimeout(hideSplash, LONGEST_SPLASH_MS);

export default function RootLayout() {
  useAutoPhotoUpload();
  useAutoCustomerSync();
  useLatePlaces();
  useBackgroundKeepAlive();
  useSessionGuard();
  useForceUpdateGuard();
  useLocationHeartbeat();
  useAppActivity();
  useEffect(() => void flushDataExitAudit(), []);

  return (
    <ErrorBoundary>
      <Provider>
        <Stack
          screenOptions={{
            headerShown: false,
            animation: 'slide_from_right',
            gestureEnabled: true,
            gestureDirection: 'horizontal',
          }}
        >
          <Stack.Screen name="index" options={{ title: '', animation: 'none' }} />
          <Stack.Screen name="startup-agreement" options={{ title: '协议同意' }} />
          <Stack.Screen name="network-login" options={{ title: '网络版登录' }} />
          <Stack.Screen name="network" />
        </Stack>
        <OverlayHost />
        <ToastHost />
        <GlobalWatermark />
        <BroadcastNotifier />
        <ReminderNotifier />
        <DialogHost />
        <UpdateDownloadHost />
        <AppLockGate />
      </Provider>
    </ErrorBoundary>
  );
}
