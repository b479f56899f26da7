import { type Fields, firstNonNull, firstTruthy, hasValue, lookUp } from '@/records/base/fields';
import { customerFields, namesOf } from '@/records/base/customerFields';
import type {
  Customer,
  NetCustomer,
  NetCustomerBody,
  NetTimeline,
  Visit,
  VisitFields,
} from '@/records/base/types';

/** Converts records between the app's format (snake case) and the backend's (camel case). */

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

/** Shortens text that begins with a date to that date. */
export const dateOnly = (value: unknown): unknown =>
  typeof value === 'string' && /^\d{4}-\d{2}-\d{2}/.test(value) ? value.slice(0, 10) : value;

/** Fields that the backend alone writes. */
const KEPT_BY_BACKEND = [
  ['id', 'id'],
  ['created_at', 'createdAt'],
  ['updated_at', 'updatedAt'],
  ['last_edited_at', 'lastEditedAt'],
] as const;

/** Lists the fields of a record with the backend field that each is read from. */
const taken = (areDays: boolean) =>
  customerFields
    .filter(([, { kind }]) => (kind === 'day') === areDays)
    .flatMap(([name, { net, twins = [] }]) => [name, ...twins].map((twin) => [twin, net] as const));
const TAKEN = [...KEPT_BY_BACKEND, ...taken(false)];
const DAYS = taken(true);

/** Converts a backend customer to the app's format. The backend's own fields are kept beside the app's. */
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
  set('name', firstNonNull(net, 'shopSignName', 'name'));
  set('registered_name', firstNonNull(net, 'registeredName', 'registered_name'));
  const creator = firstTruthy(net, 'createdBy', 'ownerUserId');
  set('created_by', creator);
  set('createdBy', creator);

  // JavaScript engines copy a record built in this order ten times as fast as one whose fields were added one
  // by one.
  const record: Customer = { ...fields, ...net };
  for (const field in fields) if (field in net) record[field] = fields[field];
  return record;
}

/**
 * The fields of a request body, with the record fields they are taken from. The first one with a value is used.
 */
const BODY = customerFields.map(([name, { net }]) => [net, namesOf(name)] as const);

/** Defaults for a new customer. */
const DEFAULTS: Readonly<Record<string, string>> = { customerStatus: DEFAULT_STATUS, source: '录入' };

/**
 * Creates the request body for a new customer. It has all fields with a value, and always a status and a
 * source.
 */
export function denormNetCustomer<Given extends Fields | null | undefined>(
  record: Given,
): Given extends Fields ? NetCustomerBody : Given;
export function denormNetCustomer(record: Fields | null | undefined): NetCustomerBody | null | undefined {
  if (!record) return record;
  const body: NetCustomerBody = {};
  for (const [field, sources] of BODY) {
    // An empty status is a value, while other fields with empty text are left out.
    const counts = field === 'customerStatus' ? (value: unknown) => value != null : hasValue;
    const source = sources.find((name) => counts(record[name]));
    const value = source ? record[source] : DEFAULTS[field];
    if (value !== undefined) body[field] = value;
  }
  return body;
}

/**
 * Creates the request body for changes of a customer. It has only the given fields, as the others keep their
 * values. Null and empty text clear a field, unless it has a value under another of its names.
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
    created_by_id: item.createdBy || '',
    created_by_name: item.createdByName || '',
    createdAt: item.createdAt,
    created_at: item.createdAt,
    updatedAt: item.updatedAt,
  };
}

const titleOf = (visit: VisitFields) => visit.status || visit.visitType || '跟进';

/** Undefined fields are left out when the body is converted to JSON. */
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

/** The title is derived from type and status. To change one of them, pass both. */
export const changedTimelineBody = (changes: VisitFields): Record<string, unknown> => ({
  type: changes.visitType,
  title: changes.status === undefined && changes.visitType === undefined ? undefined : titleOf(changes),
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
