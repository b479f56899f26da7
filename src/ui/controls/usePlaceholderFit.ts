import { useState } from 'react';
import type { LayoutChangeEvent } from 'react-native';

import { textStyles } from '../basics/theme';

const LARGEST = textStyles.field.fontSize;
const SMALLEST = textStyles.caption.fontSize;
/** Shorter placeholders fit into any field, so it needn't be measured. */
const LONG = 11;

/** Estimates the width of a text in Chinese characters; letters, digits and punctuation are narrower. */
const widthOf = (text: string) =>
  [...text].reduce((sum, sign) => sum + (sign > '~' ? 1 : /\w/.test(sign) ? 0.68 : 0.36), 0);

/** Reduces the font size of a placeholder that is too long for its field. Typed text keeps its size. */
export function usePlaceholderFit(placeholder = '', value: string | undefined, padding: number) {
  const [room, setRoom] = useState(Infinity);
  const width = widthOf(placeholder);
  if (width < LONG) return {};
  const fontSize = Math.max(SMALLEST, Math.min(LARGEST, Math.floor(room / width)));
  return {
    onLayout: ({ nativeEvent: { layout } }: LayoutChangeEvent) => {
      // A hidden screen has no width.
      if (layout.width > 0) setRoom(layout.width - 2 * padding);
    },
    style: value === '' && { fontSize },
  };
}
