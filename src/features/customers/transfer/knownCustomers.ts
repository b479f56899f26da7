import { grouped } from '@/core/lib/groups';
import { hasValue, trimmedText } from '@/records/base/fields';
import { bareNumber } from '@/records/base/phoneSearch';
import type { Customer, CustomerFields } from '@/records/base/types';

import type { FileRow } from './importFile';
import { type CustomerImportRow, NO_STATUS, VISIT_TYPE_LABELS } from './importRows';

/** What a list brings that the phone doesn't have yet. */

const nameOf = ({ shop_sign_name, company_name }: CustomerFields): string =>
  trimmedText(shop_sign_name) || trimmedText(company_name);

/** By what a customer is known again; null when too little is told. */
function identityOf(customer: CustomerFields): string | null {
  const texts = [nameOf(customer), bareNumber(trimmedText(customer.phone)), trimmedText(customer.address)];
  return texts.every(Boolean) ? texts.join('\n') : null;
}

/** An import writes these where the list says nothing. */
const PRESET: readonly unknown[] = [NO_STATUS, VISIT_TYPE_LABELS.onsite, false];
const isTold = (value: unknown): boolean => hasValue(value) && !PRESET.includes(value);

const OF_RECORD = ['id', 'createdAt', 'updatedAt', 'field_times'];
/** Who has been visited or corrected since the import holds more. */
const holdsOnly = (customer: Customer, row: CustomerImportRow): boolean =>
  Object.entries(customer).every(
    ([field, value]) =>
      OF_RECORD.includes(field) || !isTold(value) || trimmedText(value) === trimmedText(row[field]),
  );

/**
 * The customers that an earlier import has made of the same list, by its lines. A name alone proves nothing, since there
 * is a 人民医院 in every county: most of the list must be there.
 */
function readBefore(rows: readonly FileRow[], customers: readonly Customer[]): Map<FileRow, Customer> {
  const byName = grouped(customers, nameOf);
  const before = new Map<FileRow, Customer>();
  for (const line of rows) {
    const alike = byName.get(nameOf(line.row)) ?? [];
    const at = alike.findIndex((customer) => holdsOnly(customer, line.row));
    if (at >= 0) before.set(line, alike.splice(at, 1)[0]!);
  }
  return before.size * 2 > rows.length ? before : new Map();
}

/**
 * The lines that are new customers, and what the others add to those that the same list has brought before: somebody has
 * mended its titles, say, by which addresses were not read the first time.
 */
export function compareWithKnown(rows: readonly FileRow[], customers: readonly Customer[]) {
  const before = readBefore(rows, customers);
  const completed = new Map<string, CustomerFields>();
  for (const [{ row }, customer] of before) {
    const addition = Object.entries(row).filter(
      ([field, value]) => isTold(value) && !isTold(customer[field]),
    );
    if (addition.length > 0) completed.set(customer.id, Object.fromEntries(addition));
  }

  const known = new Set(customers.map(identityOf));
  const listed = new Set<string>();
  const added = rows.filter((line) => {
    if (completed.size > 0 && before.has(line)) return false;
    const identity = identityOf(line.row);
    if (!identity) return true;
    // A list may hold a customer twice, too, but one line for each meter is meant so.
    const meter = `${identity}\n${line.row.account_number}`;
    const isNew = !known.has(identity) && !listed.has(meter);
    listed.add(meter);
    return isNew;
  });
  return { added, completed };
}
