import { LinearGradient } from 'expo-linear-gradient';
import type { ReactNode } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';

type Point = { x: number; y: number };

type GradientProps = {
  /** Two colours or more, from `start` to `end`. */
  colors: readonly [string, string, ...string[]];
  style?: StyleProp<ViewStyle>;
  children?: ReactNode;
  /** Start of the gradient in fractions of the size; by default it goes from top to bottom. */
  start?: Point;
  end?: Point;
};

/** A box with a gradient as its background. */
export function Gradient(props: GradientProps) {
  return <LinearGradient {...props} />;
}
