import { StyleSheet, View } from 'react-native';

import type { Fields } from '@/records/base/fields';
import { getCustomerBadgeColor } from '@/records/vocabulary/statusColors';
import { Badge, colors, hues, ListCard, space, Text } from '@/ui';

import { KINDS } from './recordRows';
import type { RecordKind } from './userRecords';

interface RecordCardProps {
  kind: RecordKind;
  record: Fields;
  onOpen?: (id: string, isDraft: boolean) => void;
}

export function RecordCard({ kind, record, onOpen }: RecordCardProps) {
  const { title, subtitle, lines, isDraft = false, amount } = KINDS[kind].rowOf(record);
  return (
    <ListCard label={title} onPress={onOpen && (() => onOpen(String(record.id), isDraft))}>
      <View style={styles.head}>
        <Text variant="emphasis" numberOfLines={1} style={styles.title}>
          {title}
        </Text>
        {isDraft && <Badge label="暂存" {...getCustomerBadgeColor('暂存')} />}
        {!!amount && (
          <Text variant="emphasis" color={hues.orange.strong}>
            {amount}
          </Text>
        )}
      </View>
      <Text color={colors.textSecondary} numberOfLines={1}>
        {subtitle}
      </Text>
      {lines.map(
        ({ text, most, isMarked }, index) =>
          !!text && (
            <Text
              key={index}
              variant="small"
              strong={isMarked}
              color={isMarked ? hues.orange.strong : colors.textMuted}
              numberOfLines={most}
            >
              {text}
            </Text>
          ),
      )}
    </ListCard>
  );
}

const styles = StyleSheet.create({
  head: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  title: { flex: 1 },
});
