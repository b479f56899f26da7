import { apiFetch } from '@/core/backend/apiClient';
import { readEnvelope } from '@/core/backend/envelope';
import { getAppMode } from '@/core/session/connectionMode';
import { namesOf, storedRemark } from '@/records/base/customerFields';
import { firstNonNull, trimmedText } from '@/records/base/fields';
import { bareNumber, withoutCountry } from '@/records/base/phoneSearch';
import { requestOptions } from '@/records/base/requests';
import type { Customer } from '@/records/base/types';
import { readAllCustomers } from '@/records/customers';

/**
 * Finds out whether a customer already exists. In the network edition the backend does this, since it also
 * knows the customers of colleagues.
 */

export interface DuplicateCheckInput {
  shopSignName?: string;
  companyName?: string;
  contactPhone?: string;
  /** The customer being edited. */
  excludeCustomerId?: string;
}

/** Summary of an existing customer, with the backend's field names. */
export interface DupCustomer {
  id: string;
  shopSignName?: string;
  companyName?: string;
  ownerName: string;
  teamName: string;
  groupName: string;
  customerStatus: string;
  followUpStatus: string;
  followUpDate: string | null;
  followUpPerson: string;
  address: string;
  phone: string;
  createdByName: string;
  createdAt: string | null;
  customerStatusText: string;
  remarkText: string;
  lastEditedAtText: string;
  /** From the backend only; "signed_list": from the company's list of signed customers. */
  source?: string | null;
  signed?: boolean;
  createdAtText?: string | null;
}

export interface DuplicateReason {
  field: 'shopSignName' | 'companyName' | 'contactPhone';
  label: string;
  /** Value as entered by the user. */
  value: string;
  customers: DupCustomer[];
}

export interface DuplicateCheckResult {
  duplicated: boolean;
  reasons: DuplicateReason[];
}

export interface DuplicateSearchResult {
  list: DupCustomer[];
  total: number;
  /**
   * Whether names equal or only contain the keyword, or whether it was searched as a phone number. "empty":
   * nothing was searched.
   */
  matchMode: 'exact' | 'like' | 'number' | 'empty';
  /** The search failed, so duplicates may exist. */
  failed?: boolean;
}

/** Shorter numbers aren't phone numbers and would match by chance. */
const MIN_PHONE_DIGITS = 5;

const SHOP_SIGN = namesOf('shop_sign_name');
const COMPANY = namesOf('company_name');

const textOf = (customer: Customer, ...names: string[]): string =>
  String(firstNonNull(customer, ...names) ?? '');
const digitsOf = (text: string): string => withoutCountry(bareNumber(text).replace(/\D/g, ''));

export function toDupCustomer(customer: Customer): DupCustomer {
  const text = (...names: string[]) => textOf(customer, ...names);
  const planned = customer.next_followup_date ? '待跟进' : '未跟进';
  return {
    id: String(customer.id),
    shopSignName: text(...SHOP_SIGN) || undefined,
    companyName: text(...COMPANY) || undefined,
    ownerName: text('created_by', 'createdBy', 'ownerName'),
    teamName: text('teamName'),
    groupName: text('groupName'),
    customerStatus: text('status', 'customerStatus', 'customer_status'),
    followUpStatus: customer.last_follow_up_at || customer.last_visit_at ? '已跟进' : planned,
    followUpDate: text('follow_up_date', 'followUpDate') || null,
    followUpPerson: text('last_edited_by', 'lastEditedBy', 'created_by', 'createdBy'),
    address: text('address'),
    phone: text('phone', 'contactPhone'),
    createdByName: text('created_by', 'createdBy', 'ownerName'),
    createdAt: text('created_at', 'createdAt') || null,
    customerStatusText: text('customer_status', 'customerStatus', 'status'),
    remarkText: storedRemark(customer),
    lastEditedAtText: text('updated_at', 'updatedAt'),
  };
}

function findDuplicates(customers: readonly Customer[], input: DuplicateCheckInput): DuplicateCheckResult {
  const others = customers.filter(
    ({ id }) => !input.excludeCustomerId || String(id) !== input.excludeCustomerId,
  );
  const shopSign = trimmedText(input.shopSignName);
  const company = trimmedText(input.companyName);
  const phone = digitsOf(input.contactPhone ?? '');
  const reason = (
    field: DuplicateReason['field'],
    label: string,
    value: string,
    matches: (customer: Customer) => boolean,
  ): DuplicateReason => ({ field, label, value, customers: others.filter(matches).map(toDupCustomer) });

  const reasons = [
    reason(
      'shopSignName',
      '门头名称',
      shopSign,
      (customer) => shopSign !== '' && textOf(customer, ...SHOP_SIGN).trim() === shopSign,
    ),
    reason(
      'companyName',
      '工商营业执照名称',
      company,
      (customer) => company !== '' && textOf(customer, ...COMPANY).trim() === company,
    ),
    reason(
      'contactPhone',
      '手机号',
      input.contactPhone ?? '',
      (customer) =>
        phone.length >= MIN_PHONE_DIGITS &&
        [
          textOf(customer, 'phone', 'contactPhone'),
          textOf(customer, 'legal_person_phone', 'legalPersonPhone'),
        ].some((number) => digitsOf(number) === phone),
    ),
  ].filter(({ customers: found }) => found.length > 0);
  return { duplicated: reasons.length > 0, reasons };
}

function searchByName(customers: readonly Customer[], keyword: string): DuplicateSearchResult {
  const matching = (matches: (name: string) => boolean) =>
    customers.filter((customer) => [SHOP_SIGN, COMPANY].some((names) => matches(textOf(customer, ...names))));
  const exact = matching((name) => name.trim() === keyword);
  const lower = keyword.toLowerCase();
  const found = exact.length > 0 ? exact : matching((name) => name.toLowerCase().includes(lower));
  return {
    list: found.map(toDupCustomer),
    total: found.length,
    matchMode: exact.length > 0 ? 'exact' : 'like',
  };
}

const NO_DUPLICATES: DuplicateCheckResult = { duplicated: false, reasons: [] };

async function askBackend(input: DuplicateCheckInput): Promise<DuplicateCheckResult> {
  const answer = await apiFetch('/api/v1/customer-duplicates/check', requestOptions('POST', input));
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
  return (await readEnvelope<DuplicateCheckResult>(answer)).data ?? NO_DUPLICATES;
}

/**
 * Returns a mobile number in its other spelling, with or without the country code; null for other numbers. The
 * backend compares all digits and would miss it.
 */
function otherSpelling(phone: string): string | null {
  const number = digitsOf(phone);
  if (!/^1[3-9]\d{9}$/.test(number)) return null;
  return phone.replace(/\D/g, '') === number ? `86${number}` : number;
}

/** Throws when the check can't be done. */
async function findAmongAll(input: DuplicateCheckInput): Promise<DuplicateCheckResult> {
  if ((await getAppMode()) === 'offline') return findDuplicates(await readAllCustomers(), input);
  const { contactPhone = '', excludeCustomerId } = input;
  const other = otherSpelling(contactPhone);
  const [found, more] = await Promise.all([
    askBackend(input),
    // Optional: if this second request fails, the first answer is used alone.
    other ? askBackend({ contactPhone: other, excludeCustomerId }).catch(() => NO_DUPLICATES) : NO_DUPLICATES,
  ]);
  if (!more.duplicated) return found;
  const reasons = more.reasons.map((reason) => ({ ...reason, value: contactPhone }));
  return { duplicated: true, reasons: [...found.reasons, ...reasons] };
}

/** Checks for duplicates before a save. Returns none when the check fails, so that it never prevents saving. */
export async function checkCustomerDuplicate(input: DuplicateCheckInput): Promise<DuplicateCheckResult> {
  try {
    return await findAmongAll(input ?? {});
  } catch (error) {
    console.warn('[customerDuplicate] 查重校验失败，按无重复处理:', error);
    return NO_DUPLICATES;
  }
}

const isPhone = (keyword: string): boolean =>
  /^[\d()（）+]+$/.test(bareNumber(keyword)) && digitsOf(keyword).length >= MIN_PHONE_DIGITS;

async function searchByPhone(contactPhone: string): Promise<DuplicateSearchResult> {
  const { reasons } = await findAmongAll({ contactPhone });
  const list = reasons.flatMap(({ customers }) => customers);
  return { list, total: list.length, matchMode: 'number' };
}

export async function searchDuplicateCustomers(
  keyword: string,
  page = 1,
  pageSize = 100,
): Promise<DuplicateSearchResult> {
  try {
    const named = await searchNames(keyword, page, pageSize);
    return named.total === 0 && isPhone(keyword) ? await searchByPhone(keyword.trim()) : named;
  } catch (error) {
    console.warn('[customerDuplicate] 查重检索失败:', error);
    return { ...NOTHING, failed: true };
  }
}

const NOTHING: DuplicateSearchResult = { list: [], total: 0, matchMode: 'empty' };

async function searchNames(keyword: string, page: number, pageSize: number): Promise<DuplicateSearchResult> {
  if ((await getAppMode()) === 'offline') {
    const name = keyword.trim();
    return name ? searchByName(await readAllCustomers(), name) : NOTHING;
  }
  const query = `keyword=${encodeURIComponent(keyword ?? '')}&page=${page}&pageSize=${pageSize}`;
  const answer = await apiFetch(`/api/v1/customer-duplicates/search?${query}`);
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
  const { data } = await readEnvelope<Partial<DuplicateSearchResult>>(answer);
  return {
    list: Array.isArray(data?.list) ? data.list : [],
    total: Number(data?.total) || 0,
    matchMode: data?.matchMode || 'empty',
  };
}
