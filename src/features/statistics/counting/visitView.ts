import { dateKeyToLocal, toLocalDateKey } from '@/core/lib/dateKeys';
import { momentText } from '@/core/lib/dateText';
import { firstText } from '@/records/base/fields';
import { readStoredList } from '@/records/base/sitePhotos';
import { timeOf } from '@/records/base/times';
import type { Visit } from '@/records/base/types';

export type VisitKind = 'onsite' | 'phone';

/** A visit of either edition, as all statistics read it. What is missing is the empty text. */
export interface VisitView {
  visit: Visit;
  customerId: string;
  customerName: string;
  type: string;
  /** False for a status that was edited in the customer's form: it is kept among the visits, but is none. */
  isVisit: boolean;
  /** As it is stored: a day or a time stamp. */
  date: string;
  /** Of that date on this phone; the empty text when it cannot be read. */
  day: string;
  note: string;
}

/** The stores answer the same records for a while, and reading thousands of dates takes its time. */
const views = new WeakMap<Visit, VisitView>();

export function visitView(visit: Visit): VisitView {
  let view = views.get(visit);
  if (!view) {
    const type = firstText(visit, 'visitType', 'visit_type', '拜访类型');
    const date = firstText(visit, 'visit_date', 'visitDate', 'createdAt', 'created_at');
    view = {
      visit,
      customerId: firstText(visit, 'customerId', 'customer_id'),
      customerName: firstText(visit, 'customerName', 'customer_name'),
      type,
      isVisit: type !== '状态',
      date,
      day: localDay(date),
      note: firstText(visit, 'content', 'notes', 'note', '拜访内容'),
    };
    views.set(visit, view);
  }
  return view;
}

const BARE_DAY = /^\d{4}-(0[1-9]|1[0-2])-(0[1-9]|[12]\d|3[01])$/;

/** The day on this phone of a stored day or time stamp; the empty text when it cannot be read. */
export const localDay = (date: string): string => (BARE_DAY.test(date) ? date : toLocalDateKey(timeOf(date)));

/** Whatever is no call counts as on site. */
export function visitKind(type: string): VisitKind {
  return type.includes('电话') || type.trim().toLowerCase() === 'phone' ? 'phone' : 'onsite';
}

/** By the exact types alone, as the texts for the manager count them. */
export function exactKind(type: string): VisitKind | null {
  if (type === '电话拜访') return 'phone';
  return type === '实地拜访' || type === '首次拜访' ? 'onsite' : null;
}

/** A time stamp as "2026-03-05 09:07" on this phone; a bare day, and what cannot be read, as it is. */
export const visitDateText = (date: string): string =>
  dateKeyToLocal(date) ? date : momentText(date) || date;

/** Of a visit that carries its pictures. Of the others `countVisitImages` tells. */
export const pictureCount = ({ images }: Visit): number => readStoredList(images)?.length ?? 0;
