import { rescheduleAllNotifications } from '@/features/reminders';
import { firstFilled, lookUp } from '@/records/base/fields';
import { SealedTextError } from '@/records/base/sealedText';
import type { Customer } from '@/records/base/types';
import { readAllVisitsCached } from '@/records/customers';
import { type DuplicateGroup, findDuplicateCustomers, mergeCustomers } from '@/records/duplicates/merge';

import { addFigures } from '../list/cards/visitFigures';

/** The one that stays, and the one that goes into it. */
export interface MergePair {
  primary: Customer;
  secondary: Customer;
}

/** One pair at a time: the chosen customer and the first other one of its group. */
export const pairFor = ({ customers }: DuplicateGroup, primary: Customer): MergePair => ({
  primary,
  secondary: customers.find((customer) => customer !== primary)!,
});

/** Null when the two are one; else what to tell the user. */
export async function mergePair({ primary, secondary }: MergePair): Promise<string | null> {
  let problem = '合并过程中出现错误，请重试';
  const isMerged = await mergeCustomers(primary.id, secondary.id, {}, (error) => {
    // Trying again would not help before the next start.
    if (error instanceof SealedTextError) problem = error.message;
  });
  // Also what a merge that broke off has handed over is to ring.
  void rescheduleAllNotifications();
  return isMerged ? null : problem;
}

/** With the figures of their visits; fails when customers or visits cannot be read. */
export async function loadGroups(): Promise<DuplicateGroup[]> {
  const [groups, visits] = await Promise.all([findDuplicateCustomers(), readAllVisitsCached()]);
  addFigures(
    groups.flatMap(({ customers }) => customers),
    visits,
  );
  return groups;
}

/** Codes that imported customers may carry. */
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
  String(firstFilled(customer, 'shop_sign_name', 'company_name', 'name', 'contact_name') ?? '未命名');

export const getCustomerPhone = (customer: Customer): string =>
  String(firstFilled(customer, 'phone', 'contactPerson') ?? '无');

export function getCustomerAddress({ address }: Customer): string {
  const characters = [...String(address || '无')];
  return characters.slice(0, LONGEST_ADDRESS).join('') + (characters.length > LONGEST_ADDRESS ? '...' : '');
}

export const getCustomerStatus = ({ status }: Customer): string =>
  status ? (lookUp(STATUS_LABELS, status) ?? status) : '未知';

export const getVisitCount = (customer: Customer): number =>
  (customer.onsite_visit_count ?? 0) + (customer.phone_visit_count ?? 0);
