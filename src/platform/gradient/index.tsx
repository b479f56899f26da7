import { LinearGradient } from 'expo-linear-gradient';
import type { ReactNode } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';

type Point = { x: number; y: number };

type GradientProps = {
  /** Two colours or more, from `start` to `end`. */
  colors: readonly [string, string, ...string[]];
  style?: StyleProp<ViewStyle>;
  children?: ReactNode;
  /** In parts of the size; from the top to the bottom unless given. */
  start?: Point;
  end?: Point;
};

/** A box whose ground runs from one colour into the next. */
export function Gradient(props: GradientProps) {
  return <LinearGradient {...props} />;
}
