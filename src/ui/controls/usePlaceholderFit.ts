import { useState } from 'react';
import type { LayoutChangeEvent } from 'react-native';

import { textStyles } from '../basics/theme';

const LARGEST = textStyles.field.fontSize;
const SMALLEST = textStyles.caption.fontSize;
/** Shorter ones fit into any field, which is then not measured. */
const LONG = 11;

/** In Chinese characters; letters and digits are narrower, blanks and signs narrower still. */
const widthOf = (text: string) =>
  [...text].reduce((sum, sign) => sum + (sign > '~' ? 1 : /\w/.test(sign) ? 0.68 : 0.36), 0);

/** A placeholder that is too long for its line is written smaller; what is typed keeps its size. */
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
