import { StyleSheet, View } from 'react-native';

import { makePhoneCall } from '@/core/navigation/phoneCall';
import { deleteLocalAppointment, updateLocalAppointment } from '@/records/leads';
import {
  Avatar,
  Badge,
  colors,
  Fact,
  hues,
  ListCard,
  MIN_TOUCH_SIZE,
  showAlert,
  showConfirm,
  showToast,
  space,
  taskStatusColors,
  Text,
  type Tone,
  Touchable,
} from '@/ui';

import { type AgendaItem, isReminderItem } from './agenda';

const sendToReminders = (action: string) =>
  showAlert('来自预约提醒', `这条是「预约提醒」里的记录，请到「提醒」页${action}。`);

type AppointmentCardProps = { item: AgendaItem; onOpen: (item: AgendaItem) => void; onChanged: () => void };

export function AppointmentCard({ item, onOpen, onChanged }: AppointmentCardProps) {
  const { id, customerName, appointmentDate, appointmentTime, region, phone, address, notes } = item;
  const isDone = item.status === 'done';

  const report = (change: Promise<void>, title: string) =>
    change.then(
      () => {
        showToast({ kind: 'success', title });
        onChanged();
      },
      (error: unknown) => console.error('[appointment] change failed:', error),
    );
  const markDone = () =>
    isReminderItem(item)
      ? sendToReminders('标记完成')
      : report(updateLocalAppointment(id, { status: 'done' }), '已标记为完成');
  const remove = () => {
    if (isReminderItem(item)) return sendToReminders('删除');
    const confirmed = () => void report(deleteLocalAppointment(id), '预约已删除');
    showConfirm('删除预约', `确定删除与「${customerName}」的预约吗？`, confirmed, {
      confirmText: '删除',
      danger: true,
    });
  };

  return (
    <ListCard label={customerName} onPress={() => onOpen(item)}>
      <View style={styles.line}>
        <Avatar name={customerName} />
        <View style={styles.grow}>
          <Text variant="emphasis" numberOfLines={2}>
            {customerName}
          </Text>
          <Text variant="small" color={colors.textSecondary} numberOfLines={2}>
            {`${appointmentDate}${appointmentTime ? ` ${appointmentTime}` : ''}${region ? ` · ${region}` : ''}`}
          </Text>
        </View>
        <Badge
          label={isDone ? '已完成' : '待跟进'}
          {...(isDone ? taskStatusColors.done : taskStatusColors.waiting)}
        />
      </View>
      <Fact icon="phone" text={phone || '-'} />
      <Fact icon="location-dot" text={address || '-'} />
      {!!notes && <Fact icon="note-sticky" text={notes} lines={2} />}
      <View style={styles.footer}>
        <Action label="拨号" onPress={() => makePhoneCall(phone)} />
        {!isDone && <Action label="标记完成" tone="success" onPress={markDone} />}
        <Action label="看客户" onPress={() => onOpen(item)} />
        <Action label="删除" tone="danger" onPress={remove} />
      </View>
    </ListCard>
  );
}

/** Narrow text button: four fit side by side on a small phone. */
function Action({
  label,
  tone = 'primary',
  onPress,
}: {
  label: string;
  tone?: Tone;
  onPress: () => unknown;
}) {
  return (
    <Touchable onPress={onPress} aria-label={label} style={styles.action}>
      <Text strong color={hues[tone].strong} numberOfLines={1}>
        {label}
      </Text>
    </Touchable>
  );
}

const styles = StyleSheet.create({
  line: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  grow: { flex: 1 },
  /** Leaves room for the floating button on the right. */
  footer: {
    flexDirection: 'row',
    paddingRight: space.xxl,
    marginBottom: -space.l,
    borderTopWidth: 1,
    borderTopColor: colors.border,
  },
  action: { flexGrow: 1, minHeight: MIN_TOUCH_SIZE, alignItems: 'center', justifyContent: 'center' },
});
