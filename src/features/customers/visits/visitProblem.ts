import type { CustomerForm } from '../form/customerFormState';
import { contractChecks, firstProblem, type Problem, visitChecks } from '../form/saving/validation';

interface Typed {
  /** A telephone number that came with the customer is taken as it is. */
  isPhoneTyped?: boolean;
  /** A visit that was noted without a next date needs none to be corrected: it would move the customer's. */
  isPlanned?: boolean;
}

/** What keeps the visit from being saved. */
export function visitProblem(
  form: CustomerForm,
  { isPhoneTyped = true, isPlanned = true }: Typed = {},
): Problem | null {
  const { visitType, latitude, longitude } = form;
  return firstProblem([
    [visitType === '实地拜访' && !(latitude && longitude), 'address', '请获取位置信息'],
    ...visitChecks(form, isPlanned),
    ...contractChecks(form, isPhoneTyped),
  ]);
}
