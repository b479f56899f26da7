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

function mostAlike<Item>(items: readonly Item[], likenessOf: (item: Item) => number): Item | undefined {
  const likenesses = items.map(likenessOf);
  return items[likenesses.indexOf(Math.max(1, ...likenesses))];
}

/** The short export has no column for the ID, and tells the company in place of the sign over the door. */
export const NO_ID = '';

/** Whom the lines of an export were made of, also where they were corrected since. */
export function originalsOf(
  rows: readonly CustomerFields[],
  customers: readonly Customer[],
): ReadonlyMap<CustomerFields, Customer> {
  const linesOf = grouped(rows, ({ id }) => id);
  const originals = new Map<CustomerFields, Customer>();
  for (const customer of customers) {
    const lines = linesOf.get(customer.id) ?? [];
    // The others were copied from it for further branches, or somebody new was typed over them.
    const line =
      mostAlike(lines, (one) => likeness(customer, one)) ??
      lines.find((one) => nameOf(one) === nameOf(customer));
    if (line) originals.set(line, customer);
  }
  const byCompany = grouped(customers, (customer) => trimmedText(customer.company_name) || nameOf(customer));
  for (const line of linesOf.get(NO_ID) ?? []) {
    const alike = (byCompany.get(nameOf(line)) ?? []).filter((customer) => likeness(customer, line) > 0);
    // Of several at one address the one that lacks nothing of what is told.
    const isWhole = (customer: Customer) => Object.keys(missingIn(customer, line)).length === 0;
    const original = alike.length > 1 ? alike.find(isWhole) : alike[0];
    if (original) originals.set(line, original);
  }
  return originals;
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
  const originals = originalsOf(
    rows.map(({ row }) => row),
    customers,
  );
  const listed = new Set<string>();
  const added: Line[] = [];
  const completed = new Map<string, CustomerFields>();
  // With its address a branch is no longer taken for the next one of its name.
  const present = (customer: Customer): Customer => ({ ...customer, ...completed.get(customer.id) });
  for (const line of rows) {
    const { row } = line;
    const namesakes = (byName.get(nameOf(row)) ?? []).map(present);
    const known = originals.get(row) ?? mostAlike(namesakes, (customer) => likeness(customer, row));
    if (known) {
      const addition = missingIn(present(known), row);
      if (Object.keys(addition).length > 0)
        completed.set(known.id, { ...completed.get(known.id), ...addition });
      continue;
    }
    // A list may hold a customer twice, too.
    if (!listed.has(lineText(row)) || !whereaboutsOf(row).every(Boolean)) added.push(line);
    listed.add(lineText(row));
  }
  return { added, completed };
}
