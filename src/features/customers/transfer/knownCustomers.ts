import { grouped } from '@/core/lib/groups';
import { hasValue, trimmedText } from '@/records/base/fields';
import { bareNumber } from '@/records/base/phoneSearch';
import type { Customer, CustomerFields } from '@/records/base/types';

import type { FileRow } from './importFile';

const nameOf = ({ shop_sign_name, company_name }: CustomerFields): string =>
  trimmedText(shop_sign_name) || trimmedText(company_name);

const whereaboutsOf = ({ phone, address }: CustomerFields): string[] => [
  bareNumber(trimmedText(phone)),
  trimmedText(address),
];

/** There is a 人民医院 in every county: beside the name the number or the address must be the same, and neither another. */
function isSame(one: CustomerFields, other: CustomerFields): boolean {
  const others = whereaboutsOf(other);
  const pairs = whereaboutsOf(one).map((text, at) => [text, others[at]]);
  const told = pairs.filter((pair) => pair.every(Boolean));
  return told.length > 0 && told.every(([text, otherText]) => text === otherText);
}

/** The lines of a list that are new customers, and what the others add to customers that are there already. */
export function compareWithKnown(rows: readonly FileRow[], customers: readonly Customer[]) {
  const byName = grouped(customers, nameOf);
  const listed = new Set<string>();
  const added: FileRow[] = [];
  const completed = new Map<string, CustomerFields>();
  for (const line of rows) {
    const { row } = line;
    const known = byName.get(nameOf(row))?.find((customer) => isSame(customer, row));
    if (known) {
      const isMissing = ([field, value]: [string, unknown]) => hasValue(value) && !hasValue(known[field]);
      const addition = Object.entries(row).filter(isMissing);
      if (addition.length > 0) completed.set(known.id, Object.fromEntries(addition));
      continue;
    }
    // A list may hold a customer twice, too, but one line for each meter is meant so.
    const whole = [nameOf(row), ...whereaboutsOf(row), row.account_number].join('\n');
    if (!listed.has(whole) || !whereaboutsOf(row).every(Boolean)) added.push(line);
    listed.add(whole);
  }
  return { added, completed };
}
