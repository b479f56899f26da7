import { FlatList, StyleSheet, View } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { CardDialog, CheckMark, colors, hues, space, Text, Touchable } from '@/ui';

import { leadName } from '../../rules/nameAndStatus';
import { type BatchLookup, type BatchLookupRow, tickedResults } from './BatchLookup';

export function BatchLookupDialog({ lookup }: { lookup: BatchLookup }) {
  const { rows, total, work } = useWatched(lookup);
  if (rows.length === 0) return null;
  const isAsking = work === 'lookup';
  const ticked = tickedResults(rows).length;
  return (
    <CardDialog
      title="批量工商信息"
      ownScroll
      locked={work !== null}
      onClose={lookup.close}
      // The results took long to load: a tap outside must not discard them.
      onOutside={() => {}}
      buttons={[
        { label: '取消', disabled: work !== null, onPress: lookup.close },
        {
          label: isAsking ? '查询中…' : `一键填写(${ticked})`,
          disabled: isAsking || ticked === 0,
          onPress: lookup.handleBatchFill,
        },
      ]}
    >
      <Text variant="small" color={colors.textMuted} style={styles.progress}>
        {isAsking
          ? `正在查询 ${rows.length} / ${total} 家，请稍候…`
          : `共 ${rows.length} 家，勾选需要的后一键填写（仅补地址 / 法人 / 手机号）`}
      </Text>
      <FlatList
        data={rows}
        keyExtractor={({ customer }) => customer.id}
        renderItem={({ item }) => <LookupRow row={item} onToggle={lookup.toggle} />}
      />
    </CardDialog>
  );
}

function LookupRow({ row, onToggle }: { row: BatchLookupRow; onToggle: (row: BatchLookupRow) => void }) {
  const { customer, info, error, checked } = row;
  const name = leadName(customer, '未命名客户');
  const facts = {
    企业: info?.companyName,
    地址: info?.registeredAddress,
    法人: info?.legalRepresentative,
    电话: info?.contactPhone,
  };
  return (
    <Touchable
      role="checkbox"
      aria-checked={checked}
      aria-label={name}
      repeat
      onPress={() => onToggle(row)}
      style={styles.row}
    >
      <CheckMark checked={checked} />
      <View style={styles.grow}>
        <View style={styles.head}>
          <Text strong numberOfLines={1} style={styles.grow}>
            {name}
          </Text>
          {!!error && (
            <Text variant="small" color={hues.danger.strong} numberOfLines={2} style={styles.error}>
              {error}
            </Text>
          )}
        </View>
        {Object.entries(facts)
          .filter(([, value]) => value)
          .map(([label, value]) => (
            <Text key={label} variant="small" color={colors.textSecondary}>
              {`${label}：${value}`}
            </Text>
          ))}
      </View>
    </Touchable>
  );
}

const styles = StyleSheet.create({
  progress: { paddingHorizontal: space.l, paddingBottom: space.s },
  row: {
    flexDirection: 'row',
    gap: space.m,
    paddingHorizontal: space.l,
    paddingVertical: space.m,
    borderTopWidth: 1,
    borderTopColor: colors.border,
  },
  grow: { flex: 1 },
  head: { flexDirection: 'row', gap: space.s },
  error: { maxWidth: '50%' },
});
