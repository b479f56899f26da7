import type { LeadFieldName } from '@/records/base/leadFields';
import type { TextFieldProps } from '@/ui';

type TextBox = Pick<TextFieldProps, 'label' | 'placeholder' | 'required' | 'keypad' | 'maxLength'>;

/** Text fields that stand below each other in both forms. To add another, add a line here. */
const FURTHER_TEXTS = {
  power_station: { label: '所属供电所', placeholder: '请输入所属供电所' },
  industry_type: { label: '行业类别', placeholder: '如：加油站 / 纺织服装 / 酒店（选填）' },
} satisfies Partial<Record<LeadFieldName, TextBox>>;

/** The text fields of both forms, except those for amounts and prices. */
export const TEXTS = {
  name: { label: '客户名称', required: true, placeholder: '请输入客户名称' },
  address: { label: '详细地址', placeholder: '请输入详细地址' },
  // Leads hold landlines, and sometimes several numbers.
  phone: { label: '手机号', placeholder: '手机号', keypad: 'phone', maxLength: 200 },
  legal_person: { label: '法人', placeholder: '法人姓名' },
  meter_number: { label: '电表户号', placeholder: '电表户号' },
  ...FURTHER_TEXTS,
} satisfies Partial<Record<LeadFieldName, TextBox>>;

export type TextName = keyof typeof TEXTS;
export const furtherTexts = Object.keys(FURTHER_TEXTS) as (keyof typeof FURTHER_TEXTS)[];
