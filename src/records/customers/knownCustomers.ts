import { grouped } from '@/core/lib/groups';
import { storedRemark } from '@/records/base/customerFields';
import { hasValue, trimmedText } from '@/records/base/fields';
import { valueTime } from '@/records/base/fieldTimes';
import { bareNumber } from '@/records/base/phoneSearch';
import type { Customer, CustomerFields } from '@/records/base/types';

/** An office's list, or an export that was mended: that has a line for each customer. */
export type ListKind = 'list' | 'export';

export const nameOf = ({ shop_sign_name, company_name }: CustomerFields): string =>
  trimmedText(shop_sign_name) || trimmedText(company_name);

/** A line of a list in words by which it is told apart from others of its name. */
export const lineText = (row: CustomerFields): string =>
  [nameOf(row), ...['phone', 'address', 'account_number'].map((field) => trimmedText(row[field]))]
    .filter(Boolean)
    .join(' ');

const plain = (value: unknown): string => trimmedText(value).normalize('NFKC').replace(/\s/g, '');

/** Several may stand in one cell. Lists say "无" or "/" where they know none. */
const numbersIn = (value: unknown): string[] =>
  plain(value)
    .split(/[/、,;]/)
    .filter((text) => /\d/.test(text));

const withoutForm = (name: string): string => name.replace(/有限(责任)?公司$/, '');

/** By what customers are told apart, in the spelling in which it is compared. */
function traitsOf(fields: CustomerFields) {
  const names = [nameOf(fields), fields.company_name].map(plain).filter(Boolean);
  const companies = names.filter((name) => name.endsWith('公司'));
  return {
    /** The shop's sign and its company, or the one that is known. */
    names: [...new Set(names.map(withoutForm))],
    companies: companies.map(withoutForm),
    hasSign: companies.length < names.length,
    phones: numbersIn(fields.phone).map(bareNumber),
    address: plain(fields.address).replace(/^(?:.|暂无|不详|未知)$/, ''),
    meters: numbersIn(fields.account_number),
  };
}
type Traits = ReturnType<typeof traitsOf>;

/** Lists leave out the code before a number. */
const haveCommon = (held: readonly string[], told: readonly string[]): boolean =>
  held.some((one) => told.some((other) => one.endsWith(other) || other.endsWith(one)));

/** Lists leave out the place before a company's name. "11号机井" is another one than "1号机井". */
const isCalled = ({ names, companies }: Traits, name: string): boolean =>
  names.includes(name) || companies.some((company) => company.endsWith(name));

function compareNames(held: Traits, told: Traits): boolean | undefined {
  // A company may have several shops.
  if (held.names.length > 1 && told.names.length > 1) return held.names[0] === told.names[0];
  if (told.names.some((name) => isCalled(held, name)) || held.names.some((name) => isCalled(told, name)))
    return true;
  const isEither = held.names.length === 1 && told.names.length === 1 && held.hasSign !== told.hasSign;
  return isEither ? undefined : false;
}

const compareNumbers = (held: readonly string[], told: readonly string[]): boolean | undefined =>
  held.length > 0 && told.length > 0 ? haveCommon(held, told) : undefined;

/** "泽普县" is the address of many. */
const isExact = (address: string): boolean => /\d/.test(address);

/** Lists leave out the district, or tell the floor. */
function compareAddresses(held: string, told: string): boolean | undefined {
  if (!held.includes(told) && !told.includes(held)) return false;
  return (held && told && isExact(held) === isExact(told)) || undefined;
}

/** Undefined where either tells nothing, or less, or one the shop's sign and the other its company. */
const compare = (held: Traits, told: Traits) => ({
  name: compareNames(held, told),
  phone: compareNumbers(held.phones, told.phones),
  address: compareAddresses(held.address, told.address),
  meter: compareNumbers(held.meters, told.meters),
});

interface Known {
  customer: Customer;
  held: Traits;
  /** Has its landlord's number, or one with whom several are reached at the address. */
  isInMarket: boolean;
}
interface Line {
  row: CustomerFields;
  told: Traits;
}

/** The backend tells only that a customer was changed, not what. */
const mayHaveNewSign = (customer: Customer): boolean =>
  customer.field_times ? valueTime(customer, 'shop_sign_name') > 0 : hasValue(customer.last_edited_at);

/** How much of what a line tells is the customer's. */
function sharedPart(customer: Customer, row: CustomerFields): number {
  const told = Object.keys(row).filter((field) => hasValue(row[field]));
  return told.filter((field) => String(row[field]) === String(customer[field])).length / (told.length + 1);
}

/** A line with a customer of whom it speaks, surely or perhaps, and how much they have in common. */
function pairOf({ customer, held, isInMarket }: Known, { row, told }: Line, isMended: boolean) {
  const { name, phone, address, meter } = compare(held, told);
  const shared = [name, phone, address, meter].filter(Boolean).length;
  const isOther = [phone, address, meter].includes(false);
  const isThere = address && isExact(told.address);
  // Whoever types over a line leaves the ID as it was.
  const isOwn = shared > 0 && hasValue(row.id) && row.id === customer.id;
  // A mere name is nobody new. The next branch has another address, and a customer with a new number the same.
  const isNameAlone = ![...told.phones, told.address, ...told.meters].some(Boolean);
  const isSure = isOwn || (name && (isNameAlone || meter || ((address || phone) && !isOther)));
  // Somebody has corrected what differs.
  const isCorrected = shared > 1 || (name && !isOther);
  // The user has put the shop's sign in place of what the list calls it. The next shop in a house has no more in common.
  const isRenamed = name === undefined || mayHaveNewSign(customer);
  const isPossible = isMended ? isCorrected : isThere && (name || (isRenamed && phone && !isInMarket));
  if (!isSure && !isPossible) return [];
  const mark = shared + (isOwn ? 4 : 0) + sharedPart(customer, row);
  return [{ row, told, customer, isSure: Boolean(isSure), isOtherName: name === false, mark }];
}

/** The customers of whom each line may speak, the surest first. */
function pairsOf(rows: readonly CustomerFields[], customers: readonly Customer[], kind: ListKind) {
  const keysOf = (id: unknown, { names, phones, address }: Traits) =>
    [String(id ?? ''), ...names, ...phones, isExact(address) ? address : ''].filter(Boolean);
  const people = customers.map((customer) => ({ customer, held: traitsOf(customer) }));
  const doorOf = ({ held }: { held: Traits }) => [held.address, ...held.phones].join();
  const byDoor = grouped(people, doorOf);
  const byKey = grouped(
    people.flatMap((one) => {
      const known = { ...one, isInMarket: byDoor.get(doorOf(one))!.length > 2 };
      return keysOf(one.customer.id, one.held).map((key) => ({ key, known }));
    }),
    ({ key }) => key,
  );
  // Among lines with an ID one without it is new.
  const isMended = kind === 'export' && !rows.some(({ id }) => hasValue(id));
  const pairs = rows.flatMap((row) => {
    const line = { row, told: traitsOf(row) };
    const alike = keysOf(row.id, line.told).flatMap((key) => byKey.get(key) ?? []);
    return [...new Set(alike.map(({ known }) => known))].flatMap((known) => pairOf(known, line, isMended));
  });
  return pairs.sort((one, other) => other.mark - one.mark);
}
type Pair = ReturnType<typeof pairsOf>[number];

/** Whether a line has nothing by which somebody new could be told from the customer. */
function isRepeated(held: Traits, told: Traits): boolean {
  const { name, ...others } = compare(held, told);
  const tellsMore = (['phones', 'address', 'meters'] as const).some(
    (trait) => told[trait].length > 0 && held[trait].length === 0,
  );
  const isExacter = isExact(told.address) && !isExact(held.address);
  return Boolean(name) && !tellsMore && !isExacter && !Object.values(others).includes(false);
}

const isEmpty = (fields: CustomerFields): boolean => Object.keys(fields).length === 0;

/**
 * Tells of which customer each line speaks, if of any, and what the lines add to them. A customer takes the line that is
 * most like them and no other: a second one was copied for somebody new, or it repeats what is known.
 */
export function knownAmong(rows: readonly CustomerFields[], customers: readonly Customer[], kind: ListKind) {
  const known = new Map<CustomerFields, Customer>();
  const completed = new Map<string, CustomerFields>();
  const taken = new Set<Customer>();
  const take = ({ row, customer }: Pair) => {
    if (known.has(row) || taken.has(customer)) return;
    known.set(row, customer);
    taken.add(customer);
    const addition = missingIn(customer, row);
    if (!isEmpty(addition)) completed.set(customer.id, addition);
  };

  const pairs = pairsOf(rows, customers, kind);
  pairs.filter(({ isSure }) => isSure).forEach(take);
  // Which of several branches was corrected, or of several shops with one number renamed, nobody knows.
  // And a list of new ones alone tells nobody's former sign.
  const isOfNew = kind === 'list' && known.size < rows.length / 2;
  const unsure = pairs.filter(({ isSure, isOtherName }) => !isSure && !(isOfNew && isOtherName));
  for (const alike of grouped(unsure, ({ row }) => row).values()) {
    const [only, ...others] = alike.filter(({ customer }) => !taken.has(customer));
    if (only && others.length === 0) take(only);
  }
  for (const { row, told, customer } of pairs) {
    if (known.has(row)) continue;
    if (isRepeated(traitsOf({ ...customer, ...completed.get(customer.id) }), told)) known.set(row, customer);
  }
  return { known, completed };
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

/** A list may hold somebody twice. */
export function withoutRepeated<Line extends { row: CustomerFields }>(lines: readonly Line[]): Line[] {
  const listed = new Set<string>();
  return lines.filter(({ row }) => {
    const text = lineText(row);
    const isListed = hasValue(row.phone) && hasValue(row.address) && listed.has(text);
    listed.add(text);
    return !isListed;
  });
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
  lines: readonly Line[],
  customers: readonly Customer[],
  kind: ListKind,
) {
  const rows = lines.map(({ row }) => row);
  const { known, completed } = knownAmong(rows, customers, kind);
  const newcomer = newcomerMaker(customers);
  const added = withoutRepeated(lines.filter(({ row }) => !known.has(row)));
  return { added: added.map((line) => ({ ...line, row: newcomer(line.row) })), completed };
}
