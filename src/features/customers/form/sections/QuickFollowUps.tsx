import { StyleSheet, View } from 'react-native';

import { QUICK_FOLLOW_UPS } from '@/records/vocabulary/followupDates';
import { Button, space } from '@/ui';

import { useFormFields } from '../FormContext';
import { quickFollowUp } from '../formRules';

const ROWS = [QUICK_FOLLOW_UPS.slice(0, 3), QUICK_FOLLOW_UPS.slice(3)];

export function QuickFollowUps() {
  const fields = useFormFields();
  return (
    <View style={styles.rows}>
      {ROWS.map((row, index) => (
        <View key={index} style={styles.row}>
          {row.map(({ label, kind }) => (
            <Button
              key={kind}
              label={label}
              kind="soft"
              small
              grow
              onPress={() => fields.change(quickFollowUp(kind))}
            />
          ))}
        </View>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  rows: { gap: space.s },
  row: { flexDirection: 'row', gap: space.s },
});
