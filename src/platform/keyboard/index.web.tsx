import { Fragment, useEffect, useState, type ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { keyboardState, onKeyboard } from './keyboardState.web';

export type { KeyboardState } from './types';
export { KeyboardAwareScrollView, type KeyboardAwareScrollViewProps } from './keyboardScroll';
export { KeyboardAwareFlatList, KeyboardAwareSectionList, renderScrollComponent } from './keyboardLists';
export { dismissKeyboard, onKeyboard } from './keyboardState.web';

export const KeyboardProvider = Fragment;

/** Fills its parent, except for the part that the keyboard covers. */
export function KeyboardLift({ children }: { children: ReactNode }) {
  const [{ height }, setKeyboard] = useState(keyboardState);
  useEffect(() => onKeyboard(setKeyboard), []);
  useEffect(() => {
    if (height) document.activeElement?.scrollIntoView({ block: 'nearest' });
  }, [height]);
  return (
    <View style={[styles.fill, { paddingBottom: height }]} pointerEvents="box-none">
      {children}
    </View>
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
