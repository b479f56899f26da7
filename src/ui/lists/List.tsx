import {
  createContext,
  memo,
  type ReactNode,
  type Ref,
  startTransition,
  use,
  useEffect,
  useState,
} from 'react';
import {
  type CellRendererProps,
  FlatList,
  type FlatListProps,
  StyleSheet,
  View,
  type ViewStyle,
} from 'react-native';

import { renderScrollComponent } from '@/platform/keyboard';
import { useMovedRow } from '@/platform/movedRow';

import { firstRowsOf } from './firstRows';

type RenderRow<Item> = (row: { item: Item; index: number }) => ReactNode;

type ListProps<Item> = Omit<
  FlatListProps<Item>,
  'data' | 'renderItem' | 'keyExtractor' | 'ItemSeparatorComponent' | 'numColumns'
> & {
  data: readonly Item[] | null | undefined;
  renderItem: RenderRow<Item>;
  keyExtractor: (item: Item, index: number) => string;
  ref?: Ref<FlatList<Item>>;
};

/** Draws one row per frame, which keeps up with any scrolling and never delays a touch. */
const PACE = { maxToRenderPerBatch: 1, updateCellsBatchingPeriod: 8, windowSize: 5 };

/**
 * List for a screen. It draws the first `initialNumToRender` rows at once and the others one by one, also after
 * the rows have been replaced. A row is redrawn only when its item, `renderItem` or `extraData` changes.
 */
export function List<Item>({
  data,
  renderItem,
  extraData,
  onScroll,
  onEndReached,
  contentContainerStyle,
  ListHeaderComponentStyle,
  ...props
}: ListProps<Item>) {
  const { keyExtractor, initialNumToRender = 10 } = props;
  // Only at the top: further down, a shortened list would lose its scroll position.
  const [isAtTop, setAtTop] = useState(true);
  const [before, setBefore] = useState(data);
  useEffect(() => startTransition(() => setBefore(data)), [data]);
  const rows = isAtTop && data && before ? firstRowsOf(data, before, keyExtractor, initialNumToRender) : data;
  // The gap goes into the cells: a window that ends between two of them makes the list draw all its rows.
  const { gap, ...content } = StyleSheet.flatten(contentContainerStyle) ?? {};
  const spacing = { paddingBottom: Number(gap ?? 0) };
  return (
    <RowContext value={{ renderItem, extraData, spacing }}>
      <FlatList
        {...PACE}
        {...props}
        data={rows}
        contentContainerStyle={content}
        ListHeaderComponentStyle={[spacing, ListHeaderComponentStyle]}
        renderItem={nothing}
        CellRendererComponent={Cell}
        onEndReached={rows === data ? onEndReached : undefined}
        onScroll={(event) => {
          setAtTop(event.nativeEvent.contentOffset.y <= 0);
          onScroll?.(event);
        }}
      />
    </RowContext>
  );
}

/** Replaces a `List` that is a direct child of `Screen`. */
export function KeyboardAwareList<Item>(props: ListProps<Item>) {
  return <List {...props} renderScrollComponent={renderScrollComponent} />;
}

const RowContext = createContext<{ renderItem: RenderRow<never>; extraData?: unknown; spacing?: ViewStyle }>({
  renderItem: nothing,
});

function nothing() {
  return null;
}

/** Draws the row inside the cell: the browser's list redraws every cell when one is added or removed. */
function DrawnCell({ item, index, style, onLayout, onFocusCapture }: CellRendererProps<unknown>) {
  // With the React compiler's memoization, the row would not be redrawn when `extraData` changes.
  'use no memo';
  const { renderItem, spacing } = use(RowContext);
  const row = useMovedRow(index, onLayout);
  return (
    <View ref={row} style={[style, spacing]} onLayout={onLayout} {...{ onFocusCapture }}>
      {renderItem({ item: item as never, index })}
    </View>
  );
}

const Cell = memo(DrawnCell, (before, now) => before.item === now.item && before.index === now.index);
