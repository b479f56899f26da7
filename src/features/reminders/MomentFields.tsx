import { StyleSheet, View } from 'react-native';

import { DateField, TimeField } from '@/core/fields/DateField';
import { space } from '@/ui';

interface MomentFieldsProps {
  date: string;
  time: string;
  dateLabel?: string;
  timeLabel?: string;
  onChange: (changes: { date: string } | { time: string }) => void;
}

/** The day and the time of a reminder, side by side. */
export function MomentFields({ date, time, dateLabel, timeLabel, onChange }: MomentFieldsProps) {
  return (
    <View style={styles.row}>
      <View style={styles.date}>
        <DateField
          label={dateLabel}
          placeholder="YYYY-MM-DD"
          short
          tight
          value={date}
          onChange={(chosen) => onChange({ date: chosen })}
        />
      </View>
      <View style={styles.time}>
        <TimeField
          label={timeLabel}
          placeholder="HH:MM"
          tight
          value={time}
          onChange={(chosen) => onChange({ time: chosen })}
        />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', gap: space.m },
  date: { flex: 3 },
  time: { flex: 2 },
});
