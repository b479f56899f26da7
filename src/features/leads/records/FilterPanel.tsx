import { StyleSheet, View } from 'react-native';

import type { UsageCounts } from '@/core/storage/usageCounts';
import type { Lead } from '@/records/base/leadTypes';
import {
  ELECTRICITY_USAGE_OPTIONS,
  FOLLOW_UP_TAGS,
  LEAD_CUSTOMER_STATUSES,
  LEAD_ENTRY_STATUSES,
} from '@/records/vocabulary/vocabularies';
import { colors, CustomDropdown, type DropdownOption, space, Text, TextField, textStyles } from '@/ui';

import { withNone } from '../form/leadControls';
import { type RecordFilter, regionOptions, stationOptions, type TimeRange } from './followupRecords';

const TIMES: readonly { value: TimeRange; label: string }[] = [
  { value: 'all', label: '全部时间' },
  { value: 'today', label: '今天' },
  { value: 'yesterday', label: '昨天' },
  { value: 'week', label: '本周' },
  { value: 'month', label: '本月' },
  { value: 'quarter', label: '近三个月' },
];

type FilterPanelProps = {
  filter: RecordFilter;
  leads: readonly Lead[];
  regionUses: UsageCounts;
  onChange: (changes: Partial<RecordFilter>) => void;
};

/**
 * Returns the options of the filter. Separate from the panel, so that they are collected once and not after
 * every choice.
 */
function useLeadOptions(leads: readonly Lead[], regionUses: UsageCounts) {
  'use memo';
  return { regions: regionOptions(leads, regionUses), stations: stationOptions(leads) };
}

export function FilterPanel({ filter, leads, regionUses, onChange }: FilterPanelProps) {
  const { regions, stations } = useLeadOptions(leads, regionUses);
  const choice = (name: Exclude<keyof RecordFilter, 'people'>, options: readonly DropdownOption[]) => (
    <CustomDropdown
      compact
      options={options}
      value={filter[name]}
      onValueChange={(value) => onChange({ [name]: value })}
      containerStyle={styles.share}
    />
  );
  const bound = (name: 'quoteLow' | 'quoteHigh', placeholder: string) => (
    <TextField
      keypad="decimal"
      placeholder={placeholder}
      value={filter[name]}
      onChangeText={(text) => onChange({ [name]: text })}
      wrapperStyle={styles.share}
      style={styles.bound}
    />
  );
  return (
    <>
      <View style={styles.row}>
        {choice('tag', withNone('全部跟进标签', FOLLOW_UP_TAGS))}
        {choice('status', withNone('全部状态', LEAD_CUSTOMER_STATUSES))}
      </View>
      <View style={styles.row}>
        {choice('entry', withNone('全部入市状态', LEAD_ENTRY_STATUSES))}
        {choice('time', TIMES)}
      </View>
      <View style={styles.row}>
        {choice('region', withNone('全部地区状态', regions))}
        {choice('usage', withNone('月电量', ELECTRICITY_USAGE_OPTIONS))}
      </View>
      <View style={styles.row}>
        {choice('station', withNone('全部供电所', stations))}
        <View style={[styles.share, styles.range]}>
          {bound('quoteLow', '报价最低')}
          <Text variant="small" color={colors.textMuted}>
            —
          </Text>
          {bound('quoteHigh', '报价最高')}
        </View>
      </View>
    </>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  share: { flex: 1, minWidth: 0, marginBottom: 0 },
  range: { flexDirection: 'row', alignItems: 'center', gap: 2 },
  bound: { fontSize: textStyles.small.fontSize, paddingHorizontal: space.xs, textAlign: 'center' },
});
