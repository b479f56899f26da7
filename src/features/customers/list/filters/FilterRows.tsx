import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { RegionPicker } from '@/core/fields/RegionPicker';
import { longRegionName, storedRegionName } from '@/records/vocabulary/regionFilter';
import {
  BUSINESS_TYPE_OPTIONS,
  FORMAL_CUSTOMER_STATUS_OPTIONS,
  VISIT_TYPE_OPTIONS,
} from '@/records/vocabulary/vocabularies';
import { Button, CustomDropdown, type DropdownOption, DropdownTrigger, IconButton, space } from '@/ui';

import { DateRangeSheet } from './DateRangeSheet';
import { CUSTOM_TIME, type CustomerFilter, isFilterSet, NO_ADVANCED_FILTER, VISIT_TIMES } from './filter';

const withNone = (label: string, options: readonly DropdownOption[]): DropdownOption[] => [
  { value: '', label },
  ...options,
];

const STATUSES = withNone('状态类型', [
  ...FORMAL_CUSTOMER_STATUS_OPTIONS,
  { value: '暂存', label: '暂存', icon: 'floppy-disk' },
]);
const BUSINESS_TYPES = withNone('经营类型', BUSINESS_TYPE_OPTIONS);
const TIMES = withNone(
  '拜访时间',
  VISIT_TIMES.map((time) => ({ value: time, label: time })),
);
const VISIT_TYPES = withNone('拜访类型', VISIT_TYPE_OPTIONS);

interface FilterRowsProps {
  filter: CustomerFilter;
  onFilter: (changes: Partial<CustomerFilter>) => unknown;
  isMoreOpen: boolean;
  onToggleMore: () => void;
  onAdd: () => unknown;
}

export function FilterRows({ filter, onFilter, isMoreOpen, onToggleMore, onAdd }: FilterRowsProps) {
  const [picker, setPicker] = useState<'region' | 'dates' | null>(null);
  const { customStartDate, customEndDate } = filter;

  const handleTimeChange = ({ time }: Partial<CustomerFilter>) => {
    const isKept = time === CUSTOM_TIME && filter.time === time && customStartDate && customEndDate;
    if (time === CUSTOM_TIME && !isKept) setPicker('dates');
    void onFilter({ time });
  };
  const applyRegionFilter = (answer: string) => void onFilter({ route: storedRegionName(answer) });
  return (
    <View style={styles.rows}>
      <View style={styles.row}>
        <FilterDropdown field="status" options={STATUSES} filter={filter} onFilter={onFilter} />
        <View style={styles.cell}>
          <DropdownTrigger
            compact
            text={filter.route || '地区选择'}
            isEmpty={!filter.route}
            isChanged={!!filter.route}
            onPress={() => setPicker('region')}
          />
        </View>
        <FilterDropdown field="businessType" options={BUSINESS_TYPES} filter={filter} onFilter={onFilter} />
      </View>
      <View style={styles.row}>
        <FilterDropdown field="time" options={TIMES} filter={filter} onFilter={handleTimeChange} />
        <FilterDropdown field="visitType" options={VISIT_TYPES} filter={filter} onFilter={onFilter} />
        <View style={styles.actions}>
          <Button label="添加" icon="plus" small onPress={onAdd} />
          <IconButton
            icon="sliders"
            label={isMoreOpen ? '收起更多筛选' : '更多筛选'}
            kind={isMoreOpen ? 'soft' : 'plain'}
            tone={isMoreOpen || isFilterSet(filter, NO_ADVANCED_FILTER) ? 'primary' : 'neutral'}
            onPress={onToggleMore}
          />
        </View>
      </View>

      <RegionPicker
        visible={picker === 'region'}
        value={longRegionName(filter.route)}
        allowClear
        onConfirm={applyRegionFilter}
        onClose={() => setPicker(null)}
      />
      {picker === 'dates' && (
        <DateRangeSheet
          start={customStartDate}
          end={customEndDate}
          onChange={onFilter}
          onClose={() => setPicker(null)}
        />
      )}
    </View>
  );
}

interface FilterDropdownProps extends Pick<FilterRowsProps, 'filter' | 'onFilter'> {
  field: keyof CustomerFilter;
  /** The first option stands for no choice. */
  options: readonly DropdownOption[];
}

export function FilterDropdown({ field, options, filter, onFilter }: FilterDropdownProps) {
  return (
    <CustomDropdown
      compact
      options={options}
      value={filter[field]}
      onValueChange={(value) => void onFilter({ [field]: value })}
      containerStyle={styles.dropdown}
    />
  );
}

const styles = StyleSheet.create({
  rows: { gap: space.s },
  row: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  cell: { flex: 1 },
  // As wide as its buttons, so that no label is cut; the round one is higher than the selectors.
  actions: { flexDirection: 'row', alignItems: 'center', marginVertical: -2 },
  dropdown: { flex: 1, marginBottom: 0 },
});
