import { useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';

import { askToLeave } from '@/features/customers';
import { dismissKeyboard } from '@/platform/keyboard';
import { type FilledForm, refilled } from '@/records/base/changes';
import type { Lead } from '@/records/base/leadTypes';
import { useKeptInput } from '@/records/forms/keptInput';
import { FOLLOW_UP_TAGS } from '@/records/vocabulary/vocabularies';
import {
  BusyCover,
  ChipRow,
  FieldLabel,
  hues,
  ListCard,
  PageSheet,
  Screen,
  ScreenHeader,
  Segmented,
  space,
  Text,
  TextField,
  useAlert,
} from '@/ui';

import { getTagColor } from '../tags/tagText';
import { controlsOf, LeadRegionField, PriceFields, StatusChips, UsageBucketField } from './leadControls';
import {
  applyUsageNum,
  FORM_FIELDS_TOGETHER,
  formOf,
  hasUnsavedChanges,
  type LeadForm,
  usageSummary,
} from './leadForm';
import { furtherTexts } from './texts';

interface CustomerFormModalProps {
  /** Null for a new lead. */
  customer: Lead | null;
  onClose: () => void;
  /** Saves the lead, and closes the form if that works. */
  onSave: (filled: FilledForm<LeadForm>) => Promise<void>;
}

const PERIODS = [
  { value: '月', label: '月体量' },
  { value: '年', label: '年体量' },
] as const;

const TAGS = FOLLOW_UP_TAGS.map((tag) => ({ value: tag, label: tag, colors: getTagColor(tag) }));

/** Form for creating or editing a lead, open over the list while it is mounted. */
export function CustomerFormModal({ customer, onClose, onSave }: CustomerFormModalProps) {
  const title = customer ? '编辑线索客户' : '新建线索客户';
  const [shown, setShown] = useState(customer);
  const [filled, setFilled] = useState(() => ({ form: formOf(customer), baseline: formOf(customer) }));
  // The lead was reloaded: update the fields that the user hasn't changed.
  if (customer !== shown) {
    setShown(customer);
    setFilled((before) => refilled(before, formOf(customer), FORM_FIELDS_TOGETHER, ['tags']));
  }
  const { form } = filled;
  const [isSaving, setSaving] = useState(false);
  const change = (changes: Partial<LeadForm>) =>
    setFilled((before) => ({ ...before, form: { ...before.form, ...changes } }));
  const input = { current: () => filled, edit: change, together: FORM_FIELDS_TOGETHER };
  useKeptInput(['lead', customer?.id ?? ''], input, !isSaving);
  const { chosen, typed } = controlsOf(form, change);
  const summary = usageSummary(form);

  const alert = useAlert();
  const leave = async () => {
    dismissKeyboard();
    if (!hasUnsavedChanges(filled) || (await askToLeave(alert))) onClose();
  };
  const handleSave = async () => {
    dismissKeyboard();
    setSaving(true);
    await onSave(filled);
    setSaving(false);
  };
  return (
    <PageSheet label={title} onClose={leave}>
      <Screen>
        <ScreenHeader
          title={title}
          onBack={leave}
          backLabel="取消"
          actions={[{ label: '保存', onPress: handleSave, busy: isSaving }]}
        />
        <ScrollView contentContainerStyle={styles.page}>
          <ListCard>
            <View style={styles.fields}>
              <TextField {...typed('name')} />
              <LeadRegionField {...chosen('region')} />
              <TextField {...typed('address')} />
              <View style={styles.pair}>
                <TextField wrapperStyle={styles.half} {...typed('phone')} />
                <TextField wrapperStyle={styles.half} {...typed('legal_person')} />
              </View>
            </View>
          </ListCard>
          <ListCard>
            <View style={styles.fields}>
              <View style={styles.pair}>
                <TextField wrapperStyle={styles.narrow} {...typed('meter_number')} />
                <View style={styles.wide}>
                  <UsageBucketField none="用电量（月体量）" form={form} onChange={change} />
                </View>
              </View>
              <View style={styles.usage}>
                <TextField
                  label="按数值录入电量（选填，单位万度）"
                  placeholder="如 180"
                  keypad="decimal"
                  value={form.usageNumber}
                  onChangeText={(usageNumber) => change(applyUsageNum(form, { usageNumber }))}
                />
                <Segmented
                  options={PERIODS}
                  value={form.usagePeriod}
                  onChange={(usagePeriod) => change(applyUsageNum(form, { usagePeriod }))}
                />
                {!!summary && (
                  <Text variant="small" color={hues.primary.strong}>
                    {summary}
                  </Text>
                )}
              </View>
              {furtherTexts.map((name) => (
                <TextField key={name} {...typed(name)} />
              ))}
              <PriceFields prices={form} onChange={change} />
            </View>
          </ListCard>
          <ListCard>
            <StatusChips kind="customer" {...chosen('customer_status')} />
            <StatusChips kind="entry" {...chosen('entry_status')} />
            <View>
              <FieldLabel label="跟进标签（如高价客户）" />
              <ChipRow multi options={TAGS} value={form.tags} onChange={(tags) => change({ tags })} />
            </View>
          </ListCard>
        </ScrollView>
        {isSaving && <BusyCover text="正在保存…" hint="请勿重复点击" />}
      </Screen>
    </PageSheet>
  );
}

const styles = StyleSheet.create({
  page: { gap: space.m, padding: space.l },
  fields: { gap: space.l },
  pair: { flexDirection: 'row', flexWrap: 'wrap', columnGap: space.s, rowGap: space.l },
  half: { flex: 1 },
  narrow: { flexGrow: 1, flexBasis: 110, minWidth: 0 },
  /** Wraps to its own line on a narrow phone, so that the chosen range stays readable. */
  wide: { flexGrow: 1, flexBasis: 210 },
  usage: { gap: space.s },
});
