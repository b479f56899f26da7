import { type Ref, useLayoutEffect, useRef } from 'react';
import type { LayoutChangeEvent, View, ViewProps } from 'react-native';

/**
 * The `ref` of a list's row. A browser tells of a row's size but not of its place: when a thousand groups open, the list
 * would look for the moved rows where they were, not find the end of its window, and draw all rows there are.
 */
export function useMovedRow(index: number, onLayout: ViewProps['onLayout']): Ref<View> {
  const row = useRef<View>(null);
  const before = useRef(index);
  useLayoutEffect(() => {
    if (before.current === index) return;
    before.current = index;
    row.current?.measure((x, y, width, height) =>
      onLayout?.({ nativeEvent: { layout: { x, y, width, height } } } as LayoutChangeEvent),
    );
  }, [index, onLayout]);
  return row;
}
