import { rescheduleAllNotifications } from '@/features/reminders';
import { firstTruthy, lookUp } from '@/records/base/fields';
import { SealedTextError } from '@/records/base/sealedText';
import type { Customer } from '@/records/base/types';
import { readAllVisitsCached } from '@/records/customers';
import { type DuplicateGroup, findDuplicateCustomers, mergeCustomers } from '@/records/duplicates/merge';

import { addFigures } from '../list/cards/visitFigures';

/** Two duplicates: `secondary` is merged into `primary` and deleted. */
export interface MergePair {
  primary: Customer;
  secondary: Customer;
}

/** Pairs the chosen customer with the first other one of its group. Larger groups take several merges. */
export const pairFor = ({ customers }: DuplicateGroup, primary: Customer): MergePair => ({
  primary,
  secondary: customers.find((customer) => customer !== primary)!,
});

/** Merges the two. Returns null, or an error message for the user. */
export async function mergePair({ primary, secondary }: MergePair): Promise<string | null> {
  let problem = '合并过程中出现错误，请重试';
  const isMerged = await mergeCustomers(primary.id, secondary.id, {}, (error) => {
    // The message above says to try again, which won't help until the app is restarted.
    if (error instanceof SealedTextError) problem = error.message;
  });
  // Needed after a failed merge, too: it may have moved some appointments already.
  void rescheduleAllNotifications();
  return isMerged ? null : problem;
}

/** Finds duplicates and adds their visit counts. Throws when customers or visits can't be read. */
export async function loadGroups(): Promise<DuplicateGroup[]> {
  const [groups, visits] = await Promise.all([findDuplicateCustomers(), readAllVisitsCached()]);
  addFigures(
    groups.flatMap(({ customers }) => customers),
    visits,
  );
  return groups;
}

/** Labels for the status codes of imported customers. */
const STATUS_LABELS = {
  pending: '待跟进',
  signed: '已签约',
  competitor: '竞品签约',
  interested: '有意向',
  notInterested: '无意向',
  expired: '已过期',
};

const LONGEST_ADDRESS = 20;

export const getCustomerDisplayName = (customer: Customer): string =>
  String(firstTruthy(customer, 'shop_sign_name', 'company_name', 'name', 'contact_name') ?? '未命名');

export const getCustomerPhone = (customer: Customer): string =>
  String(firstTruthy(customer, 'phone', 'contactPerson') ?? '无');

export function getCustomerAddress({ address }: Customer): string {
  const characters = [...String(address || '无')];
  return characters.slice(0, LONGEST_ADDRESS).join('') + (characters.length > LONGEST_ADDRESS ? '...' : '');
}

export const getCustomerStatus = ({ status }: Customer): string =>
  status ? (lookUp(STATUS_LABELS, status) ?? status) : '未知';

export const getVisitCount = (customer: Customer): number =>
  (customer.onsite_visit_count ?? 0) + (customer.phone_visit_count ?? 0);
