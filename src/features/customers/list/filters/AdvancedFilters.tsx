import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { DEFAULT_TEMPLATES, getAllNoteTemplates } from '@/core/fields/quickNotes';
import { CONTRACT_PROCESS_OPTIONS, RENEWAL_STATUS_OPTIONS } from '@/records/vocabulary/vocabularies';
import { Button, type DropdownOption, space, TextField } from '@/ui';

import { CONTRACT_EXPIRIES, type CustomerFilter, RENEWAL_DATES } from './filter';
import { FilterDropdown } from './FilterRows';

const plain = (values: readonly string[]): DropdownOption[] =>
  values.map((value) => ({ value, label: value }));

const RENEWALS = [{ value: '', label: '续约状态' }, ...RENEWAL_STATUS_OPTIONS];
const PROCESSES = [{ value: '', label: '合同进度' }, ...CONTRACT_PROCESS_OPTIONS];
const EXPIRIES = [{ value: '', label: '合同到期' }, ...plain(CONTRACT_EXPIRIES)];
const DATES = [{ value: '', label: '续约日期' }, ...plain(RENEWAL_DATES)];
const COUNTS = [
  { value: '', label: '拜访次数' },
  ...['1', '3', '5', '10'].map((value) => ({ value, label: `≥${value}次` })),
];
/** "0次" can only be set by the statistics. */
const WITH_UNVISITED = [...COUNTS, { value: '0', label: '0次' }];
const NO_NOTE: DropdownOption = { value: '', label: '拜访备注' };

const noteOption = (label: string): DropdownOption => ({
  value: label,
  label,
  icon: DEFAULT_TEMPLATES.find((template) => template.label === label)?.icon ?? 'comment',
});

interface AdvancedFiltersProps {
  filter: CustomerFilter;
  onFilter: (changes: Partial<CustomerFilter>) => unknown;
  /** Called while the note is being typed. */
  onNote: (note: string) => void;
  onClear: () => unknown;
}

/** Filters by contract, and by the number and notes of visits. */
export function AdvancedFilters({ filter, onFilter, onNote, onClear }: AdvancedFiltersProps) {
  const [notes, setNotes] = useState([NO_NOTE]);
  useEffect(
    () => void getAllNoteTemplates().then((labels) => setNotes([NO_NOTE, ...labels.map(noteOption)])),
    [],
  );
  return (
    <View style={styles.rows}>
      <View style={styles.row}>
        <FilterDropdown field="renewalStatus" options={RENEWALS} filter={filter} onFilter={onFilter} />
        <FilterDropdown field="contractProgress" options={PROCESSES} filter={filter} onFilter={onFilter} />
        <FilterDropdown field="contractExpiry" options={EXPIRIES} filter={filter} onFilter={onFilter} />
      </View>
      <View style={styles.row}>
        <FilterDropdown field="renewalDate" options={DATES} filter={filter} onFilter={onFilter} />
        <FilterDropdown
          field="visitCount"
          options={filter.visitCount === '0' ? WITH_UNVISITED : COUNTS}
          filter={filter}
          onFilter={onFilter}
        />
        <FilterDropdown field="visitNote" options={notes} filter={filter} onFilter={onFilter} />
      </View>
      <View style={styles.row}>
        <View style={styles.cell}>
          <TextField
            value={filter.visitNote}
            onChangeText={onNote}
            placeholder="输入自定义拜访备注关键词..."
            returnKeyType="search"
          />
        </View>
        <Button label="清除" kind="text" repeat onPress={onClear} />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  rows: { gap: space.s },
  row: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  cell: { flex: 1 },
});
