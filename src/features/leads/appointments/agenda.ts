import { currentUser, userName, userPhone } from '@/core/session/signedIn';
import { trimmedText } from '@/records/base/fields';
import type { Lead } from '@/records/base/leadTypes';
import {
  addLocalAppointment,
  getCachedCustomers,
  inAppointmentOrder,
  type LocalAppointment,
  readLeadList,
} from '@/records/leads';
import { isCompleted, readReminderList, type Reminder } from '@/records/reminders';

import { leadName } from '../rules/nameAndStatus';

/** An appointment with a lead, or a customer's reminder, which is read-only here. */
export interface AgendaItem extends LocalAppointment {
  /** A reminder that somebody else has made. */
  isOthers?: boolean;
}

const REMINDER = 'reminder_';
const NAMELESS = '未命名客户';

export const isReminderItem = ({ id }: AgendaItem): boolean => id.startsWith(REMINDER);

const itemOf = (reminder: Reminder, me: readonly string[]): AgendaItem => ({
  id: `${REMINDER}${reminder.id}`,
  customerId: String(reminder.customer_id || ''),
  customerName: reminder.customer_name || reminder.contact_name || NAMELESS,
  phone: reminder.phone || '',
  region: '',
  address: reminder.address || '',
  appointmentDate: reminder.appointment_date,
  appointmentTime: reminder.appointment_time || '',
  notes: reminder.content || reminder.note || '',
  status: isCompleted(reminder) ? 'done' : 'pending',
  created_at: reminder.created_at || '',
  isOthers: !!reminder.created_by && !me.includes(String(reminder.created_by)),
});

/** Returns the user's ID, phone numbers and names. A reminder's creator may be stored as any of these. */
async function readOwnNames(): Promise<string[]> {
  const [user, phone, name] = await Promise.all([currentUser.read(), userPhone.read(), userName.read()]);
  return [user?.id, user?.phone, user?.display_name, phone, name].map(trimmedText);
}

/**
 * Reads the reminders that have a date. The appointments are read separately: they are on the phone, and
 * needn't wait for the backend.
 */
export async function loadReminderItems(): Promise<{ items: AgendaItem[]; isWhole: boolean }> {
  const [{ reminders, isWhole }, me] = await Promise.all([readReminderList(), readOwnNames()]);
  const dated = reminders.filter(({ appointment_date }) => appointment_date);
  return { items: dated.map((reminder) => itemOf(reminder, me)), isWhole };
}

export interface AgendaFilter {
  /** Empty for all days. */
  day: string;
  status: 'all' | 'pending' | 'done';
  scope: 'all' | 'self';
}

/** Returns the matching items, in the order of appointments. */
export const filterAgenda = (
  items: readonly AgendaItem[],
  { day, status, scope }: AgendaFilter,
): AgendaItem[] =>
  inAppointmentOrder(items).filter(
    (item) =>
      (!day || item.appointmentDate === day) &&
      (status === 'all' ? item.status !== 'cancelled' : item.status === status) &&
      (scope === 'all' || !item.isOthers),
  );

/**
 * Returns the store's leads, then cached copies of leads that the store lacks. Fails if the store can't be read
 * and there are no copies.
 */
export async function loadPickerLeads(): Promise<Lead[]> {
  const copies = await getCachedCustomers();
  const { leads } = await readLeadList().catch((error: unknown) => {
    if (copies.length === 0) throw error;
    return { leads: [] };
  });
  const known = new Set(leads.map(({ id }) => String(id)));
  return [...leads, ...copies.filter(({ id }) => !known.has(String(id)))];
}

const MOST_OFFERED = 80;

export function offeredLeads(leads: readonly Lead[], search: string): Lead[] {
  const wanted = search.trim();
  return leads.filter((lead) => leadName(lead).includes(wanted)).slice(0, MOST_OFFERED);
}

export const bookAppointment = (lead: Lead, day: string, time: string, notes: string): Promise<unknown> =>
  addLocalAppointment({
    customerId: String(lead.id),
    customerName: leadName(lead, NAMELESS),
    phone: lead.phone || '',
    region: lead.region || '',
    address: lead.address || '',
    appointmentDate: day,
    appointmentTime: time,
    notes: notes.trim(),
  });

/** Returns a typed date as YYYY-MM-DD; null if it doesn't fit that format. */
export function typedDayKey(year: string, month: string, day: string): string | null {
  const key = `${year}-${month.padStart(2, '0')}-${day.padStart(2, '0')}`;
  return /^\d{4}-\d{2}-\d{2}$/.test(key) ? key : null;
}

const HALF_A_YEAR = 6;

/**
 * Returns the typed year, month and day, with those of `start` where nothing was typed. Without a typed year, a
 * month more than half a year back is taken as next year's: in December, appointments are made for January.
 */
export function completeTypedDate(start: string, typed: readonly (string | undefined)[]): string[] {
  const [year = '', month = '', day = ''] = start.split('-');
  const [typedYear, typedMonth = month, typedDay = day] = typed;
  const isNextYear = Number(typedMonth) > 0 && Number(month) - Number(typedMonth) > HALF_A_YEAR;
  return [typedYear ?? String(Number(year) + Number(isNextYear)), typedMonth, typedDay];
}
