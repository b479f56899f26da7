import { firstText } from '@/records/base/fields';
import { dayOf } from '@/records/base/times';
import type { Visit } from '@/records/base/types';

import { visitDateOf } from './visitTime';

/** What counts as a visit: for lists, filters, figures, texts, pictures and exports. */
export type VisitKind = 'onsite' | 'phone';

/** A change of status in the customer's form: it stands in the history, but nobody was visited. */
export const STATUS_ENTRY = '状态';
/** Of the visit that a photo makes up when it is bound to a customer. */
export const BOUND_PHOTO_NOTE = '现场照片（拍照记录绑定）';

const typeOf = (visit: Visit): string => visit.visitType || visit.visit_type || firstText(visit, '拜访类型');
const noteOf = (visit: Visit): string => visit.content || firstText(visit, 'notes', 'note', '拜访内容');

/** A visit that is no call is on site. */
export const kindOfType = (type: string): VisitKind =>
  type.includes('电话') || type.trim().toLowerCase() === 'phone' ? 'phone' : 'onsite';

/** Null for an entry that is no visit. */
export function visitKind(visit: Visit): VisitKind | null {
  const type = typeOf(visit);
  return type === STATUS_ENTRY ? null : kindOfType(type);
}

/** The note that somebody has written at a visit; the empty text for one of the app itself. */
export function writtenNote(visit: Visit): string {
  const note = noteOf(visit);
  return note !== BOUND_PHOTO_NOTE && visitKind(visit) ? note : '';
}

/** An entry of either edition, as all statistics read it. What is missing is the empty text. */
export interface VisitView {
  visit: Visit;
  customerId: string;
  customerName: string;
  type: string;
  kind: VisitKind | null;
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
    const date = visitDateOf(visit);
    view = {
      visit,
      customerId: firstText(visit, 'customerId', 'customer_id'),
      customerName: firstText(visit, 'customerName', 'customer_name'),
      type: typeOf(visit),
      kind: visitKind(visit),
      date,
      day: dayOf(date),
      note: noteOf(visit),
    };
    views.set(visit, view);
  }
  return view;
}
