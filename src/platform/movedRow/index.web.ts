import { type Ref, useLayoutEffect, useRef } from 'react';
import type { LayoutChangeEvent, View, ViewProps } from 'react-native';

/**
 * Returns the `ref` for a list row, and reports the row's new place when it has moved. A browser only reports
 * changes of size. When a thousand groups open, the list would look for the moved rows at their old place, not
 * find the end of its window, and render all rows.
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
