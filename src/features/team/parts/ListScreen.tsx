import { type ReactElement, type ReactNode, useEffect, useRef } from 'react';
import { ActivityIndicator, type FlatList, StyleSheet, View } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { LoadFailure, StaleDataBanner } from '@/records/base/answers/Unanswered';
import { useOnDataOutdated } from '@/records/upkeep/useOnDataOutdated';
import {
  colors,
  hues,
  List,
  Pager,
  radius,
  RefreshControl,
  Screen,
  ScreenHeader,
  type ScreenHeaderProps,
  shadow,
  space,
} from '@/ui';

import type { Loaded } from '../backend/lists';

interface ListScreenProps<Item> {
  header: ScreenHeaderProps;
  /** Content between the header and the list, which doesn't scroll. */
  top?: ReactNode;
  items: readonly Item[];
  card: (item: Item) => ReactElement;
  /** Where the items come from. */
  source: Loaded<object>;
  /** Shown while the first items are loading, instead of a small spinner. */
  waiting?: ReactElement;
  /** Shown once it is known that there are no items. */
  empty?: ReactElement;
  /** Content above and below the items, which scrolls with them. */
  before?: ReactElement;
  after?: ReactElement;
  paging?: { page: number; pages: number; onGo: (page: number) => unknown };
  refresh?: { refreshing: boolean; onRefresh: () => void };
  /** Leaves no space between the cards, which have their own. */
  joined?: boolean;
  /** The screen's dialogs. */
  children?: ReactNode;
}

/** Common layout of the administration's lists. Rows stay while the next ones load. */
export function ListScreen<Item extends { id: string | number }>(props: ListScreenProps<Item>) {
  const { header, top, items, card, source, waiting, empty, before, after, paging, refresh, joined } = props;
  const { isLoading, isKnown, isStale, refusal } = useWatched(source);
  const reload = () => source.load();
  useOnDataOutdated(source.renew);
  const list = useRef<FlatList<Item>>(null);
  const page = paging?.page;
  useEffect(() => {
    list.current?.scrollToOffset({ offset: 0, animated: false });
  }, [page]);

  const pager = paging && paging.pages > 1 && (
    <Pager {...paging} text={`第 ${paging.page} 页 / 共 ${paging.pages} 页`} />
  );
  return (
    <Screen>
      <ScreenHeader {...header} />
      {isKnown && isStale && <StaleDataBanner onRetry={reload} busy={isLoading} />}
      {top}
      <View style={styles.fill}>
        <List
          ref={list}
          data={items}
          keyExtractor={({ id }) => String(id)}
          renderItem={({ item }) => card(item)}
          ListHeaderComponent={before}
          ListEmptyComponent={
            isLoading ? waiting : isKnown ? empty : <LoadFailure reason={refusal} onRetry={reload} />
          }
          ListFooterComponent={pager || after}
          refreshControl={refresh && <RefreshControl {...refresh} />}
          contentContainerStyle={[styles.content, !joined && styles.apart]}
          keyboardShouldPersistTaps="handled"
          keyboardDismissMode="on-drag"
          initialNumToRender={6}
        />
        {/* Over the rows, so that they don't jump with every load. */}
        {isLoading && !refresh?.refreshing && !(waiting && items.length === 0) && (
          <View role="status" aria-label="加载中" pointerEvents="none" style={styles.spinner}>
            <ActivityIndicator color={hues.primary.bright} />
          </View>
        )}
      </View>
      {props.children}
    </Screen>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  content: { flexGrow: 1, padding: space.l },
  apart: { gap: space.m },
  spinner: {
    position: 'absolute',
    top: space.l,
    alignSelf: 'center',
    padding: space.s,
    borderRadius: radius.pill,
    backgroundColor: colors.surface,
    ...shadow.float,
  },
});
