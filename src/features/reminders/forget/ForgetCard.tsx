import { StyleSheet, View } from 'react-native';

import { twoDigits } from '@/core/lib/dateKeys';
import { timeText } from '@/core/lib/dateText';
import { timeOf } from '@/records/base/times';
import { Badge, Button, colors, hues, Icon, ListCard, space, taskStatusColors, Text } from '@/ui';

import type { ForgetAction, ForgetReminder } from './ForgetReminders';

export const STATUSES = [
  { value: 'pending', label: '待触发', look: taskStatusColors.waiting },
  { value: 'triggered', label: '已触发', look: taskStatusColors.over },
  { value: 'completed', label: '已完成', look: taskStatusColors.done },
  { value: 'cancelled', label: '已取消', look: taskStatusColors.cancelled },
] as const;

/** Formats a time as "3-05 09:07". */
function fmtDT(value: string | null | undefined): string {
  const date = new Date(timeOf(value));
  if (Number.isNaN(date.getTime())) return value || '—';
  return `${date.getMonth() + 1}-${twoDigits(date.getDate())} ${timeText(date)}`;
}

const isOverdue = ({ status, remind_at }: ForgetReminder) =>
  status === 'pending' && timeOf(remind_at) <= Date.now();

interface ForgetCardProps {
  reminder: ForgetReminder;
  onAction: (id: ForgetReminder['id'], action: ForgetAction) => unknown;
}

export function ForgetCard({ reminder, onAction }: ForgetCardProps) {
  const { id, title, note, remind_at, status, customer_name, triggered_at } = reminder;
  const { label, look } = STATUSES.find(({ value }) => value === status) ?? STATUSES[0];
  const isLate = isOverdue(reminder);
  const timeColor = hues[isLate ? 'danger' : 'primary'].strong;
  return (
    <ListCard>
      <View style={styles.line}>
        <Icon name="stopwatch" color={hues.warning.bright} aligned />
        <Text variant="emphasis" numberOfLines={2} style={styles.text}>
          {title}
        </Text>
      </View>
      <View style={styles.line}>
        <Icon name="clock" color={timeColor} aligned />
        <Text color={timeColor} style={styles.text}>
          {fmtDT(remind_at) + (isLate ? ' · 已到点' : '')}
        </Text>
        <Badge label={label} {...look} />
      </View>
      {!!customer_name && (
        <View style={styles.line}>
          <Icon name="building" color={colors.disabled} aligned />
          <Text color={colors.textSecondary} numberOfLines={1} style={styles.text}>
            {customer_name}
          </Text>
        </View>
      )}
      {!!note && (
        <Text color={colors.textSecondary} numberOfLines={2}>
          {note}
        </Text>
      )}
      {!!triggered_at && (
        <Text variant="small" color={colors.textMuted}>
          {`触发于 ${fmtDT(triggered_at)}，已推送消息中心`}
        </Text>
      )}
      <View style={styles.buttons}>
        {status !== 'completed' && status !== 'cancelled' && (
          <>
            <Button label="取消" kind="soft" tone="neutral" small onPress={() => onAction(id, 'cancel')} />
            <Button label="完成" kind="soft" tone="success" small onPress={() => onAction(id, 'complete')} />
          </>
        )}
        <Button label="删除" kind="soft" tone="danger" small onPress={() => onAction(id, 'delete')} />
      </View>
    </ListCard>
  );
}

const styles = StyleSheet.create({
  line: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  text: { flex: 1 },
  buttons: { flexDirection: 'row', justifyContent: 'flex-end', gap: space.s },
});
