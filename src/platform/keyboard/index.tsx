import type { ReactNode } from 'react';
import { Keyboard, StyleSheet } from 'react-native';
import { KeyboardAvoidingView, KeyboardEvents, KeyboardProvider } from 'react-native-keyboard-controller';

import type { KeyboardListener } from './types';

export type { KeyboardState } from './types';
export { KeyboardAwareScrollView, type KeyboardAwareScrollViewProps } from './keyboardScroll';
export { KeyboardAwareFlatList, KeyboardAwareSectionList, renderScrollComponent } from './keyboardLists';

/** The provider has to wrap the whole app; everything else here depends on it. */
export { KeyboardProvider };

/** Calls the listener when the keyboard has opened or closed. */
export function onKeyboard(listener: KeyboardListener): () => void {
  const events = [
    KeyboardEvents.addListener('keyboardDidShow', ({ height }) => listener({ visible: true, height })),
    KeyboardEvents.addListener('keyboardDidHide', () => listener({ visible: false, height: 0 })),
  ];
  return () => events.forEach((event) => event.remove());
}

export function dismissKeyboard(): void {
  Keyboard.dismiss();
}

/** Fills its parent, except for the part that the keyboard covers. */
export function KeyboardLift({ children }: { children: ReactNode }) {
  return (
    <KeyboardAvoidingView behavior="padding" style={styles.fill} pointerEvents="box-none">
      {children}
    </KeyboardAvoidingView>
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
