import type { ReactNode } from 'react';
import { StyleSheet, View, type ViewStyle } from 'react-native';

import { Icon } from '../basics/Icon';
import { colors, hues, radius, space, type Tone } from '../basics/theme';
import { Touchable } from '../basics/Touchable';

type ListCardProps = {
  children: ReactNode;
  onPress?: () => unknown;
  onLongPress?: () => void;
  /** Set while rows are being selected: shows a checkbox at the right and counts every press. */
  selected?: boolean;
  /** Colour of a stripe at the left edge. */
  stripe?: string;
  /** Tints the whole card. */
  tone?: Tone;
  label?: string;
};

/** The card of every list. It may hold buttons of its own, so it is an article to the browser and not a button. */
export function ListCard({ children, onPress, onLongPress, selected, stripe, tone, label }: ListCardProps) {
  const choosing = selected !== undefined;
  const look = [
    styles.card,
    tone && { backgroundColor: hues[tone].tint, borderColor: hues[tone].bright },
    selected && styles.selected,
  ];
  const content = (
    <>
      {stripe && <Stripe color={stripe} />}
      {choosing ? (
        <View style={styles.choice}>
          <View style={styles.content}>{children}</View>
          <CheckMark checked={selected} />
        </View>
      ) : (
        children
      )}
    </>
  );
  if (!onPress && !onLongPress) return <View style={look}>{content}</View>;
  return (
    <Touchable
      onPress={onPress}
      onLongPress={onLongPress}
      repeat={choosing}
      role={choosing ? 'checkbox' : 'article'}
      aria-checked={selected}
      aria-label={label}
      style={look}
      pressedStyle={styles.pressed}
    >
      {content}
    </Touchable>
  );
}

/** A card's coloured left edge, cut to its corners. */
export function Stripe({ color }: { color: string }) {
  return <View style={[styles.stripe, { backgroundColor: color }]} />;
}

type CheckMarkProps = { checked: boolean; /** For use on photos. */ square?: boolean; size?: number };

/** Checkbox of a selectable row or photo. */
export function CheckMark({ checked, square, size = 22 }: CheckMarkProps) {
  const shape: ViewStyle = { width: size, height: size, borderRadius: square ? radius.badge : size / 2 };
  return (
    <View style={[styles.box, shape, checked && styles.checked]}>
      {checked && <Icon name="check" size={size * 0.6} color={colors.onStrong} />}
    </View>
  );
}

const styles = StyleSheet.create({
  card: {
    gap: space.s,
    padding: space.l,
    backgroundColor: colors.surface,
    borderWidth: 1,
    borderColor: colors.border,
    borderRadius: radius.card,
    overflow: 'hidden',
  },
  selected: { backgroundColor: hues.primary.tint, borderColor: hues.primary.strong },
  pressed: { backgroundColor: colors.pressed },
  stripe: { position: 'absolute', top: 0, bottom: 0, left: 0, width: 4 },
  choice: { flexDirection: 'row', alignItems: 'center', gap: space.m },
  content: { flex: 1, gap: space.s },
  box: {
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.surface,
    borderWidth: 1.5,
    borderColor: colors.disabled,
  },
  checked: { backgroundColor: hues.primary.strong, borderColor: hues.primary.strong },
});
