import { fieldNamed, holdsPrice, namesOf, pricingModeWith } from '@/records/base/customerFields';
import { hasValue, trimmedText } from '@/records/base/fields';
import { valueTime } from '@/records/base/fieldTimes';
import type { Customer, CustomerFields } from '@/records/base/types';

import { differsFromCustomer, isListed, nameOf, type Pair } from './likeness';

/** Describes a line so that it can be told apart from others with the same name. */
export const lineText = (row: CustomerFields): string =>
  [nameOf(row), ...['phone', 'address', 'account_number'].map((field) => trimmedText(row[field]))]
    .filter(Boolean)
    .join(' ');

/**
 * Describes the new lines that differ from their customer, so that the user can check whether they are somebody
 * else.
 */
export const differingLines = (known: Iterable<Pair>): string[] =>
  [...known]
    .filter((pair) => !isListed(pair) && differsFromCustomer(pair.customer, pair.row))
    .map(({ row, customer }) => `${lineText(row)}（已有：${lineText(customer)}）`);

/**
 * Removes repeated lines. Without a telephone number and address, equal lines are kept: three lines that say
 * only "加油站" are three stations.
 */
export function withoutRepeated<Line extends { row: CustomerFields }>(lines: readonly Line[]): Line[] {
  const listed = new Set<string>();
  return lines.filter(({ row }) => {
    const text = JSON.stringify(row);
    const isListed = hasValue(row.phone) && hasValue(row.address) && listed.has(text);
    listed.add(text);
    return !isListed;
  });
}

/** Rounds a position to the metre, so that it still matches after a spreadsheet program has rounded it. */
const placeOf = ({ latitude, longitude }: CustomerFields): string =>
  [latitude, longitude].map((degrees) => Number(degrees).toFixed(5)).join();

/**
 * Returns a function that prepares a line for a new customer. It removes the ID, and also the position if that
 * is an existing customer's: both remain from the line that was copied or overwritten.
 */
export function leftoverRemover(customers: readonly Customer[]) {
  const places = new Set(customers.map(placeOf));
  return ({ id: _, ...row }: CustomerFields): CustomerFields => {
    const { latitude: _latitude, longitude: _longitude, ...others } = row;
    return places.has(placeOf(row)) ? others : row;
  };
}

/** Fields for which an import sets a default if the list has no value. */
const PRESET = ['visit_type', 'needs_green_power', 'created_by'];

/** Tells whether a status is the default for a customer whose list has no status, or an unknown one. */
const isDefaultStatus = (status: unknown): boolean => status === '待跟进' || status === 'pending';

/**
 * Tells whether a corrected list may still set the status. It may not if the customer was visited or somebody
 * has chosen a status since.
 */
const lacksStatus = (customer: Customer): boolean =>
  isDefaultStatus(customer.status) && !customer.last_visit_at && !valueTime(customer, 'status');

/** Returns the values of a line that the customer lacks. */
export function additionsTo(customer: Customer, row: CustomerFields): CustomerFields {
  const held: CustomerFields = { ...customer };
  // The short export repeats the shop's name if no company is known.
  if (row.company_name === nameOf(customer)) held.company_name = row.company_name;
  const isHeld = (name: string) => {
    const field = fieldNamed(name);
    return (field ? namesOf(field) : [name]).some((one) => hasValue(held[one]));
  };
  const isMissing = ([field, value]: [string, unknown]) =>
    field === 'status'
      ? !isDefaultStatus(value) && lacksStatus(customer)
      : !PRESET.includes(field) && hasValue(value) && !isHeld(field);
  const missing = Object.fromEntries(Object.entries(row).filter(isMissing));
  const pricing_mode = pricingModeWith(customer, row);
  return holdsPrice(missing) && pricing_mode !== customer.pricing_mode
    ? { ...missing, pricing_mode }
    : missing;
}
