import {
  lacksNumber,
  validateSignedRequired,
  validateVisitRequired,
} from '@/records/vocabulary/requiredFields';
import { shouldShowFollowUpSchedule } from '@/records/vocabulary/vocabularies';

import type { CustomerForm } from '../form/customerFormState';

/** What keeps the visit from being saved: the first message that applies, else null. */
export function visitProblem(form: CustomerForm): string | null {
  const { status, visitType, latitude, longitude } = form;
  if (visitType === '实地拜访' && !(latitude && longitude)) return '请获取位置信息';
  const visit = validateVisitRequired({
    content: form.content,
    followUpDate: form.followUpDate,
    showFollowUpSchedule: shouldShowFollowUpSchedule(status),
  });
  if (visit) return visit;
  if (lacksNumber(form.monthlyVolume)) return '请输入电量（月预估用电量）';
  if (status === '我方已签约') return validateSignedRequired({ ...form, contactPhone: form.phone });
  if (status !== '竞品已签约') return null;
  if (!form.contractExpiryDate) return '请选择合同到期日期';
  return form.renewalDate ? null : '请选择续约日期';
}
