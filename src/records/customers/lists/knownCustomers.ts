import { grouped } from '@/core/lib/groups';
import { hasValue } from '@/records/base/fields';
import { valueTime } from '@/records/base/fieldTimes';
import type { Customer, CustomerFields } from '@/records/base/types';

import { mostAlikeFirst, type Pair, pairsOf } from './likeness';
import { differingLines, missingIn, newcomerMaker, withoutRepeated } from './listAdditions';

/** An office's list, or an export that somebody has mended: that has one line for each customer. */
export type ListKind = 'list' | 'export';

/** Whether the line has the customer's name, and nothing that contradicts what is known of them. */
const fits = ({ name, phone, address, meter }: Pair): boolean =>
  name === 'same' && ![phone, address, meter].includes('other');

/** Whether the line speaks of the customer, whatever else the file holds. */
function isSure(pair: Pair): boolean {
  const { row, customer, name, phone, address, meter } = pair;
  const others = [phone, address, meter];
  // A mended line of an export keeps its ID, but so does one that was typed over with somebody new.
  if (hasValue(row.id) && row.id === customer.id && [name, ...others].includes('same')) return true;
  if (name === 'same' && meter === 'same') return true;
  // A list of names and prices fills the prices in.
  const isNameAlone = others.every((answer) => answer === 'untold');
  // The next branch has the company's number, but another address.
  return fits(pair) && (isNameAlone || others.includes('same'));
}

/** On a visit the shop's own sign may take the place of what the list calls it. The backend does not tell what was changed. */
const mayHaveNewSign = (customer: Customer): boolean =>
  customer.field_times ? valueTime(customer, 'shop_sign_name') > 0 : hasValue(customer.last_edited_at);

/** Whether the line speaks of the customer if something was corrected or filled in since, here or in the file. */
function isPossible(pair: Pair, kind: ListKind, isOfNew: boolean): boolean {
  const { customer, name, phone, address, meter, isInMarket, isOwnMeter } = pair;
  // The next well of a farmer has all but the meter in common with the first.
  if (meter === 'other') return false;
  if (name === 'same') {
    // The number was corrected.
    const isAtDoor = address === 'same';
    // In an office's list another address is the next branch's.
    const hasNewAddress = kind === 'export' && phone === 'same';
    return isAtDoor || hasNewAddress || (!isOfNew && fits(pair));
  }
  if (phone !== 'same') return false;
  // A meter has one customer, whatever stands over the door now.
  if (meter === 'same' && isOwnMeter) return true;
  if (address !== 'same' || isInMarket) return false;
  // The owner's next business in the house may have a meter of its own.
  return name === 'alike' || (!isOfNew && meter !== 'more' && mayHaveNewSign(customer));
}

/** Two branches may both be the corrected one, and two new shops both the renamed one: nobody knows which. */
function unrivalled(pairs: readonly Pair[]): Pair[] {
  const ofRow = grouped(pairs, ({ row }) => row);
  const ofCustomer = grouped(pairs, ({ customer }) => customer);
  return pairs.filter(
    ({ row, customer }) => ofRow.get(row)!.length === 1 && ofCustomer.get(customer)!.length === 1,
  );
}

/** Whether a second line, as for a second meter, tells nothing but what is known of the customer. */
const isRepeated = (pair: Pair): boolean =>
  fits(pair) && ![pair.phone, pair.address, pair.meter].includes('more');

/**
 * Tells of which customer each line speaks, if of any. A customer has one line of their own, the one that is most like
 * them; `known` has the lines that repeat it, too. Any other was copied for somebody new.
 */
export function knownAmong(rows: readonly CustomerFields[], customers: readonly Customer[], kind: ListKind) {
  const own = new Map<CustomerFields, Pair>();
  const taken = new Set<Customer>();
  const isFree = ({ row, customer }: Pair) => !own.has(row) && !taken.has(customer);
  const take = (pair: Pair) => {
    if (!isFree(pair)) return;
    own.set(pair.row, pair);
    taken.add(pair.customer);
  };

  const pairs = pairsOf(rows, customers);
  mostAlikeFirst(pairs.filter(isSure)).forEach(take);
  // An office may list its new customers alone. Then a shop in a known house is the owner's next one, not the first under
  // another name, and a namesake is somebody else.
  const fitting = new Set(pairs.filter(fits).map(({ row }) => row));
  const isOfNew = kind === 'list' && fitting.size < rows.length / 2;
  // Among the lines of an export that have an ID one without it is new.
  const hasIds = kind === 'export' && rows.some(({ id }) => hasValue(id));
  if (!hasIds)
    unrivalled(pairs.filter((pair) => isFree(pair) && isPossible(pair, kind, isOfNew))).forEach(take);

  const known = new Map([...own].map(([row, { customer }]) => [row, customer]));
  for (const { row, customer } of pairs.filter(isRepeated)) if (!known.has(row)) known.set(row, customer);
  return { own, known };
}

/** What becomes of the lines of a list: new customers, and what the others add to those who are there already. */
export function compareWithKnown<Line extends { row: CustomerFields }>(
  lines: readonly Line[],
  customers: readonly Customer[],
  kind: ListKind,
) {
  const { own, known } = knownAmong(
    lines.map(({ row }) => row),
    customers,
    kind,
  );
  const newcomer = newcomerMaker(customers);
  // A branch whose line was copied in an export has no position: the line tells that of the first shop.
  const additions = [...own.values()]
    // A line with another name may tell of somebody new after all.
    .filter(({ name }) => name === 'same')
    .map(({ row, customer }) => [customer.id, missingIn(customer, newcomer(row))] as const);
  const completed = new Map(additions.filter(([, fields]) => Object.keys(fields).length > 0));
  const present = [...known].map(
    ([row, customer]) => [row, { ...customer, ...completed.get(customer.id) }] as const,
  );
  const added = withoutRepeated(lines.filter(({ row }) => !known.has(row)));
  return {
    added: added.map((line) => ({ ...line, row: newcomer(line.row) })),
    completed,
    differing: differingLines(present),
  };
}
