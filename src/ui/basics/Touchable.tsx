import { NavigationContext } from 'expo-router/react-navigation';
import { use, useState, type ReactNode } from 'react';
import { Pressable, StyleSheet, type PressableProps, type StyleProp, type ViewStyle } from 'react-native';
import { dropRestOfTouch } from '@/platform/touches';
import { PressGuard } from './PressGuard';

type TouchableProps = Omit<PressableProps, 'onPress' | 'children' | 'style'> & {
  children?: ReactNode;
  /** May return a promise: further presses are ignored until it settles. */
  onPress?: () => unknown;
  /** Counts every press, however quick: for steppers, keys and checkboxes. */
  repeat?: boolean;
  onBusy?: (busy: boolean) => void;
  style?: StyleProp<ViewStyle>;
  pressedStyle?: StyleProp<ViewStyle>;
};

/** Pressable area that treats a double tap as one press. */
export function Touchable({
  onPress,
  onLongPress,
  repeat,
  onBusy,
  style,
  pressedStyle = styles.pressed,
  role = 'button',
  disabled,
  ...props
}: TouchableProps) {
  const [guard] = useState(() => new PressGuard());
  const screen = use(NavigationContext);
  const press = onPress && (repeat ? () => void onPress() : () => guard.press(onPress, screen, onBusy));
  return (
    <Pressable
      {...props}
      role={role}
      disabled={disabled}
      onPress={press}
      onLongPress={
        onLongPress &&
        ((event) => {
          dropRestOfTouch();
          onLongPress(event);
        })
      }
      style={({ pressed }) => [style, pressed && pressedStyle]}
    />
  );
}

const styles = StyleSheet.create({ pressed: { opacity: 0.6 } });
