import { type Fields, firstFilled, firstPresent, hasValue, lookUp } from '@/records/base/fields';
import type {
  Customer,
  NetCustomer,
  NetCustomerBody,
  NetTimeline,
  Visit,
  VisitFields,
} from '@/records/base/types';

/** The app's snake-case records and the backend's camel-case ones, in both directions. */

const DEFAULT_STATUS = '待跟进';

/** Older status words of the backend. */
export const netStatusMap: Readonly<Record<string, string>> = {
  线索: '待跟进',
  意向: '有意向',
  跟进中: '待跟进',
  已成交: '我方已签约',
  已流失: '无意向',
  已签竞品待回流: '竞品已签约',
};

/** A text that begins with a day is cut to that day. */
export const dateOnly = (value: unknown): unknown =>
  typeof value === 'string' && /^\d{4}-\d{2}-\d{2}/.test(value) ? value.slice(0, 10) : value;

/** Record fields and the backend field they are taken from, as it is. */
const TAKEN: readonly (readonly [string, string])[] = [
  ['id', 'id'],
  ['shop_sign_name', 'shopSignName'],
  ['company_name', 'companyName'],
  ['contact_name', 'contactName'],
  ['contactPerson', 'contactName'],
  ['phone', 'contactPhone'],
  ['address', 'address'],
  ['region', 'region'],
  ['route', 'region'],
  ['business_type', 'businessType'],
  ['visit_type', 'visitType'],
  ['department', 'department'],
  ['wechat', 'wechat'],
  ['remark', 'remark'],
  ['notes', 'remark'],
  ['usage_kwh_raw', 'usageKwhRaw'],
  ['usage_kwh', 'usageKwhRaw'],
  ['usage_tier', 'usageTier'],
  ['monthly_volume', 'monthlyVolume'],
  ['account_number', 'accountNumber'],
  ['latitude', 'lat'],
  ['longitude', 'lng'],
  ['legal_person_name', 'legalPerson'],
  ['legal_person_phone', 'legalPersonPhone'],
  ['registered_capital', 'registeredCapital'],
  ['unified_social_credit_code', 'creditCode'],
  ['business_scope', 'businessScope'],
  ['registration_address', 'registeredAddress'],
  ['appointment_time', 'appointmentTime'],
  ['market_status', 'marketStatus'],
  ['renewal_status', 'renewalStatus'],
  ['contract_process', 'contractProcess'],
  ['contract_price', 'contractPrice'],
  ['competitor_info', 'competitorName'],
  ['competitor_name', 'competitorName'],
  ['competitor_price', 'competitorPrice'],
  ['pricing_mode', 'pricingMode'],
  ['sharp_peak_price', 'sharpPeakPrice'],
  ['peak_price', 'peakPrice'],
  ['flat_price', 'flatPrice'],
  ['valley_price', 'valleyPrice'],
  ['deep_valley_price', 'deepValleyPrice'],
  ['needs_green_power', 'needsGreenPower'],
  ['green_power_percent', 'greenPowerPercent'],
  ['follow_up_time', 'followUpTime'],
  ['site_photos', 'sitePhotos'],
  ['owner_user_id', 'ownerUserId'],
  ['created_at', 'createdAt'],
  ['updated_at', 'updatedAt'],
  ['last_edited_by', 'lastEditedBy'],
  ['last_edited_at', 'lastEditedAt'],
];

const DAYS: readonly (readonly [string, string])[] = [
  ['contract_date', 'contractDate'],
  ['contract_expiry_date', 'contractExpiryDate'],
  ['appointment_date', 'appointmentDate'],
  ['next_followup_date', 'nextFollowupDate'],
  ['renewal_date', 'renewalDate'],
  ['contract_process_date', 'contractProcessDate'],
  ['start_date', 'contractProcessDate'],
  ['competitor_expiry_date', 'competitorExpiryDate'],
  ['follow_up_date', 'followUpDate'],
];

/** A backend customer as the app's record; its own fields stay beside the app's. */
export function normNetCustomer<Given extends NetCustomer | null | undefined>(
  net: Given,
): Given extends NetCustomer ? Customer : Given;
export function normNetCustomer(net: NetCustomer | null | undefined): Customer | null | undefined {
  if (!net) return net;
  const fields: Record<string, unknown> = {};
  const set = (field: string, value: unknown) => {
    if (value !== undefined) fields[field] = value;
  };
  for (const [field, source] of TAKEN) set(field, net[source]);
  for (const [field, source] of DAYS) set(field, dateOnly(net[source]));

  const given = net.customerStatus ?? DEFAULT_STATUS;
  set('status', lookUp(netStatusMap, given) ?? given);
  set('customerStatus', fields.status);
  set('name', firstPresent(net, 'shopSignName', 'name'));
  set('registered_name', firstPresent(net, 'registeredName', 'registered_name'));
  const creator = firstFilled(net, 'createdBy', 'ownerUserId');
  set('created_by', creator);
  set('createdBy', creator);

  // Put together in this order, engines copy the record ten times as fast as when fields are added one by one.
  const record: Customer = { ...fields, ...net };
  for (const field in fields) if (field in net) record[field] = fields[field];
  return record;
}

/** Body fields of a create or update with the record fields they are taken from, the first that holds a value. */
const BODY: readonly (readonly [string, readonly string[]])[] = [
  ['shopSignName', ['shop_sign_name', 'shopSignName', 'name']],
  ['companyName', ['company_name', 'companyName']],
  ['contactName', ['contact_name', 'contactName', 'contactPerson', 'contact_person']],
  ['contactPhone', ['phone', 'contactPhone', 'contact_phone']],
  ['region', ['region', 'route']],
  ['address', ['address']],
  ['customerStatus', ['status', 'customerStatus', 'customer_status']],
  ['businessType', ['business_type', 'businessType']],
  ['visitType', ['visit_type', 'visitType']],
  ['department', ['department']],
  ['wechat', ['wechat']],
  ['remark', ['remark', 'notes']],
  ['source', ['source']],
  ['usageKwhRaw', ['usage_kwh_raw', 'usageKwhRaw', 'usage_kwh']],
  ['usageTier', ['usage_tier', 'usageTier']],
  ['monthlyVolume', ['monthly_volume', 'monthlyVolume']],
  ['accountNumber', ['account_number', 'accountNumber']],
  ['lat', ['latitude', 'lat']],
  ['lng', ['longitude', 'lng']],
  ['creditCode', ['unified_social_credit_code', 'creditCode', 'credit_code']],
  ['legalPerson', ['legal_person_name', 'legalPerson', 'legal_person']],
  ['legalPersonPhone', ['legal_person_phone', 'legalPersonPhone']],
  ['registeredCapital', ['registered_capital', 'registeredCapital']],
  ['businessScope', ['business_scope', 'businessScope']],
  ['registeredAddress', ['registration_address', 'registeredAddress', 'registered_address']],
  ['contractDate', ['contract_date', 'contractDate']],
  ['contractExpiryDate', ['contract_expiry_date', 'contractExpiryDate']],
  ['renewalDate', ['renewal_date', 'renewalDate']],
  ['renewalStatus', ['renewal_status', 'renewalStatus']],
  ['contractProcess', ['contract_process', 'contractProcess']],
  ['contractProcessDate', ['contract_process_date', 'start_date', 'contractProcessDate']],
  ['contractPrice', ['contract_price', 'contractPrice']],
  ['competitorName', ['competitor_info', 'competitor_name', 'competitorName']],
  ['competitorPrice', ['competitor_price', 'competitorPrice']],
  ['competitorExpiryDate', ['competitor_expiry_date', 'competitorExpiryDate']],
  ['pricingMode', ['pricing_mode', 'pricingMode']],
  ['sharpPeakPrice', ['sharp_peak_price', 'sharpPeakPrice']],
  ['peakPrice', ['peak_price', 'peakPrice']],
  ['flatPrice', ['flat_price', 'flatPrice']],
  ['valleyPrice', ['valley_price', 'valleyPrice']],
  ['deepValleyPrice', ['deep_valley_price', 'deepValleyPrice']],
  ['needsGreenPower', ['needs_green_power', 'needsGreenPower']],
  ['greenPowerPercent', ['green_power_percent', 'greenPowerPercent']],
  ['followUpDate', ['follow_up_date', 'followUpDate']],
  ['followUpTime', ['follow_up_time', 'followUpTime']],
  ['appointmentDate', ['appointment_date', 'appointmentDate']],
  ['appointmentTime', ['appointment_time', 'appointmentTime']],
  ['nextFollowupDate', ['next_followup_date', 'nextFollowupDate']],
  ['marketStatus', ['market_status', 'marketStatus']],
  ['sitePhotos', ['site_photos', 'sitePhotos']],
  ['shopSignImage', ['shop_sign_image', 'shopSignImage']],
  ['createdBy', ['created_by', 'createdBy']],
  ['lastEditedBy', ['last_edited_by', 'lastEditedBy']],
  ['ownerUserId', ['ownerUserId', 'owner_user_id']],
];

/** What a new customer has in any case. */
const DEFAULTS: Readonly<Record<string, string>> = { customerStatus: DEFAULT_STATUS, source: '录入' };

/** The body that creates a customer: the fields that hold a value, and a status and source in every case. */
export function denormNetCustomer<Given extends Fields | null | undefined>(
  record: Given,
): Given extends Fields ? NetCustomerBody : Given;
export function denormNetCustomer(record: Fields | null | undefined): NetCustomerBody | null | undefined {
  if (!record) return record;
  const body: NetCustomerBody = {};
  for (const [field, sources] of BODY) {
    // An empty status is a status; everywhere else an empty text is no value.
    const counts = field === 'customerStatus' ? (value: unknown) => value != null : hasValue;
    const source = sources.find((name) => counts(record[name]));
    const value = source ? record[source] : DEFAULTS[field];
    if (value !== undefined) body[field] = value;
  }
  return body;
}

/**
 * The body that changes a customer: only what the changes carry, for a field left out keeps its value. Null and empty
 * text clear it, unless another name of the same field carries a value.
 */
export function netCustomerChanges(changes: Fields): NetCustomerBody {
  const body: NetCustomerBody = {};
  for (const [field, sources] of BODY) {
    const carried = sources.filter((name) => changes[name] !== undefined);
    const source = carried.find((name) => hasValue(changes[name])) ?? carried[0];
    if (source) body[field] = changes[source];
  }
  return body;
}

export function normNetTimeline<Given extends NetTimeline | null | undefined>(
  item: Given,
): Given extends NetTimeline ? Visit : Given;
export function normNetTimeline(item: NetTimeline | null | undefined): Visit | null | undefined {
  if (!item) return item;
  const author = item.createdByName || item.createdBy || '';
  return {
    id: item.id,
    customerId: item.customerId,
    customer_id: item.customerId,
    // The backend writes the visit's date into the entry's creation time.
    visitDate: item.createdAt,
    visit_date: item.createdAt,
    visitType: item.type,
    visit_type: item.type,
    title: item.title,
    content: item.content,
    images: item.mediaUrls || [],
    status: item.visitResult || '',
    market_status: item.marketStatus || '',
    nextVisitDate: item.nextVisitDate || '',
    next_visit_date: item.nextVisitDate || '',
    customerName: item.customerName || '',
    customer_name: item.customerName || '',
    created_by: author,
    updated_by: author,
    created_by_name: item.createdByName || '',
    createdAt: item.createdAt,
    created_at: item.createdAt,
    updatedAt: item.updatedAt,
  };
}

const titleOf = (visit: VisitFields) => visit.status || visit.visitType || '跟进';

/** What has no value here is left out when the body is written as JSON. */
export const newTimelineBody = (customerId: string, visit: VisitFields): Record<string, unknown> => ({
  customer_id: customerId,
  type: visit.visitType || 'visit',
  title: titleOf(visit),
  content: visit.content || '',
  mediaUrls: visit.images || [],
  locationLatitude: visit.latitude,
  locationLongitude: visit.longitude,
  locationAddress: visit.address,
  visitResult: visit.status,
  marketStatus: visit.market_status,
  nextVisitDate: visit.nextVisitDate,
  visitDate: visit.visitDate,
  visit_date: visit.visitDate,
  createdBy: visit.created_by,
  createdByName: visit.created_by,
});

export const changedTimelineBody = (changes: VisitFields): Record<string, unknown> => ({
  type: changes.visitType,
  title: titleOf(changes),
  content: changes.content,
  mediaUrls: changes.images,
  visitResult: changes.status,
  marketStatus: changes.market_status,
  nextVisitDate: changes.nextVisitDate,
  visitDate: changes.visitDate,
  visit_date: changes.visitDate,
  locationLatitude: changes.latitude,
  locationLongitude: changes.longitude,
});
