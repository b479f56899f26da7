import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { todayKey } from '@/core/lib/dateKeys';
import { CardDialog, space, TextField } from '@/ui';

import { completeTypedDate, typedDayKey } from './agenda';

type DatePickerModalProps = {
  visible: boolean;
  title: string;
  /** The day as YYYY-MM-DD; today if empty. */
  value: string;
  onConfirm: (day: string) => void;
  onCancel: () => void;
};

/** A day, typed as year, month and day. */
export function DatePickerModal({ visible, ...dialog }: DatePickerModalProps) {
  return visible && <DayDialog {...dialog} />;
}

const PARTS = [
  { name: '年', length: 4 },
  { name: '月', length: 2 },
  { name: '日', length: 2 },
];

function DayDialog({ title, value, onConfirm, onCancel }: Omit<DatePickerModalProps, 'visible'>) {
  const [start] = useState(() => value || todayKey());
  /** Typed year, month and day; undefined where nothing was typed. */
  const [typed, setTyped] = useState<(string | undefined)[]>([undefined, undefined, undefined]);
  const parts = completeTypedDate(start, typed);
  const confirm = () => {
    const [year = '', month = '', day = ''] = parts;
    const key = typedDayKey(year, month, day);
    if (key) onConfirm(key);
  };
  return (
    <CardDialog
      title={title}
      onClose={onCancel}
      buttons={[
        { label: '取消', onPress: onCancel },
        { label: '确定', onPress: confirm },
      ]}
    >
      <View style={styles.row}>
        {PARTS.map(({ name, length }, at) => (
          <TextField
            key={name}
            keypad="integer"
            placeholder={name}
            unit={parts[at] ? name : ''}
            maxLength={length}
            selectTextOnFocus
            value={parts[at]}
            onChangeText={(text) => setTyped(typed.with(at, text))}
            wrapperStyle={at === 0 ? styles.year : styles.part}
          />
        ))}
      </View>
    </CardDialog>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', gap: space.s },
  year: { flex: 5, minWidth: 0 },
  part: { flex: 4, minWidth: 0 },
});
