import { SEARCHED, storedRemark } from '@/records/base/customerFields';
import { type Fields, firstTruthy, isSet, lookUp } from '@/records/base/fields';
import { bareNumber, holdsNumber } from '@/records/base/phoneSearch';
import type { Customer, Visit } from '@/records/base/types';
import { hasVisitOf, type VisitKind, visitKind } from '@/records/customers';
import type { PeopleShown } from '@/records/people/peopleShown';
import { regionTest } from '@/records/vocabulary/regionFilter';

import { dateIsIn, expiryWindow, inVisitTimeWindow, renewalWindow } from './dateWindows';
import {
  type CustomerFilter,
  isFilterSet,
  NO_PERSONAL_FILTER,
  NOT_RENEWED,
  NOT_SIGNED,
  UNCLASSIFIED,
} from './filter';

type Test = (customer: Customer) => boolean;

const GREEN_POWER = ['绿电', '绿色电力'];

/** Returns the customer's prices as texts to search in. */
export const priceSearchValues = (customer: Fields): string[] =>
  SEARCHED.prices
    .map((field) => customer[field])
    .filter((price) => price != null && price !== '')
    .map((price) => String(price).toLowerCase());

const holds = (value: unknown, keyword: string): boolean =>
  value != null && String(value).toLowerCase().includes(keyword);

export function matchesCustomerKeyword(customer: Fields, keyword: string): boolean {
  const wanted = keyword.trim().toLowerCase();
  return (
    SEARCHED.list.some((field) =>
      holds(field === 'remark' ? storedRemark(customer) : customer[field], wanted),
    ) ||
    holdsNumber(customer.phone, wanted) ||
    SEARCHED.prices.some((field) => holds(customer[field], wanted)) ||
    (isSet(customer.needs_green_power) && GREEN_POWER.some((word) => wanted.includes(word)))
  );
}

/** Matches customers with a visit whose note contains the text. */
function notedTest(note: string, visits: readonly Visit[]): Test {
  const wanted = note.toLowerCase();
  const noted = new Set(
    visits
      .filter((visit) => holds(visit.content, wanted) && visitKind(visit))
      .map((visit) => firstTruthy(visit, 'customer_id', 'customerId')),
  );
  return ({ id }) => noted.has(id);
}

const KINDS: Readonly<Record<string, VisitKind>> = { 实地拜访: 'onsite', 电话拜访: 'phone' };

function visitTypeTest(visitType: string): Test | null {
  const kind = lookUp(KINDS, visitType);
  if (!kind) return null;
  return ({ onsite_visit_count: onsite = 0, phone_visit_count: phone = 0, visit_type }) =>
    hasVisitOf(kind, { onsite, phone }, visit_type);
}

function visitCountTest(visitCount: string): Test | null {
  const least = Number.parseInt(visitCount, 10);
  if (Number.isNaN(least)) return null;
  return ({ onsite_visit_count: onsite = 0, phone_visit_count: phone = 0 }) =>
    least === 0 ? onsite + phone === 0 : onsite + phone >= least;
}

export const needsPersonalData = (filter: CustomerFilter): boolean =>
  isFilterSet({ ...filter, keyword: filter.keyword.trim() }, NO_PERSONAL_FILTER);

export interface PersonalTest {
  /** Tests a customer. `whole` is the same one, decrypted as needed, if `customer` isn't decrypted yet. */
  fits: (customer: Customer, whole?: Customer) => boolean;
  /** Texts with fewer bytes than this can't match, and needn't be decrypted. */
  shortest: number;
}

/** Returns the test of the filters by personal data. */
export function personalTest({ keyword, route }: CustomerFilter): PersonalTest {
  const isThere = route ? regionTest(route) : null;
  const wanted = keyword.trim();
  return {
    fits: (customer, whole = customer) =>
      (!isThere || isThere(whole)) &&
      (!wanted ||
        matchesCustomerKeyword(customer, wanted) ||
        (whole !== customer && matchesCustomerKeyword(whole, wanted))),
    shortest: isThere ? 0 : new TextEncoder().encode(bareNumber(wanted)).length,
  };
}

export const needsVisits = ({ visitType, time, visitCount, visitNote }: CustomerFilter): boolean =>
  Boolean(visitType || time || visitCount || visitNote);

/** What a customer is tested with in addition to the filter. */
export interface FilterContext {
  /** Whose customers to show. */
  people: PeopleShown;
  visits: readonly Visit[];
  areVisitsKnownOf: (customerId: string) => boolean;
  /** The filter belongs to a figure of the statistics, and has to match the customers counted there. */
  isFromStatistics?: boolean;
}

/** Returns the matching customers in their order. They need the figures of their visits (`addFigures`). */
export function filterCustomers(
  customers: readonly Customer[],
  filter: CustomerFilter,
  { people, visits, areVisitsKnownOf, isFromStatistics }: FilterContext,
): readonly Customer[] {
  const { status, businessType, time, renewalStatus, contractProgress } = filter;
  const { contractExpiry, renewalDate, visitNote } = filter;
  const expiry = expiryWindow(contractExpiry);
  const renewal = renewalWindow(renewalDate);
  const tests: (Test | null | '' | false)[] = [
    // Figures count customers, not their unfinished changes.
    isFromStatistics ? ({ draft_of }) => !draft_of : null,
    needsPersonalData(filter) && personalTest(filter).fits,
    status && ((customer) => (customer.status || '待跟进') === status),
    businessType &&
      ((customer) =>
        (firstTruthy(customer, 'business_type', 'businessType') ?? UNCLASSIFIED) === businessType),
    (filter.visitType || filter.visitCount) && (({ id }) => areVisitsKnownOf(id)),
    visitTypeTest(filter.visitType),
    time && inVisitTimeWindow(filter, isFromStatistics),
    !people.isEverybody && people.isOwnerShown,
    visitCountTest(filter.visitCount),
    renewalStatus &&
      ((customer) =>
        (firstTruthy(customer, 'renewal_status', 'renewalStatus') ?? NOT_RENEWED) === renewalStatus),
    contractProgress &&
      ((customer) =>
        (firstTruthy(customer, 'contract_process', 'contractProcess', 'contract_progress') ?? NOT_SIGNED) ===
        contractProgress),
    contractExpiry && ((customer) => dateIsIn(customer.contract_expiry_date, expiry)),
    renewalDate && ((customer) => dateIsIn(firstTruthy(customer, 'renewal_date', 'renewalDate'), renewal)),
    visitNote && notedTest(visitNote, visits),
  ];
  const used = tests.filter((test): test is Test => Boolean(test));
  return used.length === 0 ? customers : customers.filter((customer) => used.every((test) => test(customer)));
}
