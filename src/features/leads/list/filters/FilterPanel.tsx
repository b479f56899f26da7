import { useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { RegionPicker } from '@/core/fields/RegionPicker';
import type { Lead } from '@/records/base/leadTypes';
import { storedRegionName } from '@/records/vocabulary/regionFilter';
import {
  ELECTRICITY_USAGE_OPTIONS,
  LEAD_CUSTOMER_STATUSES,
  LEAD_ENTRY_STATUSES,
} from '@/records/vocabulary/vocabularies';
import {
  Button,
  colors,
  CustomDropdown,
  type DropdownOption,
  DropdownTrigger,
  fieldBox,
  FieldLabel,
  space,
  Text,
  TextField,
} from '@/ui';

import { withNone } from '../../form/leadControls';
import { isPanelSet, type LeadFilter, NO_PANEL_FILTER, optionsIn } from './leadFilter';

const STATUSES = withNone('客户状态', LEAD_CUSTOMER_STATUSES);
const ENTRIES = withNone('入市状态', LEAD_ENTRY_STATUSES);
const USAGES = withNone('月电量', ELECTRICITY_USAGE_OPTIONS);
const WINDOWS: readonly DropdownOption[] = [
  { value: '', label: '跟进时间' },
  { value: 'today', label: '今天跟进' },
  { value: 'week', label: '本周跟进' },
  { value: 'month', label: '本月跟进' },
  { value: 'lastMonth', label: '上月跟进' },
  { value: 'none', label: '从未跟进' },
];

interface FilterControl {
  filter: LeadFilter;
  onFilter: (changes: Partial<LeadFilter>) => void;
}

interface FilterPanelProps extends FilterControl {
  leads: readonly Lead[];
  tagLibrary: readonly string[];
  isSummaryReady: boolean;
}

export function FilterPanel({ leads, tagLibrary, isSummaryReady, filter, onFilter }: FilterPanelProps) {
  const [isPickingRegion, setPickingRegion] = useState(false);
  const [isAdvancedOpen, setAdvancedOpen] = useState(false);
  const control = { filter, onFilter };
  const isAdvancedSet = Boolean(filter.power || filter.industry || filter.lowestPrice || filter.highestPrice);
  return (
    <View style={styles.panel}>
      <View style={styles.row}>
        <View style={styles.cell}>
          <DropdownTrigger
            compact
            // On a narrow phone "疏勒县" has room here, and "喀什地区疏勒县" does not.
            text={storedRegionName(filter.region) || '地区状态'}
            isEmpty={!filter.region}
            isChanged={!!filter.region}
            onPress={() => setPickingRegion(true)}
          />
        </View>
        <Choice field="status" options={STATUSES} {...control} />
        <Choice field="entry" options={ENTRIES} {...control} />
      </View>
      <View style={styles.row}>
        <Choice field="usage" options={USAGES} {...control} />
        <Choice field="tag" options={withNone('跟进标签', tagLibrary)} {...control} />
        {isSummaryReady ? (
          <Choice field="followup" options={WINDOWS} {...control} />
        ) : (
          <View style={styles.cell}>
            <View style={[fieldBox, styles.waiting]}>
              <ActivityIndicator size={14} color={colors.disabled} />
              <Text variant="small" color={colors.textMuted} numberOfLines={1}>
                跟进加载中
              </Text>
            </View>
          </View>
        )}
      </View>
      <View style={styles.row}>
        <Button
          label="高级筛选"
          icon="sliders"
          small
          repeat
          kind={isAdvancedOpen || isAdvancedSet ? 'soft' : 'text'}
          onPress={() => setAdvancedOpen(!isAdvancedOpen)}
        />
        {isPanelSet(filter) && (
          <Button label="清空筛选" icon="xmark" small kind="text" onPress={() => onFilter(NO_PANEL_FILTER)} />
        )}
      </View>
      {isAdvancedOpen && <Advanced leads={leads} {...control} />}
      <RegionPicker
        visible={isPickingRegion}
        value={filter.region}
        allowClear
        onConfirm={(region) => onFilter({ region, isRegionOfBar: false })}
        onClose={() => setPickingRegion(false)}
      />
    </View>
  );
}

function Advanced({ leads, filter, onFilter }: FilterControl & { leads: readonly Lead[] }) {
  const { power, industry } = optionsIn(leads, filter);
  const control = { filter, onFilter };
  const price = (field: 'lowestPrice' | 'highestPrice', placeholder: string) => (
    <TextField
      keypad="decimal"
      placeholder={placeholder}
      value={filter[field]}
      onChangeText={(text) => onFilter({ [field]: text })}
      wrapperStyle={styles.cell}
    />
  );
  return (
    <>
      <View style={styles.row}>
        <Choice field="power" options={withNone('供电所', power)} search="搜索供电所" {...control} />
        <Choice
          field="industry"
          options={withNone('行业类别', industry)}
          search="搜索行业类别"
          {...control}
        />
      </View>
      <FieldLabel label="实际报价区间（元/kWh）：一口价按报价，峰平谷按平段价" />
      <View style={styles.row}>
        {price('lowestPrice', '最低 如 0.20')}
        <Text color={colors.textMuted}>—</Text>
        {price('highestPrice', '最高 如 0.35')}
      </View>
    </>
  );
}

interface ChoiceProps extends FilterControl {
  field: Exclude<keyof LeadFilter, 'overdue' | 'isRegionOfBar'>;
  options: readonly DropdownOption[];
  /** Placeholder of the search field; without it, the list can't be searched. */
  search?: string;
}

function Choice({ field, options, search, filter, onFilter }: ChoiceProps) {
  return (
    <CustomDropdown
      compact
      options={options}
      value={filter[field]}
      onValueChange={(value) => onFilter({ [field]: value })}
      searchable={!!search}
      searchPlaceholder={search}
      containerStyle={styles.dropdown}
    />
  );
}

const styles = StyleSheet.create({
  panel: { gap: space.s, paddingHorizontal: space.l, paddingVertical: space.s },
  row: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  cell: { flex: 1 },
  dropdown: { flex: 1, marginBottom: 0 },
  waiting: { minHeight: 40, gap: space.xs, paddingHorizontal: space.s, backgroundColor: colors.page },
});
