import { randomLetters } from '@/core/lib/ids';
import { jsonList } from '@/core/storage/jsonEntry';
import { accountList } from '@/core/session/account';
import { presentId, registerIdFollower, withPresentIds } from '@/records/queue';

/**
 * An appointment with a lead. Stored only on the phone, in both editions; the lead's name, phone and address
 * are copied into it.
 */
export interface LocalAppointment {
  /** Never begins with "reminder_": the agenda adds this prefix to the ids of reminders. */
  id: string;
  customerId: string;
  customerName: string;
  phone: string;
  region: string;
  address: string;
  /** "YYYY-MM-DD" in the phone's time zone. */
  appointmentDate: string;
  /** Time as typed, normally "HH:mm"; may be empty. */
  appointmentTime: string;
  notes: string;
  status: 'pending' | 'done' | 'cancelled';
  created_at: string;
  updated_at?: string;
}

export type NewAppointment = Omit<LocalAppointment, 'id' | 'status' | 'created_at'> &
  Partial<Pick<LocalAppointment, 'status'>>;

const KEY = 'local_appointments';
/** Treats unreadable text as an empty list, which the next change overwrites. */
const stored = accountList(jsonList<LocalAppointment>(KEY, { unreadableIsEmpty: true }));
/** The same list for strict reads: unreadable text is an error. */
const asItStands = accountList(jsonList<LocalAppointment>(KEY));
registerIdFollower(() => stored.change((list) => withPresentIds(list, 'customerId')));

const sortText = ({ appointmentDate, appointmentTime }: LocalAppointment) =>
  `${appointmentDate} ${appointmentTime || '00:00'}`;

/** Sorts by day, then by time as text. Appointments without a time come first on their day. */
export const inAppointmentOrder = <Item extends LocalAppointment>(list: readonly Item[]): Item[] =>
  [...list].sort((one, other) => sortText(one).localeCompare(sortText(other)));

/** Reads for backups and merges: throws when the storage can't be read. */
export const readLocalAppointments = async (): Promise<LocalAppointment[]> =>
  inAppointmentOrder(await asItStands.readStrict());

/** Reads for display: returns an empty list when the storage can't be read. */
export async function getLocalAppointments(): Promise<LocalAppointment[]> {
  try {
    return inAppointmentOrder(await asItStands.readStrict());
  } catch (error) {
    console.error('[LocalAppointment] read failed:', error);
    return [];
  }
}

/** Offered to features; none calls these two. */
export const getAppointmentsByCustomer = async (leadId: string): Promise<LocalAppointment[]> =>
  (await getLocalAppointments()).filter(({ customerId }) => presentId(customerId) === presentId(leadId));

export const getAppointmentsByDate = async (day: string): Promise<LocalAppointment[]> =>
  (await getLocalAppointments()).filter(
    ({ appointmentDate, status }) => appointmentDate === day && status !== 'cancelled',
  );

/**
 * Replaces the whole list with that of a restored backup. The backend may have assigned new ids to the leads
 * meanwhile.
 */
export const saveLocalAppointments = (list: readonly LocalAppointment[]): Promise<void> =>
  stored.write(withPresentIds([...list], 'customerId'));

export const clearLocalAppointments = (): Promise<void> => stored.write([]);

export async function addLocalAppointment(fields: NewAppointment): Promise<LocalAppointment> {
  const added: LocalAppointment = {
    ...fields,
    id: `${Date.now()}_${randomLetters(7)}`,
    status: fields.status || 'pending',
    created_at: new Date().toISOString(),
  };
  await stored.change((list) => {
    // The backend may have assigned the lead its id meanwhile.
    added.customerId = presentId(fields.customerId);
    return [...inAppointmentOrder(list), added];
  });
  return added;
}

/** Does nothing when the id is unknown. */
export async function updateLocalAppointment(id: string, patch: Partial<LocalAppointment>): Promise<void> {
  const changed = (one: LocalAppointment) =>
    one.id === id ? { ...one, ...patch, updated_at: new Date().toISOString() } : one;
  await stored.change((list) =>
    list.some((one) => one.id === id) ? inAppointmentOrder(list).map(changed) : list,
  );
}

export async function deleteLocalAppointment(id: string): Promise<void> {
  await stored.change((list) => inAppointmentOrder(list).filter((one) => one.id !== id));
}
