import type { ViewStyle } from 'react-native';
import { colors, space } from './theme';

/** Layout styles that `Screen` accepts by name. Offered to features; none passes one. */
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
