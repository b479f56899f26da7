import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { RegionPicker } from '@/core/fields/RegionPicker';
import { getCustomerStatusColor, getEntryStatusColor } from '@/records/vocabulary/statusColors';
import {
  ELECTRICITY_USAGE_OPTIONS,
  LEAD_CUSTOMER_STATUSES,
  LEAD_ENTRY_STATUSES,
} from '@/records/vocabulary/vocabularies';
import {
  ChipRow,
  type ColorPair,
  CustomDropdown,
  type DropdownOption,
  FieldLabel,
  PickerField,
  Segmented,
  space,
  TextField,
} from '@/ui';

import { LEAD_PRICE_MODES } from '../rules/nameAndStatus';
import { type LeadForm, usageRangeChanges } from './leadForm';
import { type TextName, TEXTS } from './texts';

/** The controls that the forms and filters of leads share. */

/** Returns the options of a filter dropdown, starting with the one for no filter. */
export const withNone = (label: string, values: readonly string[]): DropdownOption[] => [
  { value: '', label },
  ...values.map((value) => ({ value, label: value })),
];

/** Returns the props that connect a control to its field: `chosen` for pickers, `typed` for text fields. */
export function controlsOf(form: LeadForm, change: (changes: Partial<LeadForm>) => void) {
  type Name = Exclude<keyof LeadForm, 'tags'>;
  const onChange = (name: Name) => (value: string) => change({ [name]: value });
  return {
    chosen: (name: Name) => ({ value: form[name], onChange: onChange(name) }),
    typed: (name: TextName) => ({ ...TEXTS[name], value: form[name], onChangeText: onChange(name) }),
  };
}

type Choice = { label?: string; value: string; onChange: (value: string) => void };

export function LeadRegionField({ label, value, onChange }: Choice) {
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <PickerField
        label={label}
        icon="location-dot"
        text={value}
        placeholder="点击选择地区 / 县市区"
        marked={!!value}
        onPress={() => setOpen(true)}
      />
      <RegionPicker
        visible={isOpen}
        value={value}
        allowClear
        clearLabel="不限地区"
        onConfirm={onChange}
        onClose={() => setOpen(false)}
      />
    </>
  );
}

type UsageBucketFieldProps = {
  /** Label of the option for no usage. */
  none: string;
  form: LeadForm;
  onChange: (changes: Partial<LeadForm>) => void;
};

/** Dropdown for the usage range. Stored text that isn't one of the ranges is shown as it is. */
export function UsageBucketField({ none, form, onChange }: UsageBucketFieldProps) {
  const options = ['', ...ELECTRICITY_USAGE_OPTIONS].map((bucket) => ({
    value: bucket,
    label: bucket || none,
    icon: 'bolt' as const,
  }));
  return (
    <CustomDropdown
      label="用电量（月体量）"
      options={options}
      value={form.electricity_usage}
      // Keeps a chosen value from being highlighted, as it would be in a filter.
      defaultValue={form.electricity_usage}
      onValueChange={(usage) => onChange(usageRangeChanges(form, usage))}
      containerStyle={styles.dropdown}
    />
  );
}

type LeadPrices = Record<'price_mode' | 'fixed_price' | 'peak_price' | 'flat_price' | 'valley_price', string>;

const MODES = LEAD_PRICE_MODES.map((mode) => ({ value: mode, label: mode }));
const FIXED = [['fixed_price', '固定价格(元/kWh)', '']] as const;
const TIME_OF_USE = [
  ['peak_price', '峰价(元/kWh)', '峰'],
  ['flat_price', '平价(元/kWh)', '平'],
  ['valley_price', '谷价(元/kWh)', '谷'],
] as const;

/** Changing the price mode hides the other mode's prices, but doesn't clear them. */
export function PriceFields({
  prices,
  onChange,
}: {
  prices: LeadPrices;
  onChange: (changes: Partial<LeadPrices>) => void;
}) {
  const mode = prices.price_mode === '峰平谷' ? '峰平谷' : '固定价';
  return (
    <View style={styles.prices}>
      <FieldLabel label="签约价格" />
      <Segmented options={MODES} value={mode} onChange={(price_mode) => onChange({ price_mode })} />
      {(mode === '峰平谷' ? TIME_OF_USE : FIXED).map(([field, placeholder, time]) => (
        <TextField
          key={field}
          keypad="decimal"
          placeholder={placeholder}
          // Tells the three fields apart once a price has replaced the placeholder.
          unit={prices[field] ? time : ''}
          value={prices[field]}
          onChangeText={(text) => onChange({ [field]: text })}
        />
      ))}
    </View>
  );
}

const chipsOf = (values: readonly string[], colorsOf: (value: string) => ColorPair) =>
  values.map((value) => ({ value, label: value, colors: colorsOf(value) }));

const STATUS_CHIPS = {
  customer: chipsOf(LEAD_CUSTOMER_STATUSES, getCustomerStatusColor),
  entry: chipsOf(LEAD_ENTRY_STATUSES, getEntryStatusColor),
};

/** Chips for one of a lead's two statuses. `onChange` is also called when the selected chip is pressed. */
export function StatusChips({ kind, label, value, onChange }: Choice & { kind: keyof typeof STATUS_CHIPS }) {
  return (
    <View>
      {!!label && <FieldLabel label={label} />}
      <ChipRow options={STATUS_CHIPS[kind]} value={value} onChange={onChange} />
    </View>
  );
}

const styles = StyleSheet.create({
  dropdown: { marginBottom: 0 },
  prices: { gap: space.s },
});
