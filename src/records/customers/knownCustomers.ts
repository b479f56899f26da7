import { grouped } from '@/core/lib/groups';
import { storedRemark } from '@/records/base/customerFields';
import { hasValue, trimmedText } from '@/records/base/fields';
import { valueTime } from '@/records/base/fieldTimes';
import { bareNumber } from '@/records/base/phoneSearch';
import type { Customer, CustomerFields } from '@/records/base/types';

export const nameOf = ({ shop_sign_name, company_name }: CustomerFields): string =>
  trimmedText(shop_sign_name) || trimmedText(company_name);

const companyOf = ({ company_name }: CustomerFields): string => trimmedText(company_name);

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
  const shared = signsOf(row).map((sign, at) => {
    const known = held[at];
    if (!sign || !known) return null;
    // A customer with several meters holds "1,2".
    if (`,${known},`.includes(`,${sign},`)) return true;
    // Lists leave out the district before an address, or the code before a number.
    return known.endsWith(sign) || sign.endsWith(known) ? null : false;
  });
  const [, , hasSameMeter] = shared;
  return shared.includes(false) && !hasSameMeter ? 0 : shared.filter(Boolean).length;
}

const isEmpty = (fields: CustomerFields): boolean => Object.keys(fields).length === 0;

/** The item with the highest mark; undefined where none has any. */
function best<Item>(items: readonly Item[], markOf: (item: Item) => number): Item | undefined {
  const marks = items.map(markOf);
  const highest = Math.max(...marks);
  return highest > 0 ? items[marks.indexOf(highest)] : undefined;
}

/** A line of an export without its ID: the short export has none, and users delete the column. */
export const NO_ID = '';

const factsOf = (customer: CustomerFields): string[] => [
  nameOf(customer),
  companyOf(customer),
  ...signsOf(customer),
];

/** Of the lines with a customer's ID the one that tells most of them; the others were copied, or typed over, for somebody new. */
function linesById(rows: readonly CustomerFields[], customers: readonly Customer[]) {
  const linesOf = grouped(rows, ({ id }) => id);
  const customerOf = new Map<CustomerFields, Customer>();
  for (const customer of customers) {
    const lines = linesOf.get(customer.id);
    if (!lines) continue;
    const facts = factsOf(customer);
    const shared = (line: CustomerFields) =>
      factsOf(line).filter((fact, at) => fact && fact === facts[at]).length;
    const line = best(lines, shared);
    if (line) customerOf.set(line, customer);
  }
  return customerOf;
}

/** Tells of which customer a line speaks, if of any; to be asked once for each. `completed` is what the lines add to them. */
export function customerFinder(rows: readonly CustomerFields[], customers: readonly Customer[]) {
  const byId = linesById(rows, customers);
  const withLine = new Set(byId.values());
  const bySign = grouped(customers, nameOf);
  const byCompany = grouped(customers.filter(companyOf), companyOf);
  const completed = new Map<string, CustomerFields>();
  // With its address a branch is no longer taken for the next one of its name.
  const present = (customer: Customer): Customer => ({ ...customer, ...completed.get(customer.id) });

  const namesakeOf = (row: CustomerFields) => {
    const name = nameOf(row);
    // Several branches may share their company and its number: an office list that tells no more speaks of none of them.
    const namesakes = [...(bySign.get(name) ?? []), ...((row.id !== undefined && byCompany.get(name)) || [])];
    return best(namesakes, (customer) => {
      const now = present(customer);
      const shared = likeness(now, row);
      // Of several at one address the one that lacks nothing of what is told.
      if (shared > 0 && isEmpty(missingIn(now, row))) return shared + 0.5;
      // A line that was copied from theirs and tells more is of somebody new.
      return withLine.has(customer) ? 0 : shared;
    });
  };
  const find = (row: CustomerFields): Customer | undefined => {
    const known = byId.get(row) ?? namesakeOf(row);
    const addition = known ? missingIn(present(known), row) : {};
    if (known && !isEmpty(addition)) completed.set(known.id, { ...completed.get(known.id), ...addition });
    return known;
  };
  return { find, completed };
}

const placeOf = ({ latitude, longitude }: CustomerFields): string => `${latitude},${longitude}`;

/** The ID and the position of somebody new are still those of the customer whose line was copied or typed over. */
export function newcomerMaker(customers: readonly Customer[]) {
  const places = new Set(customers.map(placeOf));
  return ({ id: _, ...row }: CustomerFields): CustomerFields => {
    const { latitude: _latitude, longitude: _longitude, ...others } = row;
    return places.has(placeOf(row)) ? others : row;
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
  const { find, completed } = customerFinder(
    rows.map(({ row }) => row),
    customers,
  );
  const newcomer = newcomerMaker(customers);
  const listed = new Set<string>();
  const added: Line[] = [];
  for (const line of rows) {
    const { row } = line;
    if (find(row)) continue;
    // A list may hold a customer twice, too.
    if (!listed.has(lineText(row)) || !whereaboutsOf(row).every(Boolean))
      added.push({ ...line, row: newcomer(row) });
    listed.add(lineText(row));
  }
  return { added, completed };
}
