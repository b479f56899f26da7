import { useEffect, useState } from 'react';
import { Animated, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { nativeMotion } from '@/platform/motion';

import { Icon, type IconName } from '../basics/Icon';
import { Text } from '../basics/Text';
import { colors, type Hue, hues, iconSize, radius, shadow, space } from '../basics/theme';
import { Touchable } from '../basics/Touchable';
import { registerToastListener, type Toast, type ToastKind } from './toast';

const FADE_MS = 160;
const RISE = -16;

const looks: Record<ToastKind, { icon: IconName; hue: Hue }> = {
  success: { icon: 'circle-check', hue: hues.success },
  error: { icon: 'circle-xmark', hue: hues.danger },
  warning: { icon: 'triangle-exclamation', hue: hues.warning },
  info: { icon: 'circle-info', hue: hues.primary },
};

/** Shows toasts below the status bar. Mount it once, after `OverlayHost`. */
export function ToastHost() {
  const [toast, setToast] = useState<Toast | null>(null);
  useEffect(() => {
    registerToastListener(setToast);
    return () => registerToastListener(null);
  }, []);
  const clear = (gone: Toast) => setToast((current) => (current === gone ? null : current));
  return toast && <ToastCard key={toast.id} toast={toast} onGone={() => clear(toast)} />;
}

type ToastCardProps = { toast: Toast; onGone: () => void };

function ToastCard({ toast, onGone }: ToastCardProps) {
  const { kind, title, text, duration, onPress } = toast;
  const { icon, hue } = looks[kind] ?? looks.info;
  const { top } = useSafeAreaInsets();
  const [opacity] = useState(() => new Animated.Value(0));
  const [leaving, setLeaving] = useState(false);

  useEffect(() => {
    const fade = { toValue: leaving ? 0 : 1, duration: FADE_MS, useNativeDriver: nativeMotion };
    Animated.timing(opacity, fade).start();
    const timer = setTimeout(leaving ? onGone : () => setLeaving(true), leaving ? FADE_MS : duration);
    return () => clearTimeout(timer);
  }, [leaving, opacity, duration, onGone]);

  const press = () => {
    setLeaving(true);
    onPress?.();
  };
  const translateY = opacity.interpolate({ inputRange: [0, 1], outputRange: [RISE, 0] });
  return (
    <View style={[styles.place, { top: top + space.s }]} pointerEvents="box-none">
      <Animated.View style={[styles.shrink, { opacity, transform: [{ translateY }] }]}>
        <Touchable onPress={press} role="alert" aria-live="polite" style={styles.toast} disabled={leaving}>
          <Icon name={icon} size={iconSize.button} color={hue.bright} />
          <View style={styles.shrink}>
            {!!title && <Text strong>{title}</Text>}
            {!!text && (
              <Text variant={title ? 'small' : 'body'} color={title ? colors.textSecondary : colors.text}>
                {text}
              </Text>
            )}
          </View>
        </Touchable>
      </Animated.View>
    </View>
  );
}

const styles = StyleSheet.create({
  place: { position: 'absolute', left: space.l, right: space.l, alignItems: 'center' },
  shrink: { flexShrink: 1 },
  toast: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.m,
    maxWidth: 480,
    minHeight: 48,
    paddingHorizontal: space.l,
    paddingVertical: space.m,
    backgroundColor: colors.surface,
    borderRadius: radius.card,
    ...shadow.sheet,
  },
});
