import FontAwesome6 from '@expo/vector-icons/FontAwesome6';
import type glyphs from '@expo/vector-icons/build/vendor/react-native-vector-icons/glyphmaps/FontAwesome6Free.json';
import type { ComponentType } from 'react';
import { StyleSheet, Text, type TextProps } from 'react-native';
import { colorStyle, sizeStyle } from './sharedStyles';
import { colors, iconSize } from './theme';

export type IconName = keyof typeof glyphs;

type IconProps = {
  name: IconName;
  size?: number;
  color?: string;
  /** Gives all icons of one size the same width, so that the texts beside them line up. */
  aligned?: boolean;
};

/** Width of an aligned icon relative to its size; wide enough for the widest glyph. */
const ALIGNED_WIDTH = 1.25;

type IconSet = ComponentType<TextProps & { name: IconName; size: number; color: string }> & {
  glyphMap: Record<IconName, number>;
  getFontFamily(): string;
  loadFont(): Promise<void>;
};

const Solid: IconSet = FontAwesome6.StyledIconSet('solid');

let isFontLoaded = false;

// Loads the font when the app starts, so that the first screen already shows its icons.
void Solid.loadFont().then(() => (isFontLoaded = true));

/** Draws an icon. Screen readers skip it, since it always accompanies a text or a labelled button. */
export function Icon({ name, size = iconSize.row, color = colors.textSecondary, aligned }: IconProps) {
  const width = aligned && [styles.aligned, { width: size * ALIGNED_WIDTH }];
  // Until the font has loaded, the icon set's own component waits for it. Afterwards a text is used, which is
  // several times cheaper; a card has a dozen icons.
  if (!isFontLoaded) {
    return <Solid name={name} size={size} color={color} style={width} allowFontScaling={false} aria-hidden />;
  }
  const code = Solid.glyphMap[name];
  return (
    <Text
      style={[styles.glyph, sizeStyle(size), colorStyle(color), width]}
      selectable={false}
      allowFontScaling={false}
      aria-hidden
    >
      {code ? String.fromCodePoint(code) : '?'}
    </Text>
  );
}

const styles = StyleSheet.create({
  glyph: { fontFamily: Solid.getFontFamily(), fontWeight: 'normal', fontStyle: 'normal' },
  aligned: { flexShrink: 0, textAlign: 'center' },
});
