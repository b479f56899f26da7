import { numbersIn } from '@/core/navigation/phoneCall';
import { showAlert } from '@/ui/dialogs';

import { carriesData, type CompanyInfo } from './companyInfo';

/** What a registry record gives to a lead. */
export interface LeadFill {
  /** Only values that carry data, unchanged but for numbers with hidden digits. */
  changes: { address?: string; legal_person?: string; phone?: string };
  /** Their names for the user: "地址", "法人", "手机号". Empty when there is nothing to write. */
  filled: string[];
}

/** One with hidden digits must not take the place of a lead's. */
const wholeNumbers = (phones: string): string =>
  phones.includes('**') ? numbersIn(phones).join(',') : phones;

/** `phone` is for callers that choose one of the record's numbers. */
export function leadFillFrom(info: CompanyInfo, phone = wholeNumbers(info.contactPhone)): LeadFill {
  const facts = [
    { field: 'address', name: '地址', value: info.registeredAddress },
    { field: 'legal_person', name: '法人', value: info.legalRepresentative },
    { field: 'phone', name: '手机号', value: phone },
  ].filter(({ value }) => carriesData(value));
  return {
    changes: Object.fromEntries(facts.map(({ field, value }) => [field, value])),
    filled: facts.map(({ name }) => name),
  };
}

export const showNothingToFill = (): void => showAlert('无可填信息', '查询结果中没有可用的地址/法人/手机号');

export const showFillFailed = (): void => showAlert('填写失败', '请稍后重试');

/** The lead is named where the user did not choose it. */
export function showFilled({ filled }: LeadFill, leadName?: string): void {
  const opening = leadName ? `已更新「${leadName}」的` : '已更新：';
  showAlert('填写成功', `${opening}${filled.join('、')}\n（供电所、价格、电量等信息保持原样）`);
}
