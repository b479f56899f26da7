import { phoneNumbersIn } from '@/core/navigation/phoneCall';
import { findKnownLead, updateLocalOutcallCustomer } from '@/records/leads';
import { showAlert } from '@/ui/dialogs';

import { type CompanyInfo, isMeaningfulValue } from './companyInfo';

/** The values of a registry record that are used for a lead. */
export interface LeadFill {
  /** Contains only meaningful values, and no phone numbers with hidden digits. */
  changes: { address?: string; legal_person?: string; phone?: string };
  /** Chinese names of the changed fields: "地址", "法人", "手机号". Empty when there are no changes. */
  filled: string[];
}

/** Removes numbers with hidden digits, which must not replace the one in a lead. */
const wholeNumbers = (phones: string): string =>
  phones.includes('**') ? phoneNumbersIn(phones).join(',') : phones;

/** Returns what a registry record can fill in. `phone` lets callers choose one of its numbers. */
export function leadFillFrom(info: CompanyInfo, phone = wholeNumbers(info.contactPhone)): LeadFill {
  const facts = [
    { field: 'address', name: '地址', value: info.registeredAddress },
    { field: 'legal_person', name: '法人', value: info.legalRepresentative },
    { field: 'phone', name: '手机号', value: phone },
  ].filter(({ value }) => isMeaningfulValue(value));
  return {
    changes: Object.fromEntries(facts.map(({ field, value }) => [field, value])),
    filled: facts.map(({ name }) => name),
  };
}

/** Writes the changes into a lead. An unchanged address is left out, since writing it would clear the position. */
export async function writeFill(leadId: string, { changes }: LeadFill): Promise<void> {
  const { address, ...others } = changes;
  const isUnchanged = (await findKnownLead(leadId))?.address === address;
  await updateLocalOutcallCustomer(leadId, isUnchanged ? others : changes);
}

export const showNothingToFill = (): void => showAlert('无可填信息', '查询结果中没有可用的地址/法人/手机号');

export const showFillFailed = (): void => showAlert('填写失败', '请稍后重试');

/** Tells the user which fields were filled in, and in which lead if the app has chosen it. */
export function showFilled({ filled }: LeadFill, leadName?: string): void {
  const opening = leadName ? `已更新「${leadName}」的` : '已更新：';
  showAlert('填写成功', `${opening}${filled.join('、')}\n（供电所、价格、电量等信息保持原样）`);
}
