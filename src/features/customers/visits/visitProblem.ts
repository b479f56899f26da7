import type { CustomerForm } from '../form/customerFormState';
import { missingOfContract, missingOfVisit } from '../form/saving/validation';

/** What keeps the visit from being saved: the first message that applies, else null. */
export function visitProblem(form: CustomerForm, isPhoneTyped = true): string | null {
  const { visitType, latitude, longitude } = form;
  if (visitType === '实地拜访' && !(latitude && longitude)) return '请获取位置信息';
  return missingOfVisit(form) ?? missingOfContract(form, isPhoneTyped);
}
