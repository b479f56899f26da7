import { pricingModeOf, storedRemark } from '@/records/base/customerFields';
import { type Fields, firstTruthy, isSet } from '@/records/base/fields';
import type { Customer } from '@/records/base/types';

export { getCustomerBadgeColor as getStatusColor } from '@/records/vocabulary/statusColors';

type Amount = string | number | null;

/** Text fields that are shown as stored. */
const TEXTS = [
  'registered_name',
  'company_name',
  'route',
  'address',
  'business_type',
  'visit_type',
  'department',
  'position',
  'wechat',
  'competitor_info',
  'competitor_expiry_date',
  'follow_up_date',
  'follow_up_time',
  // Older records hold the id of their calendar event themselves.
  'calendar_event_id',
  'calendar_sync_status',
  'contract_date',
  'contract_expiry_date',
  'contract_process',
  'renewal_status',
  'legal_person_name',
  'legal_person_phone',
  'account_number',
  'shop_sign_image',
] as const;

const AMOUNTS = ['latitude', 'longitude', 'electricity_usage', 'competitor_price'] as const;
const NUMBERS = ['peak_price', 'flat_price', 'valley_price', 'monthly_volume'] as const;

type Each<Names extends readonly string[], Value> = Record<Names[number], Value>;

/** A customer as shown on its page. Empty values and 0 become null, or the page's default. */
export interface CustomerDetailView
  extends
    Each<typeof TEXTS, string | null>,
    Each<typeof AMOUNTS, Amount>,
    Each<typeof NUMBERS, number | null> {
  id: string;
  shop_sign_name: string;
  contact_name: string;
  phone: string;
  status: string;
  notes: string | null;
  contract_process_date: string | null;
  pricing_mode: string | null;
  /** Unlike other values, the price and the share of green power may be 0. */
  contract_price: Amount;
  green_power_percent: Amount;
  needs_green_power: boolean;
  site_photos: Customer['site_photos'];
  created_at: string;
  updated_at: string | null;
  created_by?: unknown;
  last_edited_by?: unknown;
  /** Some of the customer's changes haven't been uploaded yet. */
  isWaiting: boolean;
  /** The backend's reason for refusing a change to the customer. */
  refused?: string;
}

const each = <Name extends string, Value>(names: readonly Name[], read: (name: Name) => Value) =>
  Object.fromEntries(names.map((name) => [name, read(name)])) as Record<Name, Value>;

export function customerDetailView(customer: Customer): CustomerDetailView {
  const record: Fields = customer;
  const text = (...names: string[]) => (firstTruthy(record, ...names) ?? null) as string | null;
  return {
    ...each(TEXTS, (name) => text(name)),
    ...each(AMOUNTS, (name) => text(name)),
    ...each(NUMBERS, (name) => Number(record[name]) || null),
    id: customer.id,
    shop_sign_name: text('shop_sign_name', 'company_name') ?? '',
    contact_name: text('contact_name') ?? '',
    phone: text('phone') ?? '',
    status: text('status') ?? '待跟进',
    notes: storedRemark(customer) || null,
    contract_process_date: text('contract_process_date', 'start_date'),
    pricing_mode: pricingModeOf(customer) || null,
    contract_price: customer.contract_price ?? null,
    green_power_percent: customer.green_power_percent ?? null,
    needs_green_power: isSet(customer.needs_green_power),
    site_photos: customer.site_photos || null,
    created_at: text('created_at', 'createdAt', 'lastSavedAt') ?? '',
    updated_at: text('updated_at', 'updatedAt'),
    created_by: firstTruthy(record, 'created_by', 'createdBy'),
    last_edited_by: firstTruthy(record, 'last_edited_by'),
    isWaiting: customer._pendingSync === true,
    refused: text('_refused') ?? undefined,
  };
}
