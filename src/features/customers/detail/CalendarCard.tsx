import { StyleSheet, View } from 'react-native';

import { formatDateWithWeekDay } from '@/core/lib/dateText';
import { Badge, Button, hues, Section, space, Text } from '@/ui';

type CalendarCardProps = {
  date: string;
  time: string;
  isSynced: boolean;
  onSync: () => Promise<void>;
  onRemove: () => Promise<void>;
};

/** The next follow-up, and whether the phone's calendar has an event for it. */
export function CalendarCard({ date, time, isSynced, onSync, onRemove }: CalendarCardProps) {
  return (
    <Section title="日历同步" icon="calendar-days" right={getSyncStatusBadge(isSynced)}>
      <View style={styles.content}>
        <Text>{`预约时间：${formatDateWithWeekDay(date)} ${time}`}</Text>
        {isSynced ? (
          <Button label="删除日历事件" icon="trash-can" kind="soft" tone="danger" small onPress={onRemove} />
        ) : (
          <Button label="同步到日历" icon="calendar-check" kind="soft" small onPress={onSync} />
        )}
      </View>
    </Section>
  );
}

export const getSyncStatusBadge = (isSynced: boolean) => (
  <View>
    {isSynced ? (
      <Badge label="已同步" bg={hues.success.tint} text={hues.success.strong} icon="calendar-check" />
    ) : (
      <Badge label="未同步" />
    )}
  </View>
);

const styles = StyleSheet.create({ content: { gap: space.m, paddingBottom: space.s } });
