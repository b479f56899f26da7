import { useEffect, useState } from 'react';
import { ActivityIndicator, Animated, Easing, StyleSheet, View } from 'react-native';

import { dismissKeyboard } from '@/platform/keyboard';

import { Text } from '../basics/Text';
import { colors, dim, hues, radius, shadow, space } from '../basics/theme';
import { Overlay } from '../overlay/Overlay';

type LoadingProps = { text?: string; size?: 'small' | 'large' };

/** *large* in the middle of a screen that loads for the first time, *small* in a section. */
export function Loading({ text = '加载中…', size = 'large' }: LoadingProps) {
  return (
    <View style={[styles.loading, size === 'large' && styles.middle]} role="status" aria-label={text}>
      <ActivityIndicator size={size} color={hues.primary.bright} />
      {!!text && (
        <Text variant={size === 'large' ? 'body' : 'small'} color={colors.textMuted}>
          {text}
        </Text>
      )}
    </View>
  );
}

type BusyCoverProps = { text: string; hint?: string; background?: string };

/** Takes all touches and keys while something must not be disturbed: saving, importing, exporting, deleting. */
export function BusyCover({ text, hint, background = dim.busy }: BusyCoverProps) {
  useEffect(dismissKeyboard, []);
  return (
    <Overlay onBack={() => {}}>
      <View style={[styles.cover, { backgroundColor: background }]}>
        <BusyCard text={text} hint={hint} />
      </View>
    </Overlay>
  );
}

/** Loading card over part of a screen that stays usable. */
export function SoftCover({ text, hint }: Omit<BusyCoverProps, 'background'>) {
  return (
    <View style={[StyleSheet.absoluteFill, styles.cover]} pointerEvents="none">
      <BusyCard text={text} hint={hint} />
    </View>
  );
}

function BusyCard({ text, hint }: Omit<BusyCoverProps, 'background'>) {
  return (
    <View style={styles.card} role="status" aria-live="polite">
      <ActivityIndicator size="large" color={hues.primary.bright} />
      <Text align="center">{text}</Text>
      {!!hint && (
        <Text variant="small" color={colors.textMuted} align="center">
          {hint}
        </Text>
      )}
    </View>
  );
}

const PILL_TOP = 64;

/** Shown above the current rows of a list while it is being filtered again. */
export function BusyPill({ text = '正在筛选…' }: { text?: string }) {
  return (
    <View style={styles.pillPlace} pointerEvents="none">
      <View style={styles.pill} role="status">
        <ActivityIndicator size="small" color={hues.primary.bright} />
        <Text variant="small">{text}</Text>
      </View>
    </View>
  );
}

type ProgressBarProps = { /** From 0 to 1. */ value: number; color?: string; label?: string };

/** Animates the bar between two progress values. */
const BAR_MOTION = { duration: 220, easing: Easing.out(Easing.cubic), useNativeDriver: false };

export function ProgressBar({ value, color = hues.primary.bright, label }: ProgressBarProps) {
  const percent = Math.round(Math.min(1, Math.max(0, value || 0)) * 100);
  const [shown] = useState(() => new Animated.Value(percent));
  useEffect(() => {
    Animated.timing(shown, { toValue: percent, ...BAR_MOTION }).start();
  }, [shown, percent]);
  const width = shown.interpolate({ inputRange: [0, 100], outputRange: ['0%', '100%'] });
  return (
    <View
      style={styles.track}
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={percent}
    >
      <Animated.View style={[styles.bar, { width, backgroundColor: color }]} />
    </View>
  );
}

const styles = StyleSheet.create({
  loading: { alignItems: 'center', justifyContent: 'center', gap: space.m, padding: space.l },
  middle: { flex: 1, minHeight: 240 },
  cover: { flex: 1, alignItems: 'center', justifyContent: 'center' },
  card: {
    alignItems: 'center',
    gap: space.m,
    minWidth: 160,
    maxWidth: 280,
    padding: space.xl,
    backgroundColor: colors.surface,
    borderRadius: radius.sheet,
    ...shadow.float,
  },
  pillPlace: { position: 'absolute', zIndex: 1, top: PILL_TOP, left: 0, right: 0, alignItems: 'center' },
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.s,
    paddingHorizontal: space.l,
    paddingVertical: space.s,
    backgroundColor: colors.surface,
    borderRadius: radius.pill,
    ...shadow.float,
  },
  track: { height: 8, borderRadius: 4, backgroundColor: colors.border, overflow: 'hidden' },
  bar: { height: '100%', borderRadius: 4 },
});
