import { memo, type Ref, startTransition, useEffect, useState } from 'react';
import { FlatList, type FlatListProps, type ListRenderItem, type ListRenderItemInfo } from 'react-native';

import { renderScrollComponent } from '@/platform/keyboard';

import { firstRowsOf } from './firstRows';

export type ListProps<Item> = Omit<FlatListProps<Item>, 'data' | 'renderItem' | 'keyExtractor'> & {
  data: readonly Item[] | null | undefined;
  renderItem: ListRenderItem<Item>;
  keyExtractor: (item: Item, index: number) => string;
  ref?: Ref<FlatList<Item>>;
};

/** A row a frame keeps up with any finger, and never makes one wait. */
const PACE = { maxToRenderPerBatch: 1, updateCellsBatchingPeriod: 8, windowSize: 5 };

/**
 * The list of a screen. It draws a screenful at once (`initialNumToRender` says how many rows that is) and the others
 * one by one, also when other rows take the place of those before. A row is drawn again only when its item,
 * `renderItem` or `extraData` has changed.
 */
export function List<Item>({ data, renderItem, onScroll, onEndReached, ...props }: ListProps<Item>) {
  const { keyExtractor, extraData, initialNumToRender = 10 } = props;
  // Further down, a shorter list would lose its place.
  const [isAtTop, setAtTop] = useState(true);
  const [before, setBefore] = useState(data);
  useEffect(() => startTransition(() => setBefore(data)), [data]);
  const rows = isAtTop && data && before ? firstRowsOf(data, before, keyExtractor, initialNumToRender) : data;
  return (
    <FlatList
      {...PACE}
      {...props}
      data={rows}
      renderItem={(row) => <Row {...row} render={renderItem} extraData={extraData} />}
      onEndReached={rows === data ? onEndReached : undefined}
      onScroll={(event) => {
        setAtTop(event.nativeEvent.contentOffset.y <= 0);
        onScroll?.(event);
      }}
    />
  );
}

/** What `Screen` makes of a list that is its own child. */
export function KeyboardAwareList<Item>(props: ListProps<Item>) {
  return <List {...props} renderScrollComponent={renderScrollComponent} />;
}

type RowProps<Item> = ListRenderItemInfo<Item> & { render: ListRenderItem<Item>; extraData: unknown };

function DrawnRow<Item>({ render, item, index, separators }: RowProps<Item>) {
  // The compiler would not draw it again for `extraData`.
  'use no memo';
  return render({ item, index, separators });
}

const Row = memo(DrawnRow) as typeof DrawnRow;
