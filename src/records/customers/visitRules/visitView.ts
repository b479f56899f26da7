import { firstText } from '@/records/base/fields';
import { dayOf } from '@/records/base/times';
import type { Visit } from '@/records/base/types';

import { visitDateOf } from './visitTime';

/**
 * The kinds of visits. This module decides what counts as a visit, for lists, filters, statistics, shared texts
 * and pictures, and exports.
 */
export type VisitKind = 'onsite' | 'phone';

/** The type of a status change made in the customer's form. It is part of the history, but isn't a visit. */
export const STATUS_ENTRY = '状态';
/** The note of a visit that the app adds when a photo is bound to a customer. */
export const BOUND_PHOTO_NOTE = '现场照片（拍照记录绑定）';

const typeOf = (visit: Visit): string => visit.visitType || visit.visit_type || firstText(visit, '拜访类型');
const noteOf = (visit: Visit): string => visit.content || firstText(visit, 'notes', 'note', '拜访内容');

/** Anything but a call counts as a visit on site. */
export const kindOfType = (type: string): VisitKind =>
  type.includes('电话') || type.trim().toLowerCase() === 'phone' ? 'phone' : 'onsite';

/** Returns null for an entry that isn't a visit. */
export function visitKind(visit: Visit): VisitKind | null {
  const type = typeOf(visit);
  return type === STATUS_ENTRY ? null : kindOfType(type);
}

/** Returns the note that a user has written about a visit; '' if the app has written it. */
export function writtenNote(visit: Visit): string {
  const note = noteOf(visit);
  return note !== BOUND_PHOTO_NOTE && visitKind(visit) ? note : '';
}

/** A history entry of either edition, in the form that all statistics use. Missing text is ''. */
export interface VisitView {
  visit: Visit;
  customerId: string;
  customerName: string;
  type: string;
  kind: VisitKind | null;
  /** Date as stored: a day or a time stamp. */
  date: string;
  /** The day of `date` in this phone's time zone; '' if it can't be read. */
  day: string;
  note: string;
}

/**
 * Cached views, since parsing thousands of dates takes time. The stores return the same records for a while.
 */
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
