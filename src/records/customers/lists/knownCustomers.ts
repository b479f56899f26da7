import { grouped } from '@/core/lib/groups';
import { hasValue } from '@/records/base/fields';
import type { Customer, CustomerFields } from '@/records/base/types';

import { digestOf, isListed, mostAlikeFirst, type Pair, pairsOf, TRAITS } from './likeness';
import { additionsTo, differingLines, newcomerMaker, withoutRepeated } from './listAdditions';
import type { ListedLines } from './listedLines';

/** An office's list, or an export that somebody has mended: that has one line for each customer. */
export type ListKind = 'list' | 'export';

/** Whether the line speaks of the customer, whatever else the file holds. */
function isSure({ row, customer, name, phone, address, meter }: Pair): boolean {
  const others = [phone, address, meter];
  // A mended line of an export keeps its ID, but so does one that was typed over with somebody new.
  if (row.id === customer.id) return [name, ...others].includes('same');
  if (name !== 'same') return false;
  if (meter === 'same') return true;
  // The next branch has the company's number, but another address.
  if (others.includes('other')) return false;
  // A list of names and prices fills the prices in.
  return others.includes('same') || others.every((answer) => answer === 'untold');
}

/** Whether the line speaks of the customer if something was corrected or filled in since, here or in the file. */
function isPossible(pair: Pair, kind: ListKind, isOfNew: boolean): boolean {
  const { name, phone, address, meter, isOwnName, isOwnMeter } = pair;
  // The next well of a farmer has all but the meter in common with the first.
  if (meter === 'other') return false;
  // The sign over the door may be new, or the list names the company.
  if (name !== 'same')
    return phone === 'same' && ((meter === 'same' && isOwnMeter) || (name === 'alike' && address === 'same'));
  // In an office's list another number in the village is a namesake's, and another address the next branch's.
  const isExport = kind === 'export';
  if (phone === 'other') return address === 'same' || (isExport && address === 'untold' && isOwnName);
  if (address === 'other') return isExport && phone === 'same';
  return !isOfNew;
}

/** Two branches may both be the corrected one, and two new shops both the renamed one: nobody knows which. */
function unrivalled(pairs: readonly Pair[]): Pair[] {
  const ofRow = grouped(pairs, ({ row }) => row);
  const ofCustomer = grouped(pairs, ({ customer }) => customer);
  return pairs.filter(
    ({ row, customer }) => ofRow.get(row)!.length === 1 && ofCustomer.get(customer)!.length === 1,
  );
}

/** Whether the line has the customer's name, and neither another number nor another address. */
const fits = ({ name, phone, address }: Pair): boolean =>
  name === 'same' && phone !== 'other' && address !== 'other';

/**
 * Tells of which customer each line speaks, if of any: as an earlier list had it, else where that is sure, else where only
 * one can be meant. In `own` each customer has one line, the one that is most like them. Any other was copied for somebody
 * new, unless an earlier list had it, too, or it tells a second meter.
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
  // A merged customer has the lines of both. Of two whom a list names alike, the user may have deleted one. So as many lines
  // are known as earlier lists had.
  const earlier = grouped(listed, ({ line }) => line);
  for (const pair of listedPairs) {
    if (known.has(pair.row)) continue;
    const alike = [...known.values()].filter(({ listedAs }) => listedAs === pair.listedAs);
    if (alike.length < earlier.get(pair.listedAs!)!.length) known.set(pair.row, pair);
  }

  mostAlikeFirst(pairs.filter(isSure)).forEach(take);

  // An office may list its new customers alone. Then a namesake is somebody else.
  const fitting = new Set(pairs.filter(fits).map(({ row }) => row));
  const isOfNew = kind === 'list' && fitting.size < rows.length / 2;
  // Among the lines of an export that have an ID one without it is new. The IDs of a backup may be another phone's.
  if (kind === 'list' || !rows.some(({ id }) => hasValue(id)))
    unrivalled(pairs.filter((pair) => isFree(pair) && isPossible(pair, kind, isOfNew))).forEach(take);

  // A customer with two meters has a line for each.
  for (const pair of pairs)
    if (!known.has(pair.row) && fits(pair) && pair.meter === 'same') known.set(pair.row, pair);
  return { known, own };
}

/** The lines that no list had before, with their customers. Who only may be meant is asked about again. */
export function linesToldFirst(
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

/** What a line adds to its customer. A number that an earlier list told, too, was deleted by the user. */
function additionsOf(pair: Pair, row: CustomerFields): CustomerFields {
  // A line with another name may tell of somebody new after all.
  if (pair.name !== 'same' && !isListed(pair)) return {};
  const missing = Object.entries(additionsTo(pair.customer, row));
  return Object.fromEntries(missing.filter(([field]) => !isListed(pair) || !TRAITS.includes(field)));
}

/** What becomes of the lines of a list: new customers, and what the others add to those who are there already. */
export function compareWithKnown<Line extends { row: CustomerFields }>(
  lines: readonly Line[],
  customers: readonly Customer[],
  kind: ListKind,
  listed: ListedLines = [],
) {
  const told = withoutRepeated(lines);
  const rows = told.map(({ row }) => row);
  const { known, own } = knownAmong(rows, customers, kind, listed);
  // A branch whose line was copied in an export has no position: the line tells that of the first shop.
  const newcomer = newcomerMaker(customers);
  const additions = [...own.values()].map(
    (pair) => [pair.customer.id, additionsOf(pair, newcomer(pair.row))] as const,
  );
  const completed = new Map(additions.filter(([, fields]) => Object.keys(fields).length > 0));
  const asCompleted = [...known.values()].map((pair) => ({
    ...pair,
    customer: { ...pair.customer, ...completed.get(pair.customer.id) },
  }));
  const added = told.filter(({ row }) => !known.has(row));
  return {
    added: added.map((line) => ({ ...line, row: newcomer(line.row) })),
    completed,
    differing: differingLines(asCompleted),
  };
}
