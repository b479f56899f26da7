import { StyleSheet, View } from 'react-native';

import {
  FORMAL_CUSTOMER_STATUS_OPTIONS,
  shouldShowFollowUpSchedule,
} from '@/records/vocabulary/vocabularies';
import { colors, fixed, hues, Icon, iconSize, radius, Section, Segmented, space, Text } from '@/ui';

import { useField, useFormFields } from '../form/FormContext';
import { FormChoice, FormDate, FormField, FormTime, GroupHeading } from '../form/sections/formParts';
import { QuickFollowUps } from '../form/sections/QuickFollowUps';
import type { FollowupCustomerSummary } from './visitForm';

/** A tap that closes one date dialog must not open the next. */
export const PICKER_REST_MS = 800;
const EARLIEST_DAY = '2000-01-01';

const VISIT_TYPES = [
  { value: '实地拜访', label: '实地拜访', icon: 'person-walking', color: fixed.green },
  { value: '电话拜访', label: '电话拜访', icon: 'phone', color: fixed.blue },
] as const;

type VisitBasicsProps = {
  customer: FollowupCustomerSummary | null;
  isDateLocked: boolean;
  isReadOnly: boolean;
  onStatusChange: (status: string) => void;
};

/** Customer, type and date of the visit, status and next follow-up. */
export function VisitBasics({ customer, isDateLocked, isReadOnly, onStatusChange }: VisitBasicsProps) {
  const fields = useFormFields();
  const visitType = useField('visitType');
  const status = useField('status');
  return (
    <Section>
      <View style={styles.content}>
        {customer && (
          <View style={styles.customer}>
            <View style={styles.mark}>
              <Icon name="building" size={iconSize.button} color={hues.primary.strong} />
            </View>
            <Text variant="title" numberOfLines={2} style={styles.fill}>
              {customer.shop_sign_name}
            </Text>
          </View>
        )}
        <FormField label="拜访类型">
          <Segmented
            look="card"
            options={VISIT_TYPES}
            value={visitType}
            onChange={(value) => fields.change({ visitType: value })}
          />
        </FormField>
        <View style={styles.group}>
          <FormDate
            name="visitDate"
            label="拜访日期"
            placeholder="请选择拜访日期"
            locked={isDateLocked}
            restMs={PICKER_REST_MS}
          />
          {isDateLocked && (
            <Text variant="small" color={colors.textMuted}>
              来自拍照记录的拍摄日期，不可修改
            </Text>
          )}
        </View>
        <FormChoice
          name="status"
          choose={onStatusChange}
          label="客户状态"
          options={FORMAL_CUSTOMER_STATUS_OPTIONS}
          placeholder="请选择客户状态"
        />
        {shouldShowFollowUpSchedule(status) && (
          <>
            <GroupHeading>预约跟进</GroupHeading>
            {!isReadOnly && <QuickFollowUps />}
            <View style={styles.pair}>
              <FormDate
                name="followUpDate"
                label="日期（必选）"
                placeholder="选择日期"
                minimum={EARLIEST_DAY}
                restMs={PICKER_REST_MS}
                tight
                grow={3}
              />
              <FormTime
                name="followUpTime"
                label="时间"
                placeholder="选择时间"
                restMs={PICKER_REST_MS}
                tight
                grow={2}
              />
            </View>
          </>
        )}
      </View>
    </Section>
  );
}

const MARK = 40;

const styles = StyleSheet.create({
  content: { gap: space.l, paddingVertical: space.s },
  customer: { flexDirection: 'row', alignItems: 'center', gap: space.m },
  mark: {
    width: MARK,
    height: MARK,
    borderRadius: radius.field,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: hues.primary.tint,
  },
  fill: { flex: 1 },
  group: { gap: space.xs },
  pair: { flexDirection: 'row', gap: space.m },
});
