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

/** Nobody has worked on it since; a form writes `remark`. */
const isAsImported = ({ createdAt, updatedAt, remark }: Customer): boolean =>
  !!updatedAt && updatedAt === createdAt && remark === undefined;

/** Null when the line contradicts the customer, or has nothing to add. */
function additionOf(customer: Customer, row: CustomerImportRow): CustomerFields | null {
  const told = Object.entries(row).filter(([field, value]) => field !== 'created_by' && isTold(value));
  const added = told.filter(([field]) => !isTold(customer[field]));
  const isSame = told.every(
    ([field, value]) => !isTold(customer[field]) || trimmedText(customer[field]) === trimmedText(value),
  );
  return isSame && added.length > 0 ? Object.fromEntries(added) : null;
}

/**
 * The lines that are new customers, and the changes of those that an import has made before: somebody has mended the
 * titles of a list, say, whose addresses were not read the first time.
 */
export function compareWithKnown(rows: readonly FileRow[], customers: readonly Customer[]) {
  const known = new Map<string, Customer[]>();
  for (const customer of customers) {
    const key = identityOf(customer) ?? nameOf(customer);
    const alike = known.get(key);
    if (alike) alike.push(customer);
    else known.set(key, [customer]);
  }

  const listed = new Set<string>();
  const completed = new Map<string, CustomerFields>();
  const added = rows.filter(({ row }) => {
    const identity = identityOf(row);
    // A list may hold a customer twice, too, but one line for each meter is meant so.
    const line = `${identity}\n${row.account_number}`;
    if (identity && listed.has(line)) return false;
    listed.add(line);

    const same = identity ? known.get(identity) : undefined;
    for (const customer of same ?? known.get(nameOf(row)) ?? []) {
      const addition =
        isAsImported(customer) && !completed.has(customer.id) ? additionOf(customer, row) : null;
      if (!addition) continue;
      completed.set(customer.id, addition);
      return false;
    }
    return !same;
  });
  return { added, completed };
}
