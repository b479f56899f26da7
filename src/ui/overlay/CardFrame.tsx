import type { ReactNode } from 'react';
import { Animated, Pressable, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { colors, dim, radius, shadow, space } from '../basics/theme';
import { useOverlayAnimation } from './OverlayHost';

type CardFrameProps = {
  children: ReactNode;
  /** Read out when the card opens. */
  label?: string;
  /** Runs on a tap outside the card. */
  onOutside?: () => void;
  /** Runs on a tap on the card itself, outside its controls. */
  onInside?: () => void;
  maxWidth?: number;
};

/** The white card in the middle of the dimmed screen that all dialogs are drawn in. */
export function CardFrame({ children, label, onOutside, onInside, maxWidth = 320 }: CardFrameProps) {
  const { opacity, scale } = useOverlayAnimation();
  const insets = useSafeAreaInsets();
  const card = (
    <Animated.View style={[styles.card, { opacity, transform: [{ scale }] }]}>{children}</Animated.View>
  );
  return (
    <View
      style={[styles.screen, { paddingTop: insets.top + space.l, paddingBottom: insets.bottom + space.l }]}
    >
      <Backdrop onPress={onOutside} />
      <View style={[styles.place, { maxWidth }]} role="dialog" aria-modal aria-label={label}>
        {onInside ? (
          <Pressable onPress={onInside} role="none" focusable={false} style={styles.shrink}>
            {card}
          </Pressable>
        ) : (
          card
        )}
      </View>
    </View>
  );
}

/** Darkens the screen beneath a card or sheet and takes the taps beside it. */
export function Backdrop({ onPress }: { onPress?: () => void }) {
  const { opacity } = useOverlayAnimation();
  return (
    <Animated.View style={[StyleSheet.absoluteFill, styles.dim, { opacity }]}>
      <Pressable
        onPress={onPress}
        style={StyleSheet.absoluteFill}
        focusable={false}
        aria-hidden
        testID="backdrop"
      />
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, alignItems: 'center', justifyContent: 'center', paddingHorizontal: space.xl },
  dim: { backgroundColor: dim.dialog },
  place: { width: '100%', flexShrink: 1 },
  shrink: { flexShrink: 1 },
  card: { flexShrink: 1, backgroundColor: colors.surface, borderRadius: radius.sheet, ...shadow.sheet },
});
