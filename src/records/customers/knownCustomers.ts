import { grouped } from '@/core/lib/groups';
import { storedRemark } from '@/records/base/customerFields';
import { hasValue, trimmedText } from '@/records/base/fields';
import { valueTime } from '@/records/base/fieldTimes';
import { bareNumber } from '@/records/base/phoneSearch';
import type { Customer, CustomerFields } from '@/records/base/types';

export const nameOf = ({ shop_sign_name, company_name }: CustomerFields): string =>
  trimmedText(shop_sign_name) || trimmedText(company_name);

const whereaboutsOf = ({ phone, address }: CustomerFields): string[] => [
  bareNumber(trimmedText(phone)),
  trimmedText(address),
];

/** There is a 人民医院 in every county, and many lists have a line for each meter of a customer. */
const signsOf = (customer: CustomerFields): string[] => [
  ...whereaboutsOf(customer),
  // Lists say "无" or "/" where they don't know it, for every branch of a name.
  trimmedText(customer.account_number).replace(/^\D+$/, ''),
];

/** A line of a list in words by which it is told apart from others of its name. */
export const lineText = (row: CustomerFields): string =>
  [nameOf(row), ...signsOf(row)].filter(Boolean).join(' ');

/**
 * How many signs a customer shares with a line of its name: none where any differs, unless the meter is the same. Then the
 * number or the address has been corrected since.
 */
function likeness(customer: Customer, row: CustomerFields): number {
  const held = signsOf(customer);
  const shared = signsOf(row).map((sign, at) =>
    // A customer with several meters holds "1,2".
    sign && held[at] ? `,${held[at]},`.includes(`,${sign},`) : null,
  );
  const [, , hasSameMeter] = shared;
  return shared.includes(false) && !hasSameMeter ? 0 : shared.filter(Boolean).length;
}

/**
 * Finds whom a line of an export was made of, also where it was corrected since. The full export tells the ID, but somebody
 * new may have been typed over the line. The short one tells the company in place of the sign over the door, and no meter.
 */
export function originalFinder(customers: readonly Customer[]) {
  const byId = new Map(customers.map((customer) => [customer.id, customer]));
  const byCompany = grouped(customers, (customer) => trimmedText(customer.company_name) || nameOf(customer));
  return (row: CustomerFields): Customer | undefined => {
    const name = nameOf(row);
    const isAlike = (customer: Customer) => likeness(customer, row) > 0;
    const numbered = byId.get(String(row.id));
    if (numbered) return nameOf(numbered) === name || isAlike(numbered) ? numbered : undefined;
    const isShort = trimmedText(row.company_name) === name && !row.account_number;
    return isShort ? byCompany.get(name)?.find(isAlike) : undefined;
  };
}

/** An import fills these in also where the list says nothing. */
const PRESET = ['visit_type', 'needs_green_power', 'created_by'];

/** The status of a customer whose list doesn't tell it, or tells it in a word that nobody knows. */
const isUntold = (status: unknown): boolean => status === '待跟进' || status === 'pending';

/** Once its word is mended the list tells it, unless somebody has seen the customer or chosen a status meanwhile. */
const lacksStatus = (customer: Customer): boolean =>
  isUntold(customer.status) && !customer.last_visit_at && !valueTime(customer, 'status');

function missingIn(customer: Customer, row: CustomerFields): CustomerFields {
  const held: CustomerFields = { ...customer, notes: storedRemark(customer) };
  // Where no company is known the short export tells the sign once more.
  if (row.company_name === nameOf(customer)) held.company_name = row.company_name;
  const isMissing = ([field, value]: [string, unknown]) =>
    field === 'status'
      ? !isUntold(value) && lacksStatus(customer)
      : !PRESET.includes(field) && hasValue(value) && !hasValue(held[field]);
  return Object.fromEntries(Object.entries(row).filter(isMissing));
}

/** The lines of a list that are new customers, and what the others add to customers that are there already. */
export function compareWithKnown<Line extends { row: CustomerFields }>(
  rows: readonly Line[],
  customers: readonly Customer[],
) {
  const byName = grouped(customers, nameOf);
  const originalOf = originalFinder(customers);
  const listed = new Set<string>();
  const added: Line[] = [];
  const completed = new Map<string, CustomerFields>();
  for (const line of rows) {
    const { row } = line;
    const alike = byName.get(nameOf(row)) ?? [];
    const likenesses = alike.map((one) => (one.id === row.id ? Infinity : likeness(one, row)));
    const at = likenesses.indexOf(Math.max(1, ...likenesses));
    const known = alike[at];
    if (known) {
      const addition = missingIn(known, row);
      // With its address a branch is no longer taken for the next one of its name.
      alike[at] = { ...known, ...addition };
      if (Object.keys(addition).length > 0)
        completed.set(known.id, { ...completed.get(known.id), ...addition });
      continue;
    }
    if (originalOf(row)) continue;
    // A list may hold a customer twice, too.
    if (!listed.has(lineText(row)) || !whereaboutsOf(row).every(Boolean)) added.push(line);
    listed.add(lineText(row));
  }
  return { added, completed };
}
