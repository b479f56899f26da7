import { FlatList, StyleSheet } from 'react-native';

import { CardDialog, colors, EmptyState, space, Text, Touchable } from '@/ui';

import type { NoAddrRow } from './rows/noAddress';

interface NoAddressDialogProps {
  rows: readonly NoAddrRow[];
  onOpen: (row: NoAddrRow) => void;
  onClose: () => void;
}

const detailsOf = ({ phone, region, source }: NoAddrRow) =>
  [phone, region && `地区：${region}`, `来源：${source}`].filter(Boolean).join(' · ');

/** Lists the customers without a detailed address. A tap opens one to add it. */
export function NoAddressDialog({ rows, onOpen, onClose }: NoAddressDialogProps) {
  const open = (row: NoAddrRow) => {
    onClose();
    if (row.id) onOpen(row);
  };
  return (
    <CardDialog title={`未填地址的客户（${rows.length}）`} ownScroll onClose={onClose}>
      <Text variant="small" color={colors.textMuted} style={styles.hint}>
        这些客户「详细地址」为空（只填了地区/线路，或压根没填），所以地图上靠地区定位、明细缺失。点进去补上地址即可。
      </Text>
      <FlatList
        data={rows}
        keyExtractor={({ id }, index) => id || String(index)}
        ListEmptyComponent={<EmptyState title="暂无数据（可能已全部补齐）" />}
        renderItem={({ item, index }) => (
          <Touchable onPress={() => open(item)} aria-label={item.name} style={styles.row}>
            <Text numberOfLines={1}>{`${index + 1}. ${item.name}`}</Text>
            <Text variant="small" color={colors.textMuted} numberOfLines={2}>
              {detailsOf(item)}
            </Text>
          </Touchable>
        )}
      />
    </CardDialog>
  );
}

const styles = StyleSheet.create({
  hint: { paddingHorizontal: space.l, paddingBottom: space.s },
  row: {
    marginHorizontal: space.l,
    paddingVertical: space.s,
    borderTopWidth: 1,
    borderTopColor: colors.border,
  },
});
