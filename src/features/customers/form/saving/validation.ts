import { isEncrypted } from '@/records/base/piiCrypto';
import { isDraftStatus } from '@/records/customers';
import { leadingNumber } from '@/records/vocabulary/typedNumbers';
import {
  CN_MOBILE_RE,
  CONTRACT_PROCESS_REQUIRED_RENEWALS,
  isPhoneRequiredForBusinessType,
  SIGNED_ELSEWHERE,
  SIGNED_WITH_US,
  shouldShowFollowUpSchedule,
} from '@/records/vocabulary/vocabularies';

import { CUSTOM_REGION, type CustomerForm } from '../customerFormState';

/** What keeps a form from being saved. */
export interface Problem {
  /** The field to highlight. */
  field: keyof CustomerForm;
  message: string;
}

type Check = readonly [isWrong: boolean, field: Problem['field'], message: string];

/** Returns the first problem, since the user is told of one at a time; null if there is none. */
export function firstProblem(checks: readonly Check[]): Problem | null {
  const found = checks.find(([isWrong]) => isWrong);
  return found ? { field: found[1], message: found[2] } : null;
}

/** Matches an address that is empty or has only separators. */
const ONLY_SEPARATORS = /^[\s\-－—_,，。.、/\\|]*$/;

const isBlank = (text: string): boolean => text.trim() === '';

/**
 * Tells whether a text isn't a mobile number. One that can't be decrypted now was checked when it was entered.
 */
const isWrongMobile = (text: string): boolean => !isEncrypted(text) && !CN_MOBILE_RE.test(text.trim());

/** Returns the checks for every visit, in the customer form and in the visit form. */
export const visitChecks = (form: CustomerForm, isPlanned = true, needsNote = true): Check[] => [
  [needsNote && isBlank(form.content), 'content', '请输入拜访内容'],
  [
    isPlanned && shouldShowFollowUpSchedule(form.status) && isBlank(form.followUpDate),
    'followUpDate',
    '请选择预约跟进日期',
  ],
  // Text that doesn't begin with a number, such as "约5", couldn't be stored.
  [leadingNumber(form.monthlyVolume) === null, 'monthlyVolume', '请输入电量（月预估用电量）'],
];

/** Returns the additional checks for a customer who has signed, with us or with a competitor. */
export function contractChecks(form: CustomerForm, isPhoneTyped: boolean): Check[] {
  const { status, phone, businessType, renewalStatus } = form;
  if (status === SIGNED_ELSEWHERE) {
    return [
      [!form.contractExpiryDate, 'contractExpiryDate', '请选择合同到期日期'],
      [!form.renewalDate, 'renewalDate', '请选择续约日期'],
    ];
  }
  if (status !== SIGNED_WITH_US) return [];
  const needsLegalPhone = isPhoneRequiredForBusinessType(businessType);
  const needsProcess = CONTRACT_PROCESS_REQUIRED_RENEWALS.includes(renewalStatus);
  return [
    [isBlank(form.contactName), 'contactName', '请输入对接人姓名'],
    [isBlank(phone), 'phone', '请输入对接人手机号'],
    [isPhoneTyped && isWrongMobile(phone), 'phone', '对接人手机号格式不正确（需 11 位手机号）'],
    [isBlank(form.legalPersonName), 'legalPersonName', '请输入法人姓名'],
    [needsLegalPhone && isBlank(form.legalPersonPhone), 'legalPersonPhone', '请输入法人手机号'],
    [isBlank(renewalStatus), 'renewalStatus', '请选择续约状态'],
    [needsProcess && isBlank(form.contractProcess), 'contractProcess', '请选择合同流程进度'],
  ];
}

/**
 * Returns the first problem of the form, or null. Phone numbers are checked only if the user has typed them:
 * imported customers and leads may have landlines.
 */
export function validateCustomerForm(
  form: CustomerForm,
  isPhoneTyped = true,
  needsNote = true,
): Problem | null {
  const { status, region, customRegion, phone } = form;
  return firstProblem([
    [isBlank(form.shopSignName), 'shopSignName', '请输入门头名称'],
    [!region && !customRegion, 'region', '请选择所属地区'],
    [region === CUSTOM_REGION && isBlank(customRegion), 'region', '请输入地区名称'],
    [!status, 'status', '请选择客户状态'],
    [isDraftStatus(status), 'status', '请选择正式的客户状态后再保存'],
    [!form.businessType, 'businessType', '请选择经营类型'],
    [!form.visitType, 'visitType', '请选择拜访类型'],
    ...visitChecks(form, true, needsNote),
    [ONLY_SEPARATORS.test(form.address), 'address', '请填写客户地址'],
    ...contractChecks(form, isPhoneTyped),
    [!isBlank(phone) && isPhoneTyped && isWrongMobile(phone), 'phone', '请输入正确的手机号'],
  ]);
}
