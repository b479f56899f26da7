import { StyleSheet, Text as NativeText, type TextProps as NativeTextProps } from 'react-native';
import { colorStyle } from './sharedStyles';
import { colors, MAX_FONT_SCALE, textStyles, type TextVariant } from './theme';

type TextProps = NativeTextProps & {
  variant?: TextVariant;
  color?: string;
  /** Weight 600 in a variant that has 400. */
  strong?: boolean;
  align?: 'left' | 'center' | 'right';
};

/** Text in one of the theme's sizes, with digits of equal width. Use it for all texts of the app. */
export function Text({
  variant = 'body',
  color = colors.text,
  strong,
  align,
  style,
  maxFontSizeMultiplier = MAX_FONT_SCALE,
  ...props
}: TextProps) {
  return (
    <NativeText
      {...props}
      maxFontSizeMultiplier={maxFontSizeMultiplier}
      style={[
        styles[variant],
        styles.figures,
        colorStyle(color),
        strong && styles.strong,
        align && styles[align],
        style,
      ]}
    />
  );
}

const styles = StyleSheet.create({
  ...textStyles,
  figures: { fontVariant: ['tabular-nums'] },
  strong: { fontWeight: '600' },
  left: { textAlign: 'left' },
  center: { textAlign: 'center' },
  right: { textAlign: 'right' },
});
