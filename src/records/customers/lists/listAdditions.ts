import { holdsPrice, pricingModeWith, storedRemark } from '@/records/base/customerFields';
import { hasValue, trimmedText } from '@/records/base/fields';
import { valueTime } from '@/records/base/fieldTimes';
import type { Customer, CustomerFields } from '@/records/base/types';

import { isListed, isToldOtherwise, nameOf, type Pair } from './likeness';

/** A line of a list in words by which it is told apart from others of its name. */
export const lineText = (row: CustomerFields): string =>
  [nameOf(row), ...['phone', 'address', 'account_number'].map((field) => trimmedText(row[field]))]
    .filter(Boolean)
    .join(' ');

/** The new lines that differ from what is known of the customer: the user sees whether they tell of somebody new. */
export const differingLines = (known: Iterable<Pair>): string[] =>
  [...known]
    .filter((pair) => !isListed(pair) && isToldOtherwise(pair.customer, pair.row))
    .map(({ row, customer }) => `${lineText(row)}（已有：${lineText(customer)}）`);

/** A list may hold a line twice. But three lines that say only "加油站" are three stations. */
export function withoutRepeated<Line extends { row: CustomerFields }>(lines: readonly Line[]): Line[] {
  const listed = new Set<string>();
  return lines.filter(({ row }) => {
    const text = JSON.stringify(row);
    const isListed = hasValue(row.phone) && hasValue(row.address) && listed.has(text);
    listed.add(text);
    return !isListed;
  });
}

/** To the metre: spreadsheet programs round. */
const placeOf = ({ latitude, longitude }: CustomerFields): string =>
  [latitude, longitude].map((degrees) => Number(degrees).toFixed(5)).join();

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

/** What a line tells of a customer that nobody knew. */
export function additionsTo(customer: Customer, row: CustomerFields): CustomerFields {
  const held: CustomerFields = { ...customer, notes: storedRemark(customer) };
  // Where no company is known the short export tells the sign once more.
  if (row.company_name === nameOf(customer)) held.company_name = row.company_name;
  const isMissing = ([field, value]: [string, unknown]) =>
    field === 'status'
      ? !isUntold(value) && lacksStatus(customer)
      : !PRESET.includes(field) && hasValue(value) && !hasValue(held[field]);
  const missing = Object.fromEntries(Object.entries(row).filter(isMissing));
  const pricing_mode = pricingModeWith(customer, row);
  return holdsPrice(missing) && pricing_mode !== customer.pricing_mode
    ? { ...missing, pricing_mode }
    : missing;
}
