import { StyleSheet } from 'react-native';

import { CheckMark, MIN_TOUCH_SIZE, space, Touchable } from '@/ui';

/** Selects a photo. Placed beside the picture, so that tapping the picture still opens it. */
export function TickBox({ checked, onPress }: { checked: boolean; onPress: () => void }) {
  return (
    <Touchable
      role="checkbox"
      aria-checked={checked}
      aria-label="选择照片"
      repeat
      onPress={onPress}
      style={styles.box}
    >
      <CheckMark checked={checked} square />
    </Touchable>
  );
}

const styles = StyleSheet.create({
  box: { width: MIN_TOUCH_SIZE, marginHorizontal: -space.s, alignItems: 'center', justifyContent: 'center' },
});
