import { trimmedText } from '@/records/base/fields';
import { isEncrypted } from '@/records/base/piiCrypto';

import { leadingNumber } from './typedNumbers';
import {
  CN_MOBILE_RE,
  CONTRACT_PROCESS_REQUIRED_RENEWALS,
  isPhoneRequiredForBusinessType,
} from './vocabularies';

/** What must be filled in before the customer and visit forms save: the first message that applies, else null. */

type Value = string | number | null | undefined;
type Text = string | null | undefined;

const isBlank = (value: Value): boolean => trimmedText(value) === '';

/** "约5" would be stored as nothing. */
export const lacksNumber = (value: Value): boolean => leadingNumber(value) === null;

/** A number that cannot be read just now was checked when it was entered. */
export const isWrongMobile = (text: Text): boolean =>
  !isEncrypted(text) && !CN_MOBILE_RE.test(trimmedText(text));

/** For a customer who has signed with us. */
export function validateSignedRequired(fields: {
  monthlyVolume?: Value;
  contactName?: Text;
  contactPhone?: Text;
  /** False for one that came with the customer: files and leads also bring landlines. */
  isPhoneTyped?: boolean;
  legalPersonName?: Text;
  legalPersonPhone?: Text;
  businessType?: Text;
  renewalStatus?: Text;
  contractProcess?: Text;
}): string | null {
  if (lacksNumber(fields.monthlyVolume)) return '请输入电量（月预估用电量）';
  if (isBlank(fields.contactName)) return '请输入对接人姓名';
  if (isBlank(fields.contactPhone)) return '请输入对接人手机号';
  if (fields.isPhoneTyped !== false && isWrongMobile(fields.contactPhone))
    return '对接人手机号格式不正确（需 11 位手机号）';
  if (isBlank(fields.legalPersonName)) return '请输入法人姓名';
  if (isPhoneRequiredForBusinessType(fields.businessType) && isBlank(fields.legalPersonPhone))
    return '请输入法人手机号';
  if (isBlank(fields.renewalStatus)) return '请选择续约状态';
  const needsProcess = CONTRACT_PROCESS_REQUIRED_RENEWALS.includes(trimmedText(fields.renewalStatus));
  if (needsProcess && isBlank(fields.contractProcess)) return '请选择合同流程进度';
  return null;
}

/** `showFollowUpSchedule` false: the form does not ask for the next follow-up. */
export function validateVisitRequired(fields: {
  content?: Text;
  /** False where no visit is recorded. */
  needsNote?: boolean;
  showFollowUpSchedule?: boolean;
  followUpDate?: Text;
}): string | null {
  if (fields.needsNote !== false && isBlank(fields.content)) return '请输入拜访内容';
  if (fields.showFollowUpSchedule !== false && isBlank(fields.followUpDate)) return '请选择预约跟进日期';
  return null;
}
