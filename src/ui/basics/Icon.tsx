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
  /** As wide as all others of its size, so that the texts beside them begin at one line. */
  aligned?: boolean;
};

/** In parts of the size: the widest glyphs fit. */
const ALIGNED_WIDTH = 1.25;

type IconSet = ComponentType<TextProps & { name: IconName; size: number; color: string }> & {
  glyphMap: Record<IconName, number>;
  getFontFamily(): string;
  loadFont(): Promise<void>;
};

const Solid: IconSet = FontAwesome6.StyledIconSet('solid');

let isFontLoaded = false;

// Started with the app, so that the first screen is drawn with its icons in place.
void Solid.loadFont().then(() => (isFontLoaded = true));

/** Decoration beside a text or inside a labelled button: it is not read out. */
export function Icon({ name, size = iconSize.row, color = colors.textSecondary, aligned }: IconProps) {
  const width = aligned && [styles.aligned, { width: size * ALIGNED_WIDTH }];
  // The set's own component waits for the font, at several times the cost of a text. A card has a dozen icons.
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
