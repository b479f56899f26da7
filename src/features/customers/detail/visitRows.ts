import { type Fields, firstTruthy } from '@/records/base/fields';
import type { Visit } from '@/records/base/types';
import { visitMoment } from '@/records/customers';

/** A visit as the customer's page lists it. */
export interface CustomerDetailVisit {
  id: string;
  type: string;
  content?: string;
  customer_status?: string;
  /** Status after the previous visit; "初次接触" for the first one. */
  previous_status?: string;
  market_status?: string;
  next_visit_date?: string;
  /** Date of the visit, with or without the time. */
  created_at?: string;
  created_by?: string;
  /** Not uploaded yet. */
  isWaiting?: boolean;
  isRefused?: boolean;
}

const FIRST_CONTACT = '初次接触';

function rowFrom(visit: Visit): CustomerDetailVisit {
  const text = (...names: string[]) => firstTruthy(visit as Fields, ...names) as string | undefined;
  return {
    id: visit.id,
    type: text('visitType', 'visit_type', 'type') ?? '电话拜访',
    content: text('content'),
    customer_status: text('status', 'customer_status'),
    market_status: text('market_status'),
    next_visit_date: text('nextVisitDate', 'next_visit_date'),
    created_at: text('visitDate', 'visit_date', 'createdAt', 'created_at'),
    created_by: text('created_by', 'createdBy'),
    isWaiting: visit._pendingSync === true,
    isRefused: visit._refused !== undefined,
  };
}

/**
 * Returns the visits oldest first, those without a date before all others. With `areAll: false` some may be
 * missing, so the first row needn't be the first contact.
 */
export function visitRows(visits: readonly Visit[], { areAll = true } = {}): CustomerDetailVisit[] {
  const rows = [...visits].sort((one, other) => visitMoment(one) - visitMoment(other)).map(rowFrom);
  return rows.map((row, index) => ({
    ...row,
    previous_status: index > 0 ? rows[index - 1]?.customer_status : areAll ? FIRST_CONTACT : undefined,
  }));
}
