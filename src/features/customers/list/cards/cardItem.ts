import { isDraftCustomer } from '@/records/activity/activityOrder';
import { storedRemark } from '@/records/base/customerFields';
import { firstNonNull, firstText } from '@/records/base/fields';
import type { Customer } from '@/records/base/types';
import { DRAFT_STATUS } from '@/records/customers';

/** A customer as a row of the list. */
export type CustomerCardItem = {
  id: string;
  shop_sign_name: string;
  company_name: string;
  contact_name: string;
  phone: string;
  /** The region. */
  route: string;
  address: string;
  status: string;
  business_type: string;
  visit_type: string;
  onsite_visit_count: number;
  phone_visit_count: number;
  /** Null when the customer was never visited, undefined while that is unknown. */
  last_visit_at: string | null | undefined;
  last_visit_content: string;
  created_at: string;
  created_by?: string;
  contract_date?: string;
  contract_expiry_date?: string;
  renewal_status?: string;
  renewal_date?: string;
  contract_process?: string;
  monthly_volume?: string | number;
  notes?: string;
  follow_up_date?: string;
  follow_up_time?: string;
  legal_person_name?: string;
  legal_person_phone?: string;
  competitor_expiry_date?: string;
};

/** Creates the row of a customer to which `addFigures` has added its visits. */
export function cardItemFrom(customer: Customer, areVisitsKnown: boolean): CustomerCardItem {
  const text = (...fields: string[]) => firstText(customer, ...fields);
  const optional = (...fields: string[]) => text(...fields) || undefined;
  return {
    id: customer.id,
    shop_sign_name: text('shop_sign_name', 'name'),
    company_name: text('company_name', 'shop_sign_name', 'name'),
    contact_name: text('contact_name', 'contactPerson'),
    phone: text('phone'),
    route: text('route'),
    address: text('address'),
    // A draft stays one even after a visit has given it a status: it still has entries that aren't saved
    // anywhere else.
    status: isDraftCustomer(customer) ? DRAFT_STATUS : text('status') || '待跟进',
    business_type: text('business_type', 'businessType'),
    visit_type: text('visit_type'),
    onsite_visit_count: customer.onsite_visit_count ?? 0,
    phone_visit_count: customer.phone_visit_count ?? 0,
    last_visit_at: customer.last_visit_at || (areVisitsKnown ? null : undefined),
    last_visit_content: text('last_visit_content'),
    created_at: text('createdAt', 'created_at'),
    created_by: optional('created_by'),
    contract_date: optional('contract_date'),
    contract_expiry_date: optional('contract_expiry_date'),
    renewal_status: optional('renewal_status'),
    renewal_date: optional('renewal_date'),
    contract_process: optional('contract_process'),
    monthly_volume: (firstNonNull(customer, 'monthly_volume') as string | number | undefined) ?? undefined,
    notes: storedRemark(customer) || undefined,
    follow_up_date: optional('follow_up_date'),
    follow_up_time: optional('follow_up_time'),
    legal_person_name: optional('legal_person_name', 'legal_person'),
    legal_person_phone: optional('legal_person_phone'),
    competitor_expiry_date: optional('competitor_expiry_date'),
  };
}

/** Replaces rows that haven't changed by the previous objects, so that their cards aren't drawn again. */
export function keepEqualRows(
  rows: readonly CustomerCardItem[],
  before: readonly CustomerCardItem[],
): CustomerCardItem[] {
  const known = new Map(before.map((row) => [row.id, row]));
  return rows.map((row) => {
    const old = known.get(row.id);
    return old && isEqual(old, row) ? old : row;
  });
}

const isEqual = (one: CustomerCardItem, other: CustomerCardItem): boolean =>
  (Object.keys(other) as (keyof CustomerCardItem)[]).every((field) => one[field] === other[field]);

/** Returns region and address in one line. A region that the address contains isn't repeated. */
export const placeText = (route: string, address: string): string =>
  route && address.includes(route) ? address : `${route || '未填写地区'} · ${address || '未填写地址'}`;
