import type { LastFollowup } from '@/records/activity/followupSnapshot';
import type { Fields } from '@/records/base/fields';
import { dayOf } from '@/records/base/times';
import { getLocalCustomer, updateLocalCustomer } from '@/records/customers';

import { idOf, isDraftRow, isRestrictedRow, statusOf } from '../rows/pickers';
import { canFollowCustomer, type MapUser } from './rights';

/**
 * Returns the status from the last follow-up if that was on a later day than the customer's last change, and
 * otherwise an empty text. An old visit must not reset the status of a signed customer.
 */
export function newerStatus(row: Fields, followup: LastFollowup | undefined, user: MapUser): string {
  // A pending change is newer than the record's update time.
  if (!followup || row._pendingSync || isDraftRow(row) || isRestrictedRow(row)) return '';
  const changed = [dayOf(row.updated_at), dayOf(row.updatedAt)].sort()[1];
  return changed && followup.date > changed && canFollowCustomer(row, user) ? followup.status : '';
}

/**
 * Saves the status that `newerStatus` returns. The map's row may be minutes old, so the customer is read and
 * checked again.
 */
export async function writeBackStatus(
  row: Fields,
  followup: LastFollowup | undefined,
  user: MapUser,
): Promise<void> {
  const dueStatus = (customer: Fields) => {
    const [own, newer] = [statusOf(customer), newerStatus(customer, followup, user)];
    return own && own !== newer ? newer : '';
  };
  if (!dueStatus(row)) return;
  try {
    const present = await getLocalCustomer(idOf(row), { map: '1' });
    const status = present && dueStatus(present);
    if (status) await updateLocalCustomer(idOf(row), { status });
  } catch (error) {
    console.warn('[customer-map] 末次状态写回失败:', error);
  }
}
