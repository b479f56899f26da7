import type { ReactElement, Ref } from 'react';
import {
  FlatList,
  type FlatListProps,
  type ScrollViewProps,
  SectionList,
  type SectionListProps,
} from 'react-native';

import { RefreshControl } from '../refreshControl';
import { KeyboardAwareScrollView } from './keyboardScroll';

type ListScrollProps = ScrollViewProps & { refreshing?: boolean | null; onRefresh?: (() => void) | null };

/** Adds pull-to-refresh, which lists leave to their scroll view if it isn't the default one. */
export function renderScrollComponent({
  refreshing,
  onRefresh,
  ...props
}: ListScrollProps): ReactElement<ScrollViewProps> {
  const pull = onRefresh ? (
    <RefreshControl refreshing={refreshing ?? false} onRefresh={onRefresh} />
  ) : undefined;
  return <KeyboardAwareScrollView {...props} refreshControl={props.refreshControl ?? pull} />;
}

export function KeyboardAwareFlatList<Item>(props: FlatListProps<Item> & { ref?: Ref<FlatList<Item>> }) {
  return <FlatList {...props} renderScrollComponent={renderScrollComponent} />;
}

export function KeyboardAwareSectionList<Item, Section>(
  props: SectionListProps<Item, Section> & { ref?: Ref<SectionList<Item, Section>> },
) {
  return <SectionList {...props} renderScrollComponent={renderScrollComponent} />;
}
