import { grouped } from '@/core/lib/groups';
import { hasValue } from '@/records/base/fields';
import { valueTime } from '@/records/base/fieldTimes';
import type { Customer, CustomerFields } from '@/records/base/types';

import { type Pair, pairsOf } from './likeness';
import { differingLines, missingIn, newcomerMaker, withoutRepeated } from './listAdditions';

/** An office's list, or an export that was mended: that has a line for each customer. */
export type ListKind = 'list' | 'export';

function isSure({ row, customer, name, phone, address, meter }: Pair): boolean {
  const others = [phone, address, meter];
  // Whoever types over a line leaves its ID as it was.
  if (hasValue(row.id) && row.id === customer.id && [name, ...others].includes('same')) return true;
  if (name !== 'same') return false;
  // A mere name is nobody new. The next branch has another address.
  const isNameAlone = others.every((answer) => answer === 'untold');
  return meter === 'same' || isNameAlone || (others.includes('same') && !others.includes('other'));
}

/** Whether the line may tell of the customer as they were before something was mended, here or in the file. */
function mayBeMended(pair: Pair, kind: ListKind): boolean {
  const { customer, name, phone, address, meter, isOwnNumber } = pair;
  // An office's list tells of the next branch with another address.
  if (name === 'same')
    return (kind === 'export' && phone === 'same') || ![phone, address, meter].includes('other');
  // A visit may have put the shop's own sign in place of what the list calls it. The backend does not tell what was changed.
  const mayHaveNewSign = customer.field_times
    ? valueTime(customer, 'shop_sign_name') > 0
    : hasValue(customer.last_edited_at);
  return phone === 'same' && address === 'same' && isOwnNumber && mayHaveNewSign;
}

/** Whether both are at one door, and only the number differs, or one tells the shop's sign and the other its company. */
const isAtDoor = ({ name, phone, address }: Pair): boolean =>
  address === 'same' && (name === 'same' || (name === 'more' && phone === 'same'));

/** Which of several branches was corrected, or of several new shops is the renamed one, nobody knows. */
function unrivalled(pairs: readonly Pair[]): Pair[] {
  const ofRow = grouped(pairs, ({ row }) => row);
  const ofCustomer = grouped(pairs, ({ customer }) => customer);
  return pairs.filter(
    ({ row, customer }) => ofRow.get(row)!.length === 1 && ofCustomer.get(customer)!.length === 1,
  );
}

/** Whether a line has nothing by which somebody new could be told from the customer. */
const isRepeated = ({ name, phone, address, meter }: Pair): boolean =>
  name === 'same' && [phone, address, meter].every((answer) => answer === 'same' || answer === 'untold');

/**
 * Tells of which customer each line speaks, if of any. A customer has one line of their own, the one that is most like
 * them. Any other was copied for somebody new, or it repeats what is known.
 */
export function knownAmong(rows: readonly CustomerFields[], customers: readonly Customer[], kind: ListKind) {
  const own = new Map<CustomerFields, Customer>();
  const taken = new Set<Customer>();
  const isFree = ({ row, customer }: Pair) => !own.has(row) && !taken.has(customer);
  const take = (pair: Pair) => {
    if (!isFree(pair)) return;
    own.set(pair.row, pair.customer);
    taken.add(pair.customer);
  };

  const pairs = pairsOf(rows, customers);
  pairs.filter(isSure).forEach(take);
  // A list of new ones alone tells nobody's former sign, and fills no gaps.
  const isOfNew = kind === 'list' && own.size < rows.length / 3;
  // Among the lines of an export that have an ID one without it is new.
  const hasIds = kind === 'export' && rows.some(({ id }) => hasValue(id));
  const isPossible = (pair: Pair) => isAtDoor(pair) || (!isOfNew && mayBeMended(pair, kind));
  if (!hasIds) unrivalled(pairs.filter((pair) => isFree(pair) && isPossible(pair))).forEach(take);

  const known = new Map(own);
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
  const additions = [...own].map(([row, customer]) => [customer.id, missingIn(customer, row)] as const);
  const newcomer = newcomerMaker(customers);
  const added = withoutRepeated(lines.filter(({ row }) => !known.has(row)));
  return {
    added: added.map((line) => ({ ...line, row: newcomer(line.row) })),
    completed: new Map(additions.filter(([, fields]) => Object.keys(fields).length > 0)),
    differing: differingLines(known),
  };
}
