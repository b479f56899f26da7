import { memo } from 'react';
import { StyleSheet, View } from 'react-native';

import type { Reminder } from '@/records/reminders';
import {
  Badge,
  type BadgeProps,
  colors,
  hues,
  Icon,
  ListCard,
  radius,
  space,
  taskStatusColors,
  Text,
} from '@/ui';

import type { Appointment } from './agenda';

interface CardProps {
  appointment: Appointment;
  /** Given in selection mode only. */
  selected?: boolean;
  onPress: (appointment: Appointment) => void;
}

function getBadgeStyle({ effective_status }: Reminder): BadgeProps {
  if (effective_status === 'completed') return { label: '已处理', ...taskStatusColors.done };
  if (effective_status === 'expired') return { label: '已过期', ...taskStatusColors.over };
  return { label: '待处理', ...taskStatusColors.waiting };
}

export const ReminderCard = memo(function ReminderCard({
  appointment,
  selected,
  onPress,
  onLongPress,
}: CardProps & { onLongPress: (appointment: Appointment) => void }) {
  const { reminder, isInCalendar } = appointment;
  const { customer_name, content, note, appointment_date, appointment_time } = reminder;
  return (
    <ListCard
      selected={selected}
      onPress={() => onPress(appointment)}
      onLongPress={() => onLongPress(appointment)}
    >
      <View style={styles.line}>
        <Text variant="emphasis" numberOfLines={1} style={styles.name}>
          {customer_name}
        </Text>
        {isInCalendar && (
          <View accessible role="img" aria-label="已同步到日历">
            <Icon name="calendar-check" color={hues.success.bright} />
          </View>
        )}
        <Badge {...getBadgeStyle(reminder)} />
      </View>
      <Text>{content || '待跟进'}</Text>
      {!!note && (
        <Text variant="small" color={colors.textMuted} numberOfLines={2}>
          {note}
        </Text>
      )}
      <Text color={colors.textSecondary} strong>
        {`${appointment_date} ${appointment_time}`}
      </Text>
    </ListCard>
  );
});

/** Card below the month view, without the date. */
export const DayCard = memo(function DayCard({
  appointment,
  position,
  selected,
  onPress,
}: CardProps & { position: number }) {
  const { reminder } = appointment;
  const { customer_name, content, note, appointment_time } = reminder;
  return (
    <ListCard selected={selected} onPress={() => onPress(appointment)}>
      <View style={styles.line}>
        <View style={styles.position}>
          <Text variant="badge" color={colors.onStrong}>
            {position}
          </Text>
        </View>
        <Text variant="emphasis" numberOfLines={1} style={styles.name}>
          {customer_name || '无客户'}
        </Text>
        <Badge {...getBadgeStyle(reminder)} />
      </View>
      {!!appointment_time && <Text color={colors.textSecondary} strong>{`时间 ${appointment_time}`}</Text>}
      <Text numberOfLines={2}>{content || '待跟进'}</Text>
      {!!note && (
        <Text variant="small" color={colors.textMuted} numberOfLines={1}>
          {note}
        </Text>
      )}
    </ListCard>
  );
});

const styles = StyleSheet.create({
  line: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  name: { flex: 1 },
  position: {
    minWidth: space.xl,
    minHeight: space.xl,
    paddingHorizontal: space.xs,
    borderRadius: radius.pill,
    backgroundColor: hues.primary.strong,
    alignItems: 'center',
    justifyContent: 'center',
  },
});
