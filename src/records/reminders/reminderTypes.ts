import { todayKey } from '@/core/lib/dateKeys';
import { type Fields, firstTruthy } from '@/records/base/fields';

type Text = string | null;

/** An appointment with a customer. */
export interface Reminder {
  id: string;
  /** Day and time as one text. */
  reminder_time: string;
  /** "YYYY-MM-DD" in the phone's time zone. */
  appointment_date: string;
  /** "HH:mm". */
  appointment_time: string;
  customer_id?: Text;
  customer_name?: Text;
  contact_name?: Text;
  phone?: Text;
  address?: Text;
  content: string;
  note?: Text;
  /** Status as the user has set it: "pending" or "completed". */
  status: string;
  /** Status as shown: "active", "expired" or "completed". */
  effective_status: string;
  calendar_event_id?: Text;
  /** "not_synced", "pending", "synced" or "failed". */
  calendar_sync_status: string;
  created_at: string;
  updated_at?: Text;
  created_by?: Text;
  /** Only reminders on the phone have these; see `fieldTimes.ts`. */
  field_times?: Text;
  /** This and the next field only come from the backend. */
  owner_name?: Text;
  created_by_name?: Text;
}

/** A new reminder as entered in the form. */
export type NewReminder = Omit<Reminder, 'id' | 'created_at' | 'updated_at' | 'created_by'>;

export const isCompleted = ({ status, effective_status }: Reminder): boolean =>
  status === 'completed' || effective_status === 'completed';

const MOMENT = /^(\d{4})-(\d{2})-(\d{2}) ([01]?\d|2[0-3]):([0-5]\d)$/;

/** Converts a day and time on this phone to epoch milliseconds; NaN for invalid ones such as 30 February. */
export function appointmentMoment(day: string, time: string): number {
  const parts = MOMENT.exec(`${day} ${time}`);
  if (!parts) return NaN;
  const [, year = 0, month = 0, date, hour, minute] = parts.map(Number);
  const moment = new Date(year, month - 1, date, hour, minute);
  return moment.getMonth() === month - 1 ? moment.getTime() : NaN;
}

/** Returns day and time in the backend's format. */
export const reminderTime = ({ appointment_date, appointment_time }: Partial<Reminder>): string =>
  `${appointment_date || ''} ${appointment_time || ''}`.trim();

/** A reminder in the backend's format: the fields of `Reminder`, some under older names, all optional. */
export type NetReminder = Fields;

/** Converts a reminder from the backend's format. Whether it has expired depends on the phone's date. */
export function normNetReminder(net: NetReminder): Reminder {
  const text = (name: string) => firstTruthy(net, name) as string | undefined;
  const day = text('appointment_date') ?? '';
  const time = text('appointment_time') ?? '';
  const open = day < todayKey() ? 'expired' : 'active';
  return {
    id: net.id as string,
    reminder_time: text('reminder_time') ?? reminderTime({ appointment_date: day, appointment_time: time }),
    appointment_date: day,
    appointment_time: time,
    customer_id: text('customer_id'),
    customer_name: text('customer_name'),
    contact_name: text('contact_name'),
    phone: text('phone'),
    address: text('address'),
    content: (net.content ?? text('note') ?? '') as string,
    note: text('note'),
    status: text('status') ?? 'pending',
    effective_status: net.status === 'completed' ? 'completed' : open,
    calendar_event_id: text('calendar_event_id'),
    calendar_sync_status: text('calendar_sync_status') ?? 'not_synced',
    created_at: text('created_at') ?? new Date().toISOString(),
    updated_at: text('updated_at'),
    created_by: text('created_by'),
    owner_name: text('owner_name'),
    created_by_name: text('created_by_name'),
  };
}
