import { grouped } from '@/core/lib/groups';
import { hasValue, trimmedText } from '@/records/base/fields';
import { bareNumber } from '@/records/base/phoneSearch';
import type { Customer, CustomerFields } from '@/records/base/types';

export const nameOf = ({ shop_sign_name, company_name }: CustomerFields): string =>
  trimmedText(shop_sign_name) || trimmedText(company_name);

const plain = (value: unknown): string => trimmedText(value).normalize('NFKC').replace(/\s/g, '');

const withoutForm = (name: string): string => name.replace(/有限(责任)?公司$/, '');

/** Several may stand in one cell. Lists say "无" or "/" where they know none. */
const numbersIn = (value: unknown): string[] =>
  plain(value)
    .split(/[/、,;]/)
    .filter((text) => /\d/.test(text));

/** Lists leave out the district, or tell the floor. */
const doorOf = (address: string): string =>
  address
    .replace(/^(?:.|暂无|不详|未知)$/, '')
    .replace(/^.*(地区|自治州)/, '')
    .replace(/号[^号]*$/, '号');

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
    address: doorOf(plain(fields.address)),
    meters: numbersIn(fields.account_number),
  };
}
type Traits = ReturnType<typeof traitsOf>;

/**
 * What a line (`told`) says beside what is known of a customer (`held`): `more` where nothing is known or nothing so exact,
 * `untold` where the line says nothing or only the county.
 */
type Answer = 'same' | 'other' | 'more' | 'untold';

/** Lists leave out the place before a company's name. "11号机井" is another one than "1号机井". */
const isCalled = ({ names, companies }: Traits, name: string): boolean =>
  names.includes(name) || companies.some((company) => company.endsWith(name));

function compareNames(held: Traits, told: Traits): Answer {
  const haveBoth = held.names.length > 1 && told.names.length > 1;
  // A company may have several shops.
  if (haveBoth) return held.names[0] === told.names[0] ? 'same' : 'other';
  if (told.names.some((name) => isCalled(held, name)) || held.names.some((name) => isCalled(told, name)))
    return 'same';
  const haveOne = held.names.length === 1 && told.names.length === 1;
  // One tells the shop's sign, the other its company.
  return haveOne && held.hasSign !== told.hasSign ? 'more' : 'other';
}

function compareNumbers(held: readonly string[], told: readonly string[]): Answer {
  if (told.length === 0) return 'untold';
  if (held.length === 0) return 'more';
  // Lists leave out the code before a number.
  const isCommon = held.some((one) => told.some((other) => one.endsWith(other) || other.endsWith(one)));
  return isCommon ? 'same' : 'other';
}

/** "泽普县" is the address of many. */
const isExact = (address: string): boolean => /\d/.test(address);

function compareAddresses(held: string, told: string): Answer {
  if (!told) return 'untold';
  if (!held) return 'more';
  if (!held.includes(told) && !told.includes(held)) return 'other';
  if (!isExact(told)) return 'untold';
  return isExact(held) ? 'same' : 'more';
}

const likeness = (held: Traits, told: Traits) => ({
  name: compareNames(held, told),
  phone: compareNumbers(held.phones, told.phones),
  address: compareAddresses(held.address, told.address),
  meter: compareNumbers(held.meters, told.meters),
});

/** A line and a customer of whom it may speak. */
export interface Pair {
  row: CustomerFields;
  customer: Customer;
  name: Answer;
  phone: Answer;
  address: Answer;
  meter: Answer;
  /** No other customer is reached at the customer's number. */
  isOwnNumber: boolean;
  /** The customer's meter is no landlord's, who has it for several. */
  isOwnMeter: boolean;
}

/** The lines with all customers who share a name, number, door, meter or ID with them. */
export function pairsOf(rows: readonly CustomerFields[], customers: readonly Customer[]): Pair[] {
  const keysOf = (id: unknown, { names, phones, address, meters }: Traits) =>
    [String(id ?? ''), ...names, ...phones, ...meters, isExact(address) ? address : ''].filter(Boolean);
  const keyed = customers.flatMap((customer) => {
    const known = { customer, held: traitsOf(customer) };
    return keysOf(customer.id, known.held).map((key) => ({ key, known }));
  });
  const byKey = grouped(keyed, ({ key }) => key);
  const areOwn = (numbers: readonly string[]) => numbers.every((number) => byKey.get(number)!.length === 1);
  return rows.flatMap((row) => {
    const told = traitsOf(row);
    const found = keysOf(row.id, told).flatMap((key) => byKey.get(key) ?? []);
    return [...new Set(found.map(({ known }) => known))].map(({ customer, held }) => ({
      row,
      customer,
      ...likeness(held, told),
      isOwnNumber: areOwn(held.phones),
      isOwnMeter: areOwn(held.meters),
    }));
  });
}

/** How many of the line's cells hold what the customer holds. Of two lines alike the longer one was copied, and filled in. */
function commonCells({ row, customer }: Pair): number {
  const cells = Object.entries(row).filter(([, value]) => hasValue(value));
  const common = cells.filter(([field, value]) => String(value) === String(customer[field]));
  return common.length + 1 / cells.length;
}

export const mostAlikeFirst = (pairs: readonly Pair[]): Pair[] =>
  pairs
    .map((pair) => ({ pair, common: commonCells(pair) }))
    .sort((one, other) => other.common - one.common)
    .map(({ pair }) => pair);

/** Whether a line tells a customer another name, number, address or meter than they have, or one that they lack. */
export function isToldOtherwise(customer: CustomerFields, row: CustomerFields): boolean {
  const answers = Object.values(likeness(traitsOf(customer), traitsOf(row)));
  return answers.some((answer) => answer === 'other' || answer === 'more');
}
