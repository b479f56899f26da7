import type { CustomerForm } from '../form/customerFormState';
import { contractChecks, firstProblem, type Problem, visitChecks } from '../form/saving/validation';

interface Typed {
  /** False for a phone number that came with the customer: it isn't checked. */
  isPhoneTyped?: boolean;
  /**
   * False when correcting a stored visit, which may have no next follow-up: a new one would replace the
   * customer's.
   */
  isPlanned?: boolean;
}

/** Returns what keeps the visit from being saved, or null. */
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
