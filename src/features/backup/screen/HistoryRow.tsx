import { StyleSheet, View } from 'react-native';

import {
  Badge,
  colors,
  hues,
  Icon,
  IconButton,
  type IconName,
  iconSize,
  ListCard,
  space,
  Text,
  type Tone,
} from '@/ui';

import {
  type BackupRecord,
  formatBackupTime,
  formatDateRange,
  type RecordCount,
  WITH_PHOTOS,
} from '../logs/history';

const COUNTS: readonly [keyof RecordCount, label: string, Tone][] = [
  ['customers', '客户', 'neutral'],
  ['visits', '拜访', 'neutral'],
  ['outcallCustomers', '外呼', 'neutral'],
  ['fuelRecords', '油费', 'neutral'],
  ['reminders', '提醒', 'neutral'],
  ['sitePhotos', '现场照片', 'primary'],
  ['electricityBills', '电费账单', 'orange'],
  ['pdfFiles', 'PDF文件', 'danger'],
];

function lookOf({ type, fileType }: BackupRecord): { icon: IconName; tone: Tone } {
  if (type === 'import') return { icon: 'file-import', tone: 'success' };
  return fileType === 'zip'
    ? { icon: 'file-zipper', tone: 'purple' }
    : { icon: 'file-code', tone: 'primary' };
}

const Tag = ({ label, tone }: { label: string; tone: Tone }) => (
  <Badge label={label} bg={hues[tone].tint} text={hues[tone].strong} />
);

const Fact = ({ label, value }: { label: string; value: string }) => (
  <View style={styles.line}>
    <Text variant="small" color={colors.textMuted}>
      {label}
    </Text>
    <Text variant="small">{value}</Text>
  </View>
);

type HistoryRowProps = { record: BackupRecord; onReshare: () => void; onDelete: () => void };

export function HistoryRow({ record, onReshare, onDelete }: HistoryRowProps) {
  const { fileName, timestamp, type, recordCount, totalRecords, dateRange } = record;
  const { icon, tone } = lookOf(record);
  return (
    <ListCard label={fileName} onLongPress={onReshare}>
      <View style={styles.line}>
        <Icon name={icon} size={iconSize.button} color={hues[tone].bright} aligned />
        <View style={styles.grow}>
          <View style={styles.line}>
            <Text strong numberOfLines={1} style={styles.shrink}>
              {fileName}
            </Text>
            {type === 'import' ? <Tag label="导入" tone="success" /> : <Tag label="导出" tone="orange" />}
          </View>
          <Text variant="caption" color={colors.textMuted}>
            {formatBackupTime(timestamp)}
          </Text>
        </View>
        <IconButton icon="trash-can" label="删除记录" tone="danger" size={iconSize.row} onPress={onDelete} />
      </View>
      <Fact label="数据条数" value={`${totalRecords} 条`} />
      <Fact label="日期范围" value={formatDateRange(dateRange)} />
      <View style={styles.tags}>
        {COUNTS.filter(([name]) => (recordCount[name] ?? 0) > 0).map(([name, label, hue]) => (
          <Tag key={name} label={`${label} ${recordCount[name]}`} tone={hue} />
        ))}
        {recordCount.photos === WITH_PHOTOS && <Tag label="含照片" tone="purple" />}
      </View>
    </ListCard>
  );
}

const styles = StyleSheet.create({
  line: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  grow: { flex: 1 },
  shrink: { flexShrink: 1 },
  tags: { flexDirection: 'row', flexWrap: 'wrap', gap: space.xs, marginTop: space.xs },
});
