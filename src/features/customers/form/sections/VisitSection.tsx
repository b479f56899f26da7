import { useLayoutEffect } from 'react';
import { StyleSheet, View } from 'react-native';

import { isNativePlatform } from '@/features/reminders';
import {
  FORMAL_CUSTOMER_STATUS_OPTIONS,
  SIGNED_WITH_US,
  shouldShowFollowUpSchedule,
  VISIT_TYPE_OPTIONS,
} from '@/records/vocabulary/vocabularies';
import { space, SwitchRow } from '@/ui';

import { isUnderContract } from '../customerFormState';
import { useField, useFormFields, useFormView } from '../FormContext';
import { FormChoice, FormDate, FormField, FormSection, FormText, FormTime, GroupHeading } from './formParts';
import { NoteField } from './NoteField';
import { QuickFollowUps } from './QuickFollowUps';
import { SigningFields } from './SigningFields';

type VisitSectionProps = { needsNote: boolean; onStatusChange: (status: string) => void };

export function VisitSection({ needsNote, onStatusChange }: VisitSectionProps) {
  const status = useField('status');
  const view = useFormView();
  // A new status also adds or removes fields above it.
  useLayoutEffect(() => view.restorePosition(), [view, status]);
  return (
    <FormSection title="跟进安排" icon="calendar-days">
      <FormChoice
        name="visitType"
        label="拜访类型"
        required
        options={VISIT_TYPE_OPTIONS}
        placeholder="请选择拜访类型"
      />
      <FormDate name="visitDate" label="拜访日期" placeholder="请选择拜访日期" />
      <FormChoice
        name="status"
        choose={(value) => {
          view.rememberPosition('status');
          onStatusChange(value);
        }}
        label="客户状态"
        required
        options={FORMAL_CUSTOMER_STATUS_OPTIONS}
        placeholder="请选择客户状态"
      />
      {isUnderContract(status) && <SigningFields isOurs={status === SIGNED_WITH_US} />}
      <FormText
        name="monthlyVolume"
        label="月预估用电量（万度）"
        required
        keypad="decimal"
        placeholder="请输入预估月用电量"
      />
      {shouldShowFollowUpSchedule(status) && <FollowUpFields />}
      <FormField label="拜访内容" required={needsNote}>
        <NoteField placeholder="请输入拜访内容..." />
      </FormField>
    </FormSection>
  );
}

function FollowUpFields() {
  const fields = useFormFields();
  const syncsCalendar = useField('syncsCalendar');
  return (
    <>
      <GroupHeading>预约跟进</GroupHeading>
      <View style={styles.pair}>
        <FormDate
          name="followUpDate"
          label="约定对接日期"
          required
          placeholder="点击选择日期"
          tight
          grow={3}
        />
        <FormTime name="followUpTime" label="约定对接时间" placeholder="点击选择时间" tight grow={2} />
      </View>
      <QuickFollowUps />
      {isNativePlatform() && (
        <SwitchRow
          title="同步到系统日历"
          hint="即使APP未运行也能收到提醒"
          value={syncsCalendar}
          onChange={(value) => fields.change({ syncsCalendar: value })}
        />
      )}
    </>
  );
}

const styles = StyleSheet.create({
  pair: { flexDirection: 'row', gap: space.m },
});
