import { memo } from 'react';
import { StyleSheet, type TextStyle, View } from 'react-native';

import { digitsOf } from '@/core/exchange/spreadsheet';
import { momentText } from '@/core/lib/dateText';
import { lookUp } from '@/records/base/fields';
import { alertStyles, colors, fixed, hues, Icon, ListCard, radius, space, Text } from '@/ui';

import type { FuelHistoryItem } from './items';
import { deletedLines, formatValue, getMileageDiff, summaryLine } from './wording';

const ACTION_COLORS = { create: alertStyles.success.text, edit: fixed.route, delete: hues.danger.bright };

export const HistoryCard = memo(function HistoryCard({ item }: { item: FuelHistoryItem }) {
  const color = lookUp(ACTION_COLORS, item.action) ?? colors.textMuted;
  return (
    <ListCard>
      <View style={styles.head}>
        <View style={[styles.badge, { backgroundColor: `${color}20` }]}>
          <Icon name={item.action === 'delete' ? 'trash-can' : 'pen'} size={14} color={color} />
        </View>
        <Text strong numberOfLines={1} style={styles.grow}>
          {item.changed_by}
        </Text>
        <Text variant="small" color={colors.textMuted}>
          {momentText(item.changed_at) || '-'}
        </Text>
      </View>
      <Text>{summaryLine(item)}</Text>
      {item.action === 'edit' && <EditBoxes item={item} />}
      {item.action === 'delete' && <DeletedBox item={item} />}
    </ListCard>
  );
});

function EditBoxes({ item }: { item: FuelHistoryItem }) {
  const { field_name, old_value, new_value } = item;
  const hasOld = old_value !== null && old_value !== field_name;
  const difference = getMileageDiff(item);
  return (
    <>
      {field_name !== null && (
        <View style={styles.box}>
          <Text variant="small" color={colors.textSecondary}>
            {formatValue(field_name)}
          </Text>
          {hasOld && <Line label="详情:" value={formatValue(old_value)} />}
        </View>
      )}
      {hasOld && new_value !== null && (
        <View style={styles.box}>
          <Line label="原值:" value={formatValue(old_value)} look={styles.old} />
          <Line label="新值:" value={formatValue(new_value)} look={styles.more} />
          {difference !== null && (
            <Line
              label="变化:"
              value={`${difference < 0 ? '' : '+'}${digitsOf(difference)} 公里`}
              look={difference < 0 ? styles.less : styles.more}
            />
          )}
        </View>
      )}
    </>
  );
}

function DeletedBox({ item }: { item: FuelHistoryItem }) {
  const lines = deletedLines(item);
  return (
    <View style={[styles.box, styles.deleted]}>
      <Text variant="badge" color={hues.danger.strong}>
        {lines ? '已删除的记录内容:' : '记录已被永久删除'}
      </Text>
      {lines?.map(([label, value]) => (
        <Line key={label} label={label} value={value} />
      ))}
    </View>
  );
}

function Line({ label, value, look }: { label: string; value: string; look?: TextStyle }) {
  return (
    <View style={styles.line}>
      <Text variant="small" color={colors.textMuted}>
        {label}
      </Text>
      <Text variant="small" style={[styles.grow, look]}>
        {value}
      </Text>
    </View>
  );
}

const BADGE = 32;

const styles = StyleSheet.create({
  head: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  badge: {
    width: BADGE,
    height: BADGE,
    borderRadius: radius.pill,
    alignItems: 'center',
    justifyContent: 'center',
  },
  grow: { flex: 1 },
  box: { gap: space.xs, padding: space.m, backgroundColor: hues.neutral.tint, borderRadius: radius.field },
  deleted: { backgroundColor: hues.danger.tint },
  line: { flexDirection: 'row', gap: space.s },
  old: { color: hues.danger.strong, textDecorationLine: 'line-through' },
  less: { color: hues.danger.strong },
  more: { color: hues.success.strong },
});
