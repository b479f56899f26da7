import { isNetSessionActive } from '@/core/session/netToken';
import { readVisibleFollowups } from '@/features/leads';
import type { Fields } from '@/records/base/fields';
import { normalizeOperatorName } from '@/records/base/operatorNames';
import { timeOf } from '@/records/base/times';
import { readLocalOutcallCustomers } from '@/records/leads';
import { askAuthorNames } from '@/records/people/authorNames';

import { uniqueById } from '../counting/customers';
import { operatorOf, readEntered, readSource } from './sources';

export type RecordKind = 'customers' | 'leads' | 'visits' | 'trips' | 'followups';

/** Everything one user has entered; null for a kind that couldn't be read. */
export type UserRecords = Record<RecordKind, readonly Fields[] | null> & {
  /** Dates of the first and last visit in milliseconds; null when no visit has a date. */
  visited: { first: number; latest: number } | null;
};

const TAG = '[UserDetail]';

/** Reads the follow-ups on this phone, newest first, all in the format of the older table. */
async function readFollowups(): Promise<Fields[]> {
  const { cached, rows } = await readVisibleFollowups();
  const asRows = cached.map((one) => ({
    ...one,
    contact_type: one.type,
    contact_status: one.call_status,
    contact_time: one.created_at,
  }));
  const createdAt = (followup: Fields) => timeOf(followup.created_at) || 0;
  return uniqueById<Fields>([...asRows, ...rows]).sort((a, b) => createdAt(b) - createdAt(a));
}

/** Adds the author and customer name from the lead where a follow-up has none. */
function withLeads(followups: readonly Fields[], leads: readonly Fields[]): Fields[] {
  const leadOf = new Map(leads.map((lead) => [lead.id, lead]));
  return followups.map((followup) => {
    const lead = leadOf.get(followup.customer_id);
    return {
      ...followup,
      created_by: followup.created_by || lead?.created_by,
      customer_name: followup.customer_name || lead?.customer_name,
    };
  });
}

/** Returns the phone numbers of a user, by which the backend names the creator of a lead or trip. */
async function readPhonesOf(operator: string): Promise<string[]> {
  const names = (await isNetSessionActive()) ? await askAuthorNames() : null;
  return [...(names ?? [])].filter(([, name]) => name === operator).map(([phone]) => phone);
}

/**
 * Loads everything that one user has entered. A visit shows the customer's current name if the user entered
 * that customer, too.
 */
export async function loadUserData(userName: string): Promise<UserRecords> {
  const operator = normalizeOperatorName(userName);
  const [[allCustomers, allVisits, trips], leads, followups, phones] = await Promise.all([
    readEntered(TAG),
    readSource(TAG, 'lead customers', '获取线索客户超时', readLocalOutcallCustomers()),
    readSource(TAG, 'followups', '获取跟进记录超时', readFollowups()),
    readSource(TAG, 'creators', '获取录入人超时', readPhonesOf(operator)),
  ]);
  const signatures = [operator, ...(phones ?? [])];
  const isOwn = (record: object) => signatures.includes(operatorOf(record));
  const own = (records: readonly object[] | null) => records && (records.filter(isOwn) as Fields[]);
  /** Compares phone numbers where possible, as the author may have been renamed since. */
  const isOwnFollowup = (followup: Fields) =>
    followup.created_by_id && phones?.length
      ? phones.includes(String(followup.created_by_id))
      : isOwn(followup);

  const customers = own(allCustomers);
  const names = new Map(customers?.map(({ id, shop_sign_name, name }) => [id, shop_sign_name || name]));
  const visits = own(allVisits);
  const times = (visits ?? [])
    .map(({ visit_date }) => timeOf(visit_date))
    .filter(Number.isFinite)
    .sort((a, b) => a - b);
  return {
    customers,
    leads: own(leads),
    visits:
      visits?.map((visit) => ({
        ...visit,
        customer_name: names.get(visit.customer_id) || visit.customer_name,
      })) ?? null,
    trips: own(trips),
    followups: followups && leads && withLeads(followups, leads).filter(isOwnFollowup),
    visited: times.length > 0 ? { first: times[0]!, latest: times.at(-1)! } : null,
  };
}
