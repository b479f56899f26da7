import { grouped } from '@/core/lib/groups';
import { sha256Hex } from '@/platform/crypto';
import { hasValue, trimmedText } from '@/records/base/fields';
import { bareNumber } from '@/records/base/phoneSearch';
import type { Customer, CustomerFields } from '@/records/base/types';

import type { ListedLines } from './listedLines';

export const nameOf = ({ shop_sign_name, company_name }: CustomerFields): string =>
  trimmedText(shop_sign_name) || trimmedText(company_name);

const plain = (value: unknown): string => trimmedText(value).normalize('NFKC').replace(/\s/g, '');

/** By these a line is told apart from others. Prices and notes may change from one list to the next. */
export const TRAITS: readonly string[] = [
  'shop_sign_name',
  'company_name',
  'phone',
  'address',
  'account_number',
];

/** The same for a list whose blanks were tidied up. */
export const digestOf = (row: CustomerFields): string =>
  sha256Hex(JSON.stringify(TRAITS.map((trait) => plain(row[trait])))).slice(0, 16);

const withoutForm = (name: string): string => name.replace(/有限(责任)?公司$/, '');

/** Several may stand in one cell. Lists say "无" or "/" where they know none. */
const numbersIn = (value: unknown): string[] =>
  trimmedText(value)
    .normalize('NFKC')
    .split(/[\n/、,;]/)
    .map(plain)
    .filter((text) => /\d/.test(text));

/** The address of a position has the township before a door, while lists leave it out. */
const withoutTownship = (house: string): string =>
  house.replace(/^(.*[市县区])[^市县区\d]{1,8}?(?:街道|镇|乡)(?=.*\d号)/, '$1');

/** Lists leave out the district. The next shop in a house has another floor or stall. */
function placeIn(address: string) {
  const text = address.replace(/^(?:.|暂无|不详|未知)$/, '').replace(/^.*(地区|自治州)/, '');
  const [, house = text, rest = ''] = /^(.*号)([^号]*)$/.exec(text) ?? [];
  const unit = rest.replace(/[一二三四五六七八九]/g, (digit) =>
    String('一二三四五六七八九'.indexOf(digit) + 1),
  );
  return { house, door: withoutTownship(house), unit: unit.replace(/[^\dA-Z东南西北]/gi, '') };
}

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
    ...placeIn(plain(fields.address)),
    meters: numbersIn(fields.account_number),
  };
}
type Traits = ReturnType<typeof traitsOf>;

/**
 * What a line (`told`) says beside what is known of a customer (`held`): `more` where nothing is known or nothing so exact,
 * `untold` where the line says nothing or only the county.
 */
type Answer = 'same' | 'other' | 'more' | 'untold';

/** `alike`: with the place before one of them, or one is the shop's sign and the other its company. */
type NameAnswer = 'same' | 'other' | 'alike';

/** Lists leave out the place before a company's name. "11号机井" is another one than "1号机井". */
const isCalled = ({ names, companies }: Traits, name: string): boolean =>
  names.includes(name) || companies.some((company) => company.endsWith(name));

/** "疏勒县丝路宾馆" may be "丝路宾馆". */
const isPlaceBefore = ({ names }: Traits, { names: shorter }: Traits): boolean =>
  names.some((name) =>
    shorter.some((end) => name.endsWith(end) && /^\D{2,}$/.test(name.slice(0, -end.length))),
  );

function compareNames(held: Traits, told: Traits): NameAnswer {
  // Lists of wells may name none of them.
  if (held.names.length + told.names.length === 0) return 'same';
  const haveBoth = held.names.length > 1 && told.names.length > 1;
  // A company may have several shops.
  if (haveBoth) return held.names[0] === told.names[0] ? 'same' : 'other';
  if (told.names.some((name) => isCalled(held, name)) || held.names.some((name) => isCalled(told, name)))
    return 'same';
  if (isPlaceBefore(held, told) || isPlaceBefore(told, held)) return 'alike';
  const haveOne = held.names.length === 1 && told.names.length === 1;
  return haveOne && held.hasSign !== told.hasSign ? 'alike' : 'other';
}

function compareNumbers(held: readonly string[], told: readonly string[]): Answer {
  if (told.length === 0) return 'untold';
  if (held.length === 0) return 'more';
  // Lists leave out the code before a number.
  const isCommon = held.some((one) => told.some((other) => one.endsWith(other) || other.endsWith(one)));
  return isCommon ? 'same' : 'other';
}

/** "泽普县", "依玛乡4村" and "45团315国道旁" are the address of many. */
const isExact = (address: string): boolean => /\d(?![\d村组队连团国省])/.test(address);

/** "胜利路" is on the way to "胜利路12", but "胜利路1" is not. */
const leadsTo = (address: string, exacter: string): boolean =>
  exacter
    .split(address)
    .slice(1)
    .some((rest) => !/\d$/.test(address) || !/^\d/.test(rest));

function compareHouses(held: string, told: string): Answer {
  // Lists leave out the town.
  if (held.endsWith(told) || told.endsWith(held)) return isExact(told) ? 'same' : 'untold';
  if (leadsTo(held, told)) return 'more';
  return leadsTo(told, held) ? 'untold' : 'other';
}

function compareAddresses(held: Traits, told: Traits): Answer {
  if (!told.house) return 'untold';
  if (!held.house) return 'more';
  if (held.unit && told.unit && held.unit !== told.unit) return 'other';
  // One of them may have the township. Where both do, it counts: two townships may have streets of one name.
  const houses = [
    [held.house, told.house],
    [held.door, told.house],
    [held.house, told.door],
  ] as const;
  for (const [one, other] of houses) {
    const answer = compareHouses(one, other);
    if (answer !== 'other') return answer;
  }
  return 'other';
}

const likeness = (held: Traits, told: Traits) => ({
  name: compareNames(held, told),
  phone: compareNumbers(held.phones, told.phones),
  address: compareAddresses(held, told),
  meter: compareNumbers(held.meters, told.meters),
});

/** A line and a customer of whom it may speak. */
export interface Pair {
  row: CustomerFields;
  customer: Customer;
  /** The line's digest, where an earlier list had it for this customer. */
  listedAs?: string;
  name: NameAnswer;
  phone: Answer;
  address: Answer;
  meter: Answer;
  /** More than an owner's two shops are reached in the house at one number: the landlord's, or a manager's. */
  isInMarket: boolean;
  /** The customer's meter is nobody else's, as a landlord's is for all his shops. */
  isOwnMeter: boolean;
  /** Nobody else is called like the customer. */
  isOwnName: boolean;
}

export const isListed = ({ listedAs }: Pair): boolean => listedAs !== undefined;

/** The lines with all customers who share a name, number, house, meter or ID with them, or whom an earlier list told so. */
export function pairsOf(
  rows: readonly CustomerFields[],
  customers: readonly Customer[],
  listed: ListedLines = [],
): Pair[] {
  const keysOf = (id: unknown, { names, phones, house, meters }: Traits) =>
    [String(id ?? ''), ...names, ...phones, ...meters, isExact(house) ? house : ''].filter(Boolean);
  const linesOf = grouped(listed, ({ id }) => id);
  const people = customers.map((customer) => ({
    customer,
    held: traitsOf(customer),
    lines: (linesOf.get(customer.id) ?? []).map(({ line }) => line),
  }));
  const keyed = people.flatMap((known) =>
    [...keysOf(known.customer.id, known.held), ...known.lines].map((key) => ({ key, known })),
  );
  const byKey = grouped(keyed, ({ key }) => key);
  const reachedIn = ({ house, phones }: Traits) => [house, ...phones].join();
  const byHouse = grouped(people, ({ held }) => reachedIn(held));
  return rows.flatMap((row) => {
    const told = traitsOf(row);
    const line = listed.length > 0 ? digestOf(row) : '';
    const found = [...keysOf(row.id, told), line].flatMap((key) => byKey.get(key) ?? []);
    return [...new Set(found.map(({ known }) => known))].map(({ customer, held, lines }) => ({
      row,
      customer,
      listedAs: lines.includes(line) ? line : undefined,
      ...likeness(held, told),
      isInMarket: byHouse.get(reachedIn(held))!.length > 2,
      isOwnMeter: held.meters.every((meter) => byKey.get(meter)!.length === 1),
      isOwnName: held.names.every((name) => byKey.get(name)!.length === 1),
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
  return answers.some((answer) => answer !== 'same' && answer !== 'untold');
}
