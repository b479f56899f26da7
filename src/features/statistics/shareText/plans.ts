import { addDaysLocal, toLocalDateKey } from '@/core/lib/dateKeys';
import { firstText } from '@/records/base/fields';
import { dayOf } from '@/records/base/times';
import type { Customer } from '@/records/base/types';

import type { Sources } from '../counting/sources';

/** Names of the customers due on a given day. */

export const dayAfter = (day: string): string => toLocalDateKey(addDaysLocal(day, 1));

export async function remindedNames(sources: Sources, day: string): Promise<string[]> {
  return (await sources.reminders('pending'))
    .filter(({ appointment_date }) => dayOf(appointment_date) === day)
    .map(({ customer_name }) => customer_name ?? '');
}

export const followedUpNames = (customers: readonly Customer[], day: string): string[] =>
  customers
    .filter((customer) => firstText(customer, 'follow_up_date', 'followUpDate') === day)
    .map((customer) => firstText(customer, 'shop_sign_name', 'name', 'shopSignName'));
