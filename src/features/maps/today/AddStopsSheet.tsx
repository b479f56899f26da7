import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { BottomSheet, PickList, SearchBox, space } from '@/ui';

import type { RouteStop } from './stops';

interface AddStopsSheetProps {
  candidates: readonly RouteStop[];
  /** Called with the IDs of the chosen stops; with none if the user cancels. */
  onDone: (chosen: readonly string[]) => void;
}

export function AddStopsSheet({ candidates, onDone }: AddStopsSheetProps) {
  const [chosen, setChosen] = useState<string[]>([]);
  const [search, setSearch] = useState('');
  const wanted = search.toLowerCase();
  const items = candidates
    .filter(({ name }) => name.toLowerCase().includes(wanted))
    .map(({ id, name, address }) => ({ value: id, label: name, detail: address }));
  const cancel = () => onDone([]);
  return (
    <BottomSheet
      title="添加客户到路线"
      maxHeight={0.75}
      ownScroll
      onClose={cancel}
      footer={[
        { label: '取消', onPress: cancel },
        {
          label: chosen.length > 0 ? `添加 (${chosen.length})` : '添加',
          disabled: chosen.length === 0,
          onPress: () => onDone(chosen),
        },
      ]}
    >
      <View style={styles.search}>
        <SearchBox value={search} onChange={setSearch} placeholder="搜索客户名称..." />
      </View>
      <View style={styles.list}>
        <PickList
          multi
          items={items}
          selected={chosen}
          onChange={setChosen}
          emptyText={search ? '没有找到匹配的客户' : '没有可添加的客户'}
        />
      </View>
    </BottomSheet>
  );
}

const styles = StyleSheet.create({
  search: { paddingHorizontal: space.l },
  list: { flexShrink: 1, paddingVertical: space.s },
});
