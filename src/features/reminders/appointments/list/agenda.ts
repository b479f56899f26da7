import { todayKey } from '@/core/lib/dateKeys';
import type { Customer } from '@/records/base/types';
import { readCustomerList, readVisitsForLists } from '@/records/customers';
import { getOfflineCustomers } from '@/records/older/offlineCache';
import type { PeopleShown } from '@/records/people/peopleShown';
import {
  appointmentMoment,
  followUpStates,
  followUpTime,
  getCalendarSyncMap,
  isCompleted,
  isSynced,
  periodWindow,
  readReminderList,
  type Reminder,
  updateExpiredReminders,
} from '@/records/reminders';

/** A stored reminder, or one that is derived from a customer's next follow-up. */
export interface Appointment {
  reminder: Reminder;
  /** The customer of a derived reminder; missing for a stored one. */
  derivedFrom?: Customer;
  /** The customer of a stored reminder. */
  customerOfReminder?: Customer;
  day: string;
  /** Timestamp; NaN when the date or time is invalid. */
  moment: number;
  isInCalendar: boolean;
}

export const PERIODS = [
  { value: 'all', label: '全部时间' },
  { value: 'today', label: '今天' },
  { value: 'tomorrow', label: '明天' },
  { value: 'week', label: '本周' },
  { value: 'month', label: '本月' },
  { value: 'expired', label: '过期记录' },
] as const;

export const STATUSES = [
  { value: 'all', label: '全部状态' },
  { value: 'pending', label: '待处理' },
  { value: 'completed', label: '已处理' },
  { value: 'expired', label: '已过期' },
] as const;

export interface AgendaFilter {
  period: (typeof PERIODS)[number]['value'];
  status: (typeof STATUSES)[number]['value'];
}

/** Used in both editions, despite its name. */
const DERIVED_PREFIX = 'offline_';
const HOUR_MS = 3_600_000;

export const isDerivedId = (id: string): boolean => id.startsWith(DERIVED_PREFIX);

const storedAppointment = (reminder: Reminder, customerOfReminder?: Customer): Appointment => ({
  reminder,
  customerOfReminder,
  day: reminder.appointment_date.slice(0, 10),
  moment: appointmentMoment(reminder.appointment_date, reminder.appointment_time || '00:00'),
  isInCalendar: reminder.calendar_sync_status === 'synced',
});

function derivedAppointment(
  customer: Customer,
  today: string,
  isDone: boolean,
  isInCalendar: boolean,
): Appointment {
  const date = String(customer.follow_up_date);
  const time = followUpTime(customer);
  const moment = appointmentMoment(date, time);
  const name = customer.shop_sign_name || customer.name || '';
  const reminder: Reminder = {
    id: DERIVED_PREFIX + customer.id,
    reminder_time: Number.isNaN(moment) ? '' : new Date(moment - HOUR_MS).toISOString(),
    appointment_date: date,
    appointment_time: time,
    customer_id: String(customer.id),
    customer_name: name,
    content: `跟进 ${name}`,
    status: isDone ? 'completed' : 'pending',
    effective_status: isDone ? 'completed' : date < today ? 'expired' : 'active',
    calendar_sync_status: 'not_synced',
    created_at: customer.created_at || new Date().toISOString(),
  };
  return { reminder, derivedFrom: customer, day: date.slice(0, 10), moment, isInCalendar };
}

/**
 * Reads the customers. Those that an older version stored separately come first, and replace others with the
 * same id.
 */
async function readCustomers(): Promise<{ customers: Customer[]; isWhole: boolean }> {
  const [legacy, { customers, isWhole }] = await Promise.all([getOfflineCustomers(), readCustomerList()]);
  const taken = new Set(legacy.map(({ id }) => String(id)));
  return {
    customers: [
      ...(legacy as unknown as Customer[]),
      ...customers.filter(({ id }) => !taken.has(String(id))),
    ],
    isWhole,
  };
}

interface Agenda {
  /** Earliest first; those without a valid time last. */
  appointments: Appointment[];
  /** False when the backend didn't answer and some of the records are cached ones. */
  isWhole: boolean;
}

/** Reads all appointments. Throws when there are no reminders to show. */
export async function readAgenda(): Promise<Agenda> {
  const today = todayKey();
  const [{ reminders, ...ofReminders }, { customers, ...ofCustomers }, { visits, ...ofVisits }, events] =
    await Promise.all([
      updateExpiredReminders(today).then(() => readReminderList()),
      readCustomers(),
      readVisitsForLists(),
      getCalendarSyncMap(),
    ]);
  const stateOf = await followUpStates(visits, reminders);
  const byId = new Map(customers.map((customer) => [String(customer.id), customer]));
  const placeOf = ({ moment }: Appointment) => (Number.isNaN(moment) ? Number.MAX_VALUE : moment);
  const appointments = [
    ...reminders.map((reminder) => storedAppointment(reminder, byId.get(String(reminder.customer_id)))),
    ...customers.flatMap((customer) => {
      const state = stateOf(customer);
      const isInCalendar = isSynced(events, customer.id);
      return state ? derivedAppointment(customer, today, state === 'settled', isInCalendar) : [];
    }),
  ].sort((a, b) => placeOf(a) - placeOf(b));
  return { appointments, isWhole: ofReminders.isWhole && ofCustomers.isWhole && ofVisits.isWhole };
}

function hasStatus({ reminder, derivedFrom }: Appointment, status: AgendaFilter['status']): boolean {
  switch (status) {
    case 'all':
      return true;
    case 'completed':
      return isCompleted(reminder);
    case 'expired':
      return reminder.effective_status === 'expired';
    case 'pending':
      // A stored reminder stays pending until it is completed, even after its day.
      return derivedFrom ? reminder.effective_status === 'active' : reminder.status === 'pending';
  }
}

/**
 * Filters the appointments. A derived reminder is hidden when a stored one for the same customer and day is
 * shown or has settled it. A completed one doesn't hide a follow-up that was planned again for the same day.
 */
export function filterAgenda(
  agenda: readonly Appointment[],
  { period, status }: AgendaFilter,
  people: PeopleShown,
): Appointment[] {
  const window = periodWindow(period);
  const passes = (one: Appointment) =>
    (!window || (one.day >= window.from && one.day < window.until)) &&
    hasStatus(one, status) &&
    (one.derivedFrom
      ? people.isOwnerShown(one.derivedFrom)
      : people.isCreatorShown(one.reminder, one.customerOfReminder));
  const slotOf = ({ reminder, day }: Appointment) => `${reminder.customer_id} ${day}`;
  const stored = agenda.filter(({ derivedFrom }) => !derivedFrom);
  const completed = new Set(stored.filter(({ reminder }) => isCompleted(reminder)).map(slotOf));
  const shown = new Set(stored.filter((one) => !isCompleted(one.reminder) && passes(one)).map(slotOf));
  const givesWay = (one: Appointment) =>
    shown.has(slotOf(one)) || (isCompleted(one.reminder) && completed.has(slotOf(one)));
  return agenda.filter((one) => passes(one) && !(one.derivedFrom && givesWay(one)));
}
