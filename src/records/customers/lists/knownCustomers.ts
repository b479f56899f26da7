import { grouped } from '@/core/lib/groups';
import { hasValue } from '@/records/base/fields';
import type { Customer, CustomerFields } from '@/records/base/types';

import { digestOf, isListed, mostAlikeFirst, type Pair, pairsOf, TRAITS } from './likeness';
import { additionsTo, differingLines, leftoverRemover, withoutRepeated } from './listAdditions';
import type { ListedLines } from './listedLines';

/**
 * A list from an office, or an export of this app that was edited. An export has one line for each customer.
 */
export type ListKind = 'list' | 'export';

/** Tells whether a line certainly refers to the customer, whatever else the file contains. */
function isSure({ row, customer, name, phone, address, meter }: Pair): boolean {
  const others = [phone, address, meter];
  // An edited line of an export keeps its ID, but so does one that was overwritten with a new customer.
  if (row.id === customer.id) return [name, ...others].includes('same');
  if (name !== 'same') return false;
  if (meter === 'same') return true;
  // Another branch has the company's telephone number, but a different address.
  if (others.includes('other')) return false;
  // A list of only names and prices is there to add the prices.
  return others.includes('same') || others.every((answer) => answer === 'missing');
}

/**
 * Tells whether a line with a different name may refer to the customer: the shop may have a new sign, or the
 * list may name the company instead.
 */
const isPossiblyRenamed = ({ name, phone, address, meter, isOwnMeter }: Pair): boolean =>
  phone === 'same' && ((meter === 'same' && isOwnMeter) || (name === 'alike' && address === 'same'));

/**
 * Tells whether a line may refer to the customer, if something was corrected or added since in the app or in
 * the file. `hasOnlyNew` is set if the file seems to list only new customers.
 */
function isPossible(pair: Pair, kind: ListKind, hasOnlyNew: boolean): boolean {
  const { name, phone, address, meter, isOwnName } = pair;
  // A farmer's next well differs from the first one only in its meter.
  if (meter === 'other') return false;
  if (name !== 'same') return isPossiblyRenamed(pair);
  // In an office's list, a different number in the same village belongs to another customer of that name, and a
  // different address to another branch.
  const isExport = kind === 'export';
  if (phone === 'other') return address === 'same' || (isExport && address === 'missing' && isOwnName);
  if (address === 'other') return isExport && phone === 'same';
  return !hasOnlyNew;
}

/**
 * Keeps only unambiguous pairs. If two branches may be the corrected one, or two new shops the renamed one,
 * nobody knows which it is.
 */
function unambiguous(pairs: readonly Pair[]): Pair[] {
  const ofRow = grouped(pairs, ({ row }) => row);
  const ofCustomer = grouped(pairs, ({ customer }) => customer);
  return pairs.filter(
    ({ row, customer }) => ofRow.get(row)!.length === 1 && ofCustomer.get(customer)!.length === 1,
  );
}

/** Tells whether a line has the customer's name, and neither a different number nor a different address. */
const fits = ({ name, phone, address }: Pair): boolean =>
  name === 'same' && phone !== 'other' && address !== 'other';

/** Returns the uncertain matches among `free`, the pairs whose line and customer have no match yet. */
function possibleMatches(
  rows: readonly CustomerFields[],
  pairs: readonly Pair[],
  free: readonly Pair[],
  kind: ListKind,
): Pair[] {
  // In an export with IDs, a line without one is a new customer. The IDs of a backup may be from another phone.
  if (kind === 'export' && rows.some(({ id }) => hasValue(id))) return [];
  // An office may list only its new customers. Then a customer of the same name is somebody else.
  const fitting = new Set(pairs.filter(fits).map(({ row }) => row));
  const hasOnlyNew = kind === 'list' && fitting.size < rows.length / 2;
  return unambiguous(free.filter((pair) => isPossible(pair, kind, hasOnlyNew)));
}

/**
 * Marks further equal lines as known, up to as many as earlier lists had. For example, two stations were listed
 * as "加油站", and one has since been deleted or merged into the other. Both lines are still known, but a third
 * one is a new station.
 */
function addEqualLines(
  known: Map<CustomerFields, Pair>,
  listedPairs: readonly Pair[],
  listed: ListedLines,
): void {
  const earlier = grouped(listed, ({ line }) => line);
  for (const pair of listedPairs) {
    if (known.has(pair.row)) continue;
    const equal = [...known.values()].filter(({ listedAs }) => listedAs === pair.listedAs);
    if (equal.length < earlier.get(pair.listedAs!)!.length) known.set(pair.row, pair);
  }
}

/**
 * Finds the customer that each line refers to, if any: the one known from an earlier list, else a certain
 * match, else the only possible one. `own` has one line for each customer, the most similar one. Further lines
 * count as copied for a new customer, unless an earlier list had them, too, or they have a second meter.
 */
export function knownAmong(
  rows: readonly CustomerFields[],
  customers: readonly Customer[],
  kind: ListKind,
  listed: ListedLines = [],
) {
  const known = new Map<CustomerFields, Pair>();
  const own = new Map<Customer, Pair>();
  const isFree = ({ row, customer }: Pair) => !known.has(row) && !own.has(customer);
  const take = (pair: Pair) => {
    if (!isFree(pair)) return;
    known.set(pair.row, pair);
    own.set(pair.customer, pair);
  };
  const pairs = pairsOf(rows, customers, listed);
  const listedPairs = pairs.filter(isListed);

  mostAlikeFirst(listedPairs).forEach(take);
  addEqualLines(known, listedPairs, listed);
  mostAlikeFirst(pairs.filter(isSure)).forEach(take);
  possibleMatches(rows, pairs, pairs.filter(isFree), kind).forEach(take);
  // A customer with two meters has a line for each.
  for (const pair of pairs)
    if (!known.has(pair.row) && fits(pair) && pair.meter === 'same') known.set(pair.row, pair);
  return { known, own };
}

/**
 * Returns the lines that no earlier list had, with their customers. Uncertain matches are left out, so that the
 * user is asked about them again.
 */
export function linesNotListedBefore(
  rows: readonly CustomerFields[],
  customers: readonly Customer[],
  kind: ListKind,
  listed: ListedLines,
): ListedLines {
  const { known } = knownAmong(rows, customers, kind, listed);
  return [...known.values()]
    .filter((pair) => !isListed(pair) && pair.name === 'same' && isSure(pair))
    .map(({ row, customer }) => ({ id: customer.id, line: digestOf(row) }));
}

/**
 * Returns what a line adds to its customer. If an earlier list already had the telephone number, the user has
 * deleted it, and it isn't added again.
 */
function additionsOf(pair: Pair, row: CustomerFields): CustomerFields {
  // A line with a different name may refer to a new customer after all.
  if (pair.name !== 'same' && !isListed(pair)) return {};
  const missing = Object.entries(additionsTo(pair.customer, row));
  return Object.fromEntries(missing.filter(([field]) => !isListed(pair) || !TRAITS.includes(field)));
}

/** Divides the lines of a list into new customers and additions to existing ones. */
export function compareWithKnown<Line extends { row: CustomerFields }>(
  lines: readonly Line[],
  customers: readonly Customer[],
  kind: ListKind,
  listed: ListedLines = [],
) {
  const distinct = withoutRepeated(lines);
  const rows = distinct.map(({ row }) => row);
  const { known, own } = knownAmong(rows, customers, kind, listed);
  // A line that was copied for a new branch still has the position of the first shop, which is removed.
  const withoutLeftovers = leftoverRemover(customers);
  const additions = [...own.values()].map(
    (pair) => [pair.customer.id, additionsOf(pair, withoutLeftovers(pair.row))] as const,
  );
  const completed = new Map(additions.filter(([, fields]) => Object.keys(fields).length > 0));
  const asCompleted = [...known.values()].map((pair) => ({
    ...pair,
    customer: { ...pair.customer, ...completed.get(pair.customer.id) },
  }));
  const added = distinct.filter(({ row }) => !known.has(row));
  return {
    added: added.map((line) => ({ ...line, row: withoutLeftovers(line.row) })),
    completed,
    differing: differingLines(asCompleted),
  };
}
