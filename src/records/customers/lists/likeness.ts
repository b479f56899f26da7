import { grouped } from '@/core/lib/groups';
import { sha256Hex } from '@/platform/crypto';
import { hasValue, trimmedText } from '@/records/base/fields';
import { bareNumber } from '@/records/base/phoneSearch';
import type { Customer, CustomerFields } from '@/records/base/types';

import type { ListedLines } from './listedLines';

export const nameOf = ({ shop_sign_name, company_name }: CustomerFields): string =>
  trimmedText(shop_sign_name) || trimmedText(company_name);

const plain = (value: unknown): string => trimmedText(value).normalize('NFKC').replace(/\s/g, '');

/** Fields that identify a line. Prices and notes may change from one list to the next. */
export const TRAITS: readonly string[] = [
  'shop_sign_name',
  'company_name',
  'phone',
  'address',
  'account_number',
];

/** Returns a hash of the fields that identify a line, ignoring spaces. */
export const digestOf = (row: CustomerFields): string =>
  sha256Hex(JSON.stringify(TRAITS.map((trait) => plain(row[trait])))).slice(0, 16);

/** Returns the numbers in a cell, which may contain several. Lists write "无" or "/" for an unknown one. */
const numbersIn = (value: unknown): string[] =>
  trimmedText(value)
    .normalize('NFKC')
    .split(/[\n/、,;]/)
    .map(plain)
    .filter((text) => /\d/.test(text));

/** Matches a township like "恰萨街道", at the start or after a city, county or district. */
const TOWNSHIP = /(?:^|[市县区])([^市县区\d]{1,8}?(?:街道|镇|乡))/;
/**
 * Splits an address into parts like "喀什市", "人民东路", "12号" and "2楼". The 市 in 东门市场 or 南门夜市3号 doesn't mean a city.
 */
const ADDRESS = /^(?:[^\d路街]*(.[市县](?![场\w])))?(.*?)(?:([A-Z]?\d+)(?:号(.*))?)?$/i;

const NUMERALS = '一二三四五六七八九';

/** Returns the floor in a form that can be compared: "昆仑大厦二楼" and "2楼" are the same floor, "昆仑大厦" has none. */
const floorIn = (text: string): string =>
  text
    .replace(/[一二三四五六七八九]/g, (digit) => String(NUMERALS.indexOf(digit) + 1))
    .replace(/[^\dA-Z东南西北]/gi, '');

/**
 * Returns the parts of an address. For "喀什市恰萨街道人民东路12号2楼", these are "什市", "恰萨街道", "人民东路", "12" and
 * "2": the last two characters of a district are enough to tell it apart.
 */
function placeIn(address: string) {
  const text = address.replace(/^(?:.|暂无|不详)$/, '');
  const township = TOWNSHIP.exec(text)?.[1] ?? '';
  const [, district = '', street = '', door = '', rest = ''] = ADDRESS.exec(text.replace(township, '')) ?? [];
  return { district, township, street, door, floor: floorIn(rest) };
}
type Place = ReturnType<typeof placeIn>;

/** Returns what customers are told apart by, in a form that can be compared. */
function traitsOf(fields: CustomerFields) {
  const names = [nameOf(fields), fields.company_name].map(plain).filter(Boolean);
  return {
    /** The names of the shop and of its company, or the one that is known. */
    names: [...new Set(names.map((name) => name.replace(/有限(责任)?公司$/, '')))],
    hasSign: names.some((name) => !name.endsWith('公司')),
    phones: numbersIn(fields.phone).map(bareNumber),
    place: placeIn(plain(fields.address)),
    meters: numbersIn(fields.account_number),
  };
}
type Traits = ReturnType<typeof traitsOf>;

/**
 * How a line's value compares with the customer's. `adds`: the customer has none, or a less exact one.
 * `missing`: the line has none, or only the county.
 */
type Answer = 'same' | 'other' | 'adds' | 'missing';

/** `alike`: one name has the place in front of it, or one is the shop's and the other the company's. */
type NameAnswer = 'same' | 'other' | 'alike';

/**
 * Tells whether a name is another one without the place in front, as lists often write it: "丝路宾馆" for
 * "疏勒县丝路宾馆". But "1号机井" is a different well than "11号机井".
 */
const isShortFor = (short: string, name: string): boolean =>
  name.endsWith(short) && !/\d$/.test(name.slice(0, -short.length));

function compareNames(customer: Traits, line: Traits): NameAnswer {
  // Lists of wells may have no names at all.
  if (customer.names.length + line.names.length === 0) return 'same';
  // A company may have several shops.
  if (customer.names.length > 1 && line.names.length > 1)
    return customer.names[0] === line.names[0] ? 'same' : 'other';
  if (customer.names.some((name) => line.names.includes(name))) return 'same';
  const isShort = customer.names.some((one) =>
    line.names.some((other) => isShortFor(one, other) || isShortFor(other, one)),
  );
  // "城东惠民超市" may be another branch of "惠民超市", while a company has only one name.
  if (isShort) return customer.hasSign && line.hasSign ? 'alike' : 'same';
  return customer.names.length === line.names.length && customer.hasSign !== line.hasSign ? 'alike' : 'other';
}

function compareNumbers(customer: readonly string[], line: readonly string[]): Answer {
  if (line.length === 0) return 'missing';
  if (customer.length === 0) return 'adds';
  // Lists leave out the area code of a number.
  const isCommon = customer.some((one) => line.some((other) => one.endsWith(other) || other.endsWith(one)));
  return isCommon ? 'same' : 'other';
}

const PARTS = ['district', 'township', 'door', 'floor'] as const;

/** Tells whether a place is a less exact version of another one, as "喀什市" and "胜利路" are of "喀什市胜利路12号". */
const isLessExact = (place: Place, other: Place): boolean =>
  other.street.includes(place.street) && PARTS.every((part) => !place[part] || place[part] === other[part]);

function compareAddresses({ place: customer }: Traits, { place: line }: Traits): Answer {
  if (customer.door && line.door) {
    // Lists leave out the part in front of the street.
    const isStreet = customer.street.endsWith(line.street) || line.street.endsWith(customer.street);
    const isHouse = PARTS.every((part) => !customer[part] || !line[part] || customer[part] === line[part]);
    return isStreet && isHouse ? 'same' : 'other';
  }
  // Many customers share an address like "泽普县", "依玛乡4村" or "45团315国道旁".
  if (!isLessExact(customer, line) && !isLessExact(line, customer)) return 'other';
  return line.door ? 'adds' : 'missing';
}

const likeness = (customer: Traits, line: Traits) => ({
  name: compareNames(customer, line),
  phone: compareNumbers(customer.phones, line.phones),
  address: compareAddresses(customer, line),
  meter: compareNumbers(customer.meters, line.meters),
});

/** A line and a customer that it may refer to. */
export interface Pair {
  row: CustomerFields;
  customer: Customer;
  /** The line's hash, if an earlier list had it for this customer. */
  listedAs?: string;
  name: NameAnswer;
  phone: Answer;
  address: Answer;
  meter: Answer;
  /** Whether no other customer has this name, or this meter. A landlord's shops may share one meter. */
  isOwnName: boolean;
  isOwnMeter: boolean;
}

export const isListed = ({ listedAs }: Pair): boolean => listedAs !== undefined;

/** Returns the values by which a line may find its customer. */
function keysOf(id: unknown, { names, phones, meters, place }: Traits): string[] {
  const house = place.door && place.street + place.door;
  return [String(id ?? ''), ...names, ...phones, ...meters, house].filter(Boolean);
}

/**
 * Pairs each line with all customers that share its name, number, house, meter or ID, or that it belonged to in
 * an earlier list.
 */
export function pairsOf(
  rows: readonly CustomerFields[],
  customers: readonly Customer[],
  listed: ListedLines = [],
): Pair[] {
  const linesOf = grouped(listed, ({ id }) => id);
  const keyed = customers.flatMap((customer) => {
    const traits = traitsOf(customer);
    const lines = (linesOf.get(customer.id) ?? []).map(({ line }) => line);
    const known = { customer, traits, lines };
    return [...keysOf(customer.id, traits), ...lines].map((key) => ({ key, known }));
  });
  const byKey = grouped(keyed, ({ key }) => key);
  const areOwn = (keys: readonly string[]) => keys.every((key) => byKey.get(key)!.length === 1);
  return rows.flatMap((row) => {
    const rowTraits = traitsOf(row);
    const line = listed.length > 0 ? digestOf(row) : '';
    const found = [...keysOf(row.id, rowTraits), line].flatMap((key) => byKey.get(key) ?? []);
    return [...new Set(found.map(({ known }) => known))].map(({ customer, traits, lines }) => ({
      row,
      customer,
      listedAs: lines.includes(line) ? line : undefined,
      ...likeness(traits, rowTraits),
      isOwnName: areOwn(traits.names),
      isOwnMeter: areOwn(traits.meters),
    }));
  });
}

/**
 * Counts the cells of a line that match the customer. Of two lines that match equally, the one with fewer cells
 * ranks first: the longer one was copied and then filled in.
 */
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

/**
 * Tells whether a line has a different name, number, address or meter than the customer, or one that the
 * customer lacks.
 */
export function differsFromCustomer(customer: CustomerFields, row: CustomerFields): boolean {
  const answers = Object.values(likeness(traitsOf(customer), traitsOf(row)));
  return answers.some((answer) => answer !== 'same' && answer !== 'missing');
}
