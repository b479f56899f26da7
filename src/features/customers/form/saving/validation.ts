import { isDraftStatus } from '@/records/customers';
import {
  isWrongMobile,
  lacksNumber,
  validateSignedRequired,
  validateVisitRequired,
} from '@/records/vocabulary/requiredFields';
import {
  SIGNED_ELSEWHERE,
  SIGNED_WITH_US,
  shouldShowFollowUpSchedule,
} from '@/records/vocabulary/vocabularies';

import { CUSTOM_REGION, type CustomerForm } from '../customerFormState';

/** An address made of nothing else names no place. */
const ONLY_SEPARATORS = /^[\s\-－—_,，。.、/\\|]*$/;

/** What every visit needs, in the customer form and in the visit form alike; null when nothing is missing. */
export function missingOfVisit(form: CustomerForm, isPlanned = true, needsNote = true): string | null {
  const visit = validateVisitRequired({
    content: form.content,
    needsNote,
    followUpDate: form.followUpDate,
    showFollowUpSchedule: isPlanned && shouldShowFollowUpSchedule(form.status),
  });
  if (visit) return visit;
  return lacksNumber(form.monthlyVolume) ? '请输入电量（月预估用电量）' : null;
}

/** The same for a customer who has signed, with us or with a competitor. */
export function missingOfContract(form: CustomerForm, isPhoneTyped: boolean): string | null {
  if (form.status === SIGNED_WITH_US) {
    return validateSignedRequired({ ...form, contactPhone: form.phone, isPhoneTyped });
  }
  if (form.status !== SIGNED_ELSEWHERE) return null;
  if (!form.contractExpiryDate) return '请选择合同到期日期';
  return form.renewalDate ? null : '请选择续约日期';
}

/**
 * What keeps the form from being saved: the first message that applies, else null. A telephone number is only checked
 * where the user has typed it: files and leads also bring landlines.
 */
export function validateCustomerForm(
  form: CustomerForm,
  isPhoneTyped = true,
  needsNote = true,
): string | null {
  const { status, region, customRegion } = form;
  if (!form.shopSignName.trim()) return '请输入门头名称';
  if (!region && !customRegion) return '请选择所属地区';
  if (region === CUSTOM_REGION && !customRegion.trim()) return '请输入地区名称';
  if (!status) return '请选择客户状态';
  if (isDraftStatus(status)) return '请选择正式的客户状态后再保存';
  if (!form.businessType) return '请选择经营类型';
  if (!form.visitType) return '请选择拜访类型';
  const visit = missingOfVisit(form, true, needsNote);
  if (visit) return visit;
  if (ONLY_SEPARATORS.test(form.address)) return '请填写客户地址';
  const contract = missingOfContract(form, isPhoneTyped);
  if (contract) return contract;
  const phone = form.phone.trim();
  return phone && isPhoneTyped && isWrongMobile(phone) ? '请输入正确的手机号' : null;
}

type Field = keyof CustomerForm;

const FIELDS: Readonly<Record<string, Field>> = {
  请输入门头名称: 'shopSignName',
  暂存前请先输入门头对外名称: 'shopSignName',
  请选择所属地区: 'region',
  请输入地区名称: 'region',
  请选择客户状态: 'status',
  请选择正式的客户状态后再保存: 'status',
  请选择经营类型: 'businessType',
  请选择拜访类型: 'visitType',
  请输入拜访内容: 'content',
  请选择预约跟进日期: 'followUpDate',
  '请输入电量（月预估用电量）': 'monthlyVolume',
  请填写客户地址: 'address',
  请输入对接人姓名: 'contactName',
  请输入对接人手机号: 'phone',
  '对接人手机号格式不正确（需 11 位手机号）': 'phone',
  请输入正确的手机号: 'phone',
  请输入法人姓名: 'legalPersonName',
  请输入法人手机号: 'legalPersonPhone',
  请选择续约状态: 'renewalStatus',
  请选择合同流程进度: 'contractProcess',
  请选择合同到期日期: 'contractExpiryDate',
  请选择续约日期: 'renewalDate',
};

/** The field that a message is about. */
export const fieldOf = (problem: string): Field | undefined => FIELDS[problem];
