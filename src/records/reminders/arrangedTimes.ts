import { todayKeyPlus } from '@/core/lib/dateKeys';
import { accountList } from '@/core/session/account';
import { getAppModeOr } from '@/core/session/connectionMode';
import { jsonList } from '@/core/storage/jsonEntry';
import { valueTime, withValueTime } from '@/records/base/fieldTimes';
import { dayIn } from '@/records/base/times';
import type { Customer } from '@/records/base/types';
import { presentId, registerIdFollower, withPresentIds } from '@/records/queue';

import { eventTimeOf, getCalendarSyncMap } from './calendarSyncMap';

/**
 * When a customer's next follow-up was arranged: only what happens after that settles it. Records on the phone
 * contain the time at which its day or time last changed. The backend's don't, so the phone stores it here for
 * changes by its own user. If neither is known, as in data of older versions, the time at which the calendar
 * event was written is used.
 */
interface ArrangedFollowUp {
  customerId: string;
  /**
   * The day of the follow-up. The customer may have another one by now, set by a colleague or because the save
   * was refused.
   */
  day: string;
  at: number;
}

const entry = jsonList<ArrangedFollowUp>('follow_up_times_v1', { unreadableIsEmpty: true });
const stored = accountList(entry);

const MOST = 500;
/** After this many days, a missed follow-up can no longer be told from a settled one. */
const DAYS_BACK = 60;

/** A customer created on this phone gets another id from the backend later. */
registerIdFollower(() => stored.change((all) => withPresentIds(all, 'customerId')));

/** Returns a function that tells when a customer's follow-up was arranged, or 0 when unknown. */
export async function readArrangedTimes(): Promise<(customer: Customer) => number> {
  const own = withPresentIds(await stored.read(), 'customerId');
  const times = new Map(own.map(({ customerId, day, at }) => [`${customerId} ${day}`, at]));
  const events = await getCalendarSyncMap();
  return (customer) =>
    times.get(`${presentId(String(customer.id))} ${dayIn(customer.follow_up_date)}`) ||
    valueTime(customer, 'follow_up_date') ||
    eventTimeOf(events, customer.id);
}

/**
 * Stores when a follow-up was arranged. Call this before saving the follow-up for a customer on the backend.
 * If that save fails, the customer keeps the old day, to which this entry doesn't apply. Never fails.
 */
export async function saveArrangedTime(customerId: string, date: unknown, at = Date.now()): Promise<void> {
  if ((await getAppModeOr('offline')) === 'offline') return;
  const [id, day] = [presentId(customerId), dayIn(date)];
  const isOld = (other: ArrangedFollowUp) =>
    other.day < todayKeyPlus(-DAYS_BACK) || (other.day === day && presentId(other.customerId) === id);
  await stored
    .change((all) => [{ customerId: id, day, at }, ...all.filter((one) => !isOld(one))].slice(0, MOST))
    .catch((error: unknown) => console.warn('[reminders] 约定时间未能记录:', error));
}

export const forgetArrangedTimes = entry.remove;

/**
 * Keeps the time at which a follow-up was arranged when a merge moves it. Call this before the kept customer
 * takes over the follow-up. Returns a function that adds the time to the kept customer's record on the phone.
 */
export async function moveArrangedTime(
  from: Customer,
  keptId: string,
): Promise<(kept: Customer) => Customer> {
  const at = (await readArrangedTimes())(from);
  await saveArrangedTime(keptId, from.follow_up_date, at);
  return (kept) => withValueTime(kept, 'follow_up_date', at);
}
