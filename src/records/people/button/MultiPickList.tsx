import type { ReactNode } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';

import { space } from '@/ui/basics/theme';
import { SearchBox } from '@/ui/controls/SearchBox';
import { Loading } from '@/ui/feedback/busy';
import { EmptyState } from '@/ui/lists/EmptyState';
import { PickRow } from '@/ui/lists/PickList';

interface MultiPickListProps {
  items: readonly { id: string; name: string; sub?: string }[];
  /** Ids of the selected items. */
  selected: readonly string[];
  onToggle: (id: string) => void;
  emptyText: string;
  isLoading?: boolean;
  search: string;
  onSearch: (text: string) => void;
  /** Shown above the search field; scrolls with the list. */
  header?: ReactNode;
}

/** A searchable list with check marks. */
export function MultiPickList(props: MultiPickListProps) {
  const { items, selected, onToggle, emptyText, isLoading, search, onSearch, header } = props;
  const wanted = search.trim();
  const shown = items.filter(({ name, sub = '' }) => name.includes(wanted) || sub.includes(wanted));
  return (
    <FlatList
      data={shown}
      keyExtractor={({ id }) => id}
      renderItem={({ item: { id, name, sub } }) => (
        <PickRow
          item={{ value: id, label: name, detail: sub }}
          selected={selected.includes(id)}
          multi
          badge="已选"
          onPress={onToggle}
        />
      )}
      extraData={selected}
      ListHeaderComponent={
        <>
          {header}
          <View style={styles.search}>
            <SearchBox value={search} onChange={onSearch} />
          </View>
        </>
      }
      ListEmptyComponent={
        isLoading && items.length === 0 ? (
          <Loading size="small" />
        ) : (
          <EmptyState icon="users" title={emptyText} />
        )
      }
      keyboardShouldPersistTaps="handled"
    />
  );
}

const styles = StyleSheet.create({ search: { paddingHorizontal: space.l, paddingBottom: space.s } });
