import { isPhoneRequiredForBusinessType, SIGNED_WITH_US } from '@/records/vocabulary/vocabularies';

import { isUnderContract } from '../customerFormState';
import { useField } from '../FormContext';
import { FormSection, FormText, GroupHeading } from './formParts';

export function ContactSection() {
  const status = useField('status');
  const isOurs = status === SIGNED_WITH_US;
  return (
    <FormSection title="联系信息" icon="user">
      <FormText
        name="contactName"
        next="department"
        label="对接人姓名"
        required={isOurs}
        placeholder="请输入对接人姓名"
      />
      <FormText name="department" next="phone" label="部门/职务" placeholder="如：采购部经理" />
      <FormText
        name="phone"
        next="wechat"
        label="手机号码"
        required={isOurs}
        keypad="phone"
        placeholder="请输入11位手机号"
      />
      <FormText name="wechat" label="微信号" placeholder="请输入微信号" />
      {isUnderContract(status) && (
        <>
          <GroupHeading>法人信息</GroupHeading>
          <LegalPersonFields isRequired={isOurs} phoneLabel="法人手机号" />
        </>
      )}
    </FormSection>
  );
}

type LegalPersonFieldsProps = { isRequired: boolean; phoneLabel: string };

export function LegalPersonFields({ isRequired, phoneLabel }: LegalPersonFieldsProps) {
  const needsPhone = isPhoneRequiredForBusinessType(useField('businessType'));
  return (
    <>
      <FormText
        name="legalPersonName"
        next="legalPersonPhone"
        label="法人姓名"
        required={isRequired}
        placeholder="请输入法人姓名"
      />
      <FormText
        name="legalPersonPhone"
        label={phoneLabel}
        required={isRequired && needsPhone}
        keypad="phone"
        placeholder={`请输入${phoneLabel}`}
      />
    </>
  );
}
