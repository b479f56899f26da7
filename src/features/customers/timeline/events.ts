import { todayKey, todayKeyPlus } from '@/core/lib/dateKeys';
import { momentText } from '@/core/lib/dateText';
import { storedRemark } from '@/records/base/customerFields';
import { type Fields, firstText, firstTruthy } from '@/records/base/fields';
import { dayOf, timeOf } from '@/records/base/times';
import type { Customer, Visit } from '@/records/base/types';
import { isCustomerGone, readCustomer, readShownVisits } from '@/records/customers';
import { photoDisplayUri, type PhotoRecord, readPhotoList, resolvePhotoUri } from '@/records/photos';

export type EventKind = 'create' | 'visit' | 'photo' | 'note';

/** Something that happened with a customer. */
export interface TimelineEvent {
  key: string;
  kind: EventKind;
  /** As stored in the record. */
  time: string | number;
  title: string;
  detail: string;
  operator?: string;
  extra?: string;
  photoUri?: string;
}

const text = (record: object, ...fields: string[]) => firstText(record as Fields, ...fields);
const timeIn = (record: object, ...fields: string[]) =>
  (firstTruthy(record as Fields, ...fields) ?? '') as TimelineEvent['time'];

export const nameOf = (customer: Customer): string =>
  text(customer, 'shop_sign_name', 'company_name', 'name');

export const fmtTime = (time: unknown): string => momentText(timeOf(time));

/** Returns "今天", "昨天" or the month. */
export function dayLabel(time: unknown): string {
  const day = dayOf(time);
  if (day === todayKey()) return '今天';
  if (day === todayKeyPlus(-1)) return '昨天';
  return day && `${day.slice(0, 4)}年${Number(day.slice(5, 7))}月`;
}

const creation = (customer: Customer): TimelineEvent => ({
  key: 'create',
  kind: 'create',
  time: timeIn(customer, 'createdAt', 'created_at'),
  title: '录入客户',
  detail: nameOf(customer),
  operator: text(customer, 'created_by', 'userName'),
});

function visitEvent(visit: Visit, index: number): TimelineEvent {
  const next = timeIn(visit, 'nextVisitDate', 'next_visit_date');
  return {
    key: `visit-${visit.id || index}`,
    kind: 'visit',
    time: timeIn(visit, 'visitDate', 'visit_date', 'created_at', 'createdAt'),
    title: text(visit, 'visitType', 'visit_type') || '跟进',
    detail: text(visit, 'content', 'remark'),
    operator: text(visit, 'created_by', 'userName'),
    extra: next ? `下次跟进：${fmtTime(next)}` : '',
  };
}

const photoEvent = (photo: PhotoRecord, index: number): TimelineEvent => ({
  key: `photo-${photo.id || index}`,
  kind: 'photo',
  time: timeIn(photo, 'timestamp', 'createdAt'),
  title: '现场拍照',
  detail: text(photo, 'address'),
  photoUri: resolvePhotoUri(photoDisplayUri(photo)),
});

/**
 * Returns the event for the customer's remark. Only the current one is stored, so it is dated with the last
 * change of the customer.
 */
const remarkEvent = (customer: Customer): TimelineEvent => ({
  key: 'note',
  kind: 'note',
  time: timeIn(customer, 'updatedAt', 'updated_at'),
  title: '更新备注',
  detail: storedRemark(customer) || text(customer, 'note'),
  operator: text(customer, 'updated_by'),
});

/** Returns the newest event first, those with an unreadable time last. `photos` may be of any customer. */
export function eventsOf(
  customerId: string,
  customer: Customer | null,
  visits: readonly Visit[],
  photos: readonly PhotoRecord[],
): TimelineEvent[] {
  const name = customer && text(customer, 'shop_sign_name', 'company_name');
  const isOwn = ({ boundCustomerId, boundCustomerName }: PhotoRecord) =>
    String(boundCustomerId ?? '') === customerId || (!!name && boundCustomerName === name);
  return [
    ...(customer ? [creation(customer)] : []),
    ...visits.map(visitEvent),
    ...photos.filter(isOwn).map(photoEvent),
    ...(customer ? [remarkEvent(customer)].filter(({ detail }) => detail) : []),
  ]
    .filter(({ time }) => time)
    .map((event) => ({ event, at: timeOf(event.time) || Number.MIN_SAFE_INTEGER }))
    .sort((one, other) => other.at - one.at)
    .map(({ event }) => event);
}

interface CustomerHistory {
  customer: Customer | null;
  events: TimelineEvent[];
  /** False while some of it comes from the cache because the backend hasn't answered. */
  isWhole: boolean;
}

/** Throws if a part of the history is missing. A deleted customer still has its visits and photos. */
export async function loadHistory(customerId: string): Promise<CustomerHistory> {
  if (!customerId) return { customer: null, events: [], isWhole: true };
  const [{ customer, isReached }, visits, photos] = await Promise.all([
    readCustomer(customerId),
    readShownVisits(customerId),
    readPhotoList(),
  ]);
  const isMissing = !customer && (!isReached || !(await isCustomerGone(customerId)));
  if (isMissing) throw new Error('客户详情加载失败');
  return {
    customer,
    events: eventsOf(customerId, customer, visits.visits, photos.records),
    isWhole: isReached && visits.isWhole && photos.isWhole,
  };
}

/** Groups consecutive events that have the same day label. */
export function dayGroups(
  events: readonly TimelineEvent[],
): { key: string; label: string; data: TimelineEvent[] }[] {
  const groups: ReturnType<typeof dayGroups> = [];
  for (const event of events) {
    const label = dayLabel(event.time);
    const last = groups.at(-1);
    if (last?.label === label) last.data.push(event);
    else groups.push({ key: event.key, label, data: [event] });
  }
  return groups;
}
