import type { ReactNode } from 'react';
import { Appearance, StyleSheet } from 'react-native';
import { GestureHandlerRootView } from 'react-native-gesture-handler';

import { KeyboardProvider } from '@/platform/keyboard';
import { AlertProvider } from '@/ui/dialogs/AlertProvider';

// The browser's engine has no such switch; its page is light by its own style sheet.
Appearance.setColorScheme?.('light');

/** What every screen may rely on being around it. */
export function Provider({ children }: { children: ReactNode }) {
  return (
    <AlertProvider>
      <GestureHandlerRootView style={styles.fill}>
        <KeyboardProvider>{children}</KeyboardProvider>
      </GestureHandlerRootView>
    </AlertProvider>
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
