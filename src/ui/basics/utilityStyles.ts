import type { ViewStyle } from 'react-native';
import { colors, space } from './theme';

/** Short names for the few arrangements that screens ask of their frame again and again. */
const utilityStyles = {
  padded: { padding: space.l },
  gap: { gap: space.m },
  center: { alignItems: 'center', justifyContent: 'center' },
  between: { justifyContent: 'space-between' },
  surface: { backgroundColor: colors.surface },
} as const satisfies Record<string, ViewStyle>;

export type UtilityClass = keyof typeof utilityStyles;

export const stylesOf = (classes: readonly UtilityClass[] = []): ViewStyle[] =>
  classes.map((name) => utilityStyles[name]);
