import { trimmedText } from '@/records/base/fields';
import type { Customer } from '@/records/base/types';
import type { DuplicateCheckResult } from '@/records/duplicates/duplicateCheck';

import type { CustomerForm } from '../customerFormState';

/** The customers that the phone knows and that equal the new one: a line for each. */
export function sameCustomers(customers: readonly Customer[], form: CustomerForm): string[] {
  const compared = [
    { field: 'shop_sign_name', label: '门头名称', value: form.shopSignName.trim() },
    { field: 'phone', label: '手机号', value: form.phone.trim() },
    { field: 'company_name', label: '公司名称', value: form.companyName.trim() },
  ];
  return compared
    .filter(({ field, value }) => value && customers.some((one) => trimmedText(one[field]) === value))
    .map(({ label, value }) => `${label}"${value}"已存在`);
}

/** What the lines are about, for the clipboard. */
export const namesIn = (lines: readonly string[]): string =>
  lines.map((line) => /"([^"]*)"/.exec(line)?.[1] ?? '').join(', ');

/** The first of the similar customers that is among those which the user can read. */
export function openableCustomer(
  { reasons }: DuplicateCheckResult,
  readable: readonly Customer[],
): string | null {
  const ids = new Set(readable.map(({ id }) => id));
  return reasons.flatMap(({ customers }) => customers).find(({ id }) => ids.has(id))?.id ?? null;
}
