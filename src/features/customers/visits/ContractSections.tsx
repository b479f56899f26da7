import { StyleSheet, View } from 'react-native';

import { Segmented, space } from '@/ui';

import { useField, useFormFields } from '../form/FormContext';
import { LegalPersonFields } from '../form/sections/ContactSection';
import { FormDate, FormSection, FormText } from '../form/sections/formParts';
import {
  ContractEndField,
  GreenPowerFields,
  RenewalFields,
  TimePriceFields,
} from '../form/sections/SigningFields';
import { PICKER_REST_MS } from './VisitBasics';

type SignedProps = {
  /** Signed with us, not with a competitor. */
  isOurs: boolean;
};

const day = { placeholder: '选择日期', restMs: PICKER_REST_MS };

export function ContractSection({ isOurs }: SignedProps) {
  return (
    <FormSection title="合同信息" icon="file-signature">
      <View style={styles.days}>
        <View style={styles.day}>
          <FormDate name="contractDate" label="签约日期" tight {...day} />
        </View>
        <View style={styles.day}>
          <ContractEndField label="合同到期" tight {...day} />
        </View>
      </View>
      <FormDate name="renewalDate" label="续约日期" {...day} />
      {isOurs ? (
        <RenewalFields date={{ placeholder: '请选择日期', restMs: PICKER_REST_MS }} />
      ) : (
        <FormText name="competitorName" label="竞品公司" placeholder="请输入竞品公司名称" />
      )}
    </FormSection>
  );
}

export function ContactSection() {
  return (
    <FormSection title="对接人信息" icon="user">
      <View style={styles.pair}>
        <FormText
          name="contactName"
          next="phone"
          label="对接人姓名"
          required
          placeholder="请输入对接人姓名"
          wrapperStyle={styles.fill}
        />
        <FormText
          name="phone"
          label="对接人手机号"
          required
          keypad="phone"
          placeholder="请输入11位手机号"
          wrapperStyle={styles.fill}
        />
      </View>
    </FormSection>
  );
}

export function LegalPersonSection({ isOurs }: SignedProps) {
  return (
    <FormSection title="法人信息" icon="id-card">
      <LegalPersonFields isRequired={isOurs} phoneLabel="法人电话" />
    </FormSection>
  );
}

const PRICING_MODES = [
  { value: 'fixed', label: '固定价格' },
  { value: 'tou', label: '峰平谷价格' },
] as const;

export function PriceSection() {
  const fields = useFormFields();
  const mode = useField('pricingMode');
  return (
    <FormSection title="电价信息" icon="coins">
      <Segmented
        options={PRICING_MODES}
        value={mode}
        onChange={(pricingMode) => fields.change({ pricingMode })}
      />
      {mode === 'fixed' ? (
        <FormText name="fixedPrice" keypad="decimal" placeholder="请输入固定电价 (元/度)" />
      ) : (
        <TimePriceFields
          peak={{ label: '峰 (元/度)', placeholder: '峰' }}
          flat={{ label: '平 (元/度)', placeholder: '输入后自动计算峰谷' }}
          valley={{ label: '谷 (元/度)', placeholder: '谷' }}
          flatWidth={2}
        />
      )}
      <GreenPowerFields />
    </FormSection>
  );
}

export function CompetitorPriceSection() {
  return (
    <FormSection title="竞品价格" icon="coins">
      <FormText name="competitorPrice" keypad="decimal" placeholder="请输入竞品价格 (元/度)" />
    </FormSection>
  );
}

/** Room for a whole date: on narrow phones the second one goes below the first. */
const DAY_WIDTH = 160;

const styles = StyleSheet.create({
  days: { flexDirection: 'row', flexWrap: 'wrap', gap: space.m },
  day: { flexGrow: 1, flexBasis: DAY_WIDTH },
  pair: { flexDirection: 'row', gap: space.m },
  fill: { flex: 1 },
});
