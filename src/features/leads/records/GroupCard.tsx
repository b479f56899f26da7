import { StyleSheet, View } from 'react-native';

import { followupTypeLabel, getFollowupTypeStyle } from '@/records/vocabulary/followupTypes';
import { getEntryStatusColor, getFollowupRecordStatusColor } from '@/records/vocabulary/statusColors';
import { Badge, Button, colors, hues, ListCard, radius, space, Text } from '@/ui';

import { KindIcon } from '../followups/KindIcon';
import { leadEntryStatus } from '../rules/nameAndStatus';
import { type FollowupRecord, formatDate, tagsText } from './followupRecords';

type GroupCardProps = {
  groupKey: string;
  name: string;
  count: number;
  last: FollowupRecord;
  onOpen: (leadId: string) => void;
  onCopy: (groupKey: string) => void;
};

/**
 * A lead with its latest follow-up. Takes the group's parts, since the group is a new object after each change
 * of the filter.
 */
export function GroupCard({ groupKey, name, count, last, onOpen, onCopy }: GroupCardProps) {
  const { lead, leadId, type, time } = last;
  const kind = getFollowupTypeStyle(type);
  const tags = tagsText(lead);
  const status = lead?.customer_status;
  const entryStatus = leadEntryStatus(lead, '');
  return (
    <ListCard label={name} onPress={() => onOpen(leadId)}>
      <View style={styles.line}>
        <KindIcon {...kind} />
        <View style={styles.grow}>
          <Text variant="emphasis" numberOfLines={1}>
            {name}
          </Text>
          <Text variant="small" color={colors.textMuted}>
            {formatDate(time)}
          </Text>
        </View>
        <Badge label={`${count} 次`} bg={hues.primary.tint} text={hues.primary.strong} />
      </View>
      <View style={styles.chips}>
        {!!tags && (
          <Text variant="badge" color={hues.warning.strong} numberOfLines={2} style={styles.tags}>
            {tags}
          </Text>
        )}
        <Badge label={followupTypeLabel(type)} bg={kind.bg} text={kind.text} />
        {!!status && <Badge label={status} {...getFollowupRecordStatusColor(status)} />}
        {!!entryStatus && <Badge label={`入市：${entryStatus}`} {...getEntryStatusColor(entryStatus)} />}
      </View>
      <Text color={colors.textSecondary} numberOfLines={2}>
        {`${count > 1 ? '最近：' : ''}${last.content || '（无跟进内容）'}`}
      </Text>
      <View style={styles.line}>
        <Button label="复制" icon="copy" kind="soft" small onPress={() => onCopy(groupKey)} />
      </View>
    </ListCard>
  );
}

const styles = StyleSheet.create({
  line: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  grow: { flex: 1 },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: space.xs },
  tags: {
    flexShrink: 1,
    paddingHorizontal: space.s,
    paddingVertical: 2,
    borderRadius: radius.badge,
    backgroundColor: hues.warning.tint,
  },
});
