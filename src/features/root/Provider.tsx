import type { ReactNode } from 'react';
import { Appearance, StyleSheet } from 'react-native';
import { GestureHandlerRootView } from 'react-native-gesture-handler';

import { AuthProvider } from '@/features/accounts/views';
import { KeyboardProvider } from '@/platform/keyboard';
import { WebOnlyColorSchemeUpdater, WebOnlyPrettyScrollbar } from '@/platform/pageStyle';
import { AlertProvider } from '@/ui/dialogs/AlertProvider';

// The browser's engine has no such switch; there `WebOnlyColorSchemeUpdater` keeps the page light.
Appearance.setColorScheme?.('light');

/** Wraps all screens in the providers that they need. */
export function Provider({ children }: { children: ReactNode }) {
  return (
    <WebOnlyColorSchemeUpdater>
      <WebOnlyPrettyScrollbar>
        <AuthProvider>
          <AlertProvider>
            <GestureHandlerRootView style={styles.fill}>
              <KeyboardProvider>{children}</KeyboardProvider>
            </GestureHandlerRootView>
          </AlertProvider>
        </AuthProvider>
      </WebOnlyPrettyScrollbar>
    </WebOnlyColorSchemeUpdater>
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
