import '@/core/deviceSession';

import { Stack } from 'expo-router';
import { useEffect } from 'react';

import { AuthProvider } from '@/accounts/AuthProvider';
import { AppLockGate } from '@/core/AppLockGate';
import { flushDataExitAudit } from '@/core/dataExitAudit';
import { ErrorBoundary } from '@/core/ErrorBoundary';
import { GlobalWatermark } from '@/core/GlobalWatermark';
import { Provider } from '@/core/Provider';
import { UpdateDownloadHost } from '@/core/UpdateDownloadHost';
import {
  useAppActivity,
  useBackgroundKeepAlive,
  useForceUpdateGuard,
  useLocationHeartbeat,
  useSessionGuard,
} from '@/core/useBackgroundGuards';
import { hideSplash, holdSplash } from '@/platform/splash';
import { useAutoCustomerSync } from '@/records/useAutoCustomerSync';
import { DialogHost } from '@/ui/dialogs/DialogHost';
import { OverlayHost } from '@/ui/overlay/OverlayHost';
import { ToastHost } from '@/ui/ToastHost';

/** The system's start image stays no longer than this, whatever happens beneath it. */
const LONGEST_SPLASH_MS = 2500;

holdSplash();
setTimeout(hideSplash, LONGEST_SPLASH_MS);

export default function RootLayout() {
  useAutoCustomerSync();
  useBackgroundKeepAlive();
  useSessionGuard();
  useForceUpdateGuard();
  useLocationHeartbeat();
  useAppActivity();
  useEffect(() => void flushDataExitAudit(), []);

  return (
    <ErrorBoundary>
      <AuthProvider>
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
          <DialogHost />
          <UpdateDownloadHost />
          <AppLockGate />
        </Provider>
      </AuthProvider>
    </ErrorBoundary>
  );
}
