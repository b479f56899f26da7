import type { CustomerForm } from '../form/customerFormState';
import { missingOfContract, missingOfVisit } from '../form/saving/validation';

interface Typed {
  /** A telephone number that came with the customer is taken as it is. */
  isPhoneTyped?: boolean;
  /** A visit that was noted without a next date needs none to be corrected: it would move the customer's. */
  isPlanned?: boolean;
}

/** What keeps the visit from being saved: the first message that applies, else null. */
export function visitProblem(
  form: CustomerForm,
  { isPhoneTyped = true, isPlanned = true }: Typed = {},
): string | null {
  const { visitType, latitude, longitude } = form;
  if (visitType === '实地拜访' && !(latitude && longitude)) return '请获取位置信息';
  return missingOfVisit(form, isPlanned) ?? missingOfContract(form, isPhoneTyped);
}
