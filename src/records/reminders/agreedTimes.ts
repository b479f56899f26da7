import { todayKeyPlus } from '@/core/lib/dateKeys';
import { accountList } from '@/core/session/account';
import { getAppModeOr } from '@/core/session/connectionMode';
import { jsonList } from '@/core/storage/jsonEntry';
import { valueTime, withValueTime } from '@/records/base/fieldTimes';
import type { Customer } from '@/records/base/types';
import { presentId, registerIdFollower, withPresentIds } from '@/records/queue';

import { eventTimeOf, getCalendarSyncMap } from './calendarSyncMap';

/**
 * When a customer's next follow-up was agreed on: only what came after that settles it. On the phone the record tells when
 * its day or time was changed last. The backend doesn't, so the phone keeps it of what its own user has changed. Where
 * neither is known, as in what older versions have stored, it was open when its event was written.
 */
interface Agreed {
  customerId: string;
  /** Of the follow-up: the customer may have another one, by a colleague or since the save was refused. */
  day: string;
  at: number;
}

const entry = jsonList<Agreed>('follow_up_times_v1', { unreadableIsEmpty: true });
const stored = accountList(entry);

const MOST = 500;
/** So long a missed follow-up is still told from a settled one. */
const DAYS_BACK = 60;

const dayIn = (text: unknown): string => String(text || '').slice(0, 10);

/** A customer that was new on this phone gets another id later. */
registerIdFollower(() => stored.change((all) => withPresentIds(all, 'customerId')));

/** Answers 0 for one of whom nothing is known. */
export async function readAgreedTimes(): Promise<(customer: Customer) => number> {
  const own = withPresentIds(await stored.read(), 'customerId');
  const times = new Map(own.map(({ customerId, day, at }) => [`${customerId} ${day}`, at]));
  const events = await getCalendarSyncMap();
  return (customer) =>
    times.get(`${presentId(String(customer.id))} ${dayIn(customer.follow_up_date)}`) ||
    valueTime(customer, 'follow_up_date') ||
    eventTimeOf(events, customer.id);
}

/**
 * To be called before a save that gives a customer of the backend another follow-up; when that fails, the customer keeps
 * its day, of which this says nothing. Never fails.
 */
export async function noteAgreed(customerId: string, date: unknown, at = Date.now()): Promise<void> {
  if ((await getAppModeOr('offline')) === 'offline') return;
  const [id, day] = [presentId(customerId), dayIn(date)];
  const isOld = (agreed: Agreed) =>
    agreed.day < todayKeyPlus(-DAYS_BACK) || (agreed.day === day && presentId(agreed.customerId) === id);
  await stored
    .change((all) => [{ customerId: id, day, at }, ...all.filter((one) => !isOld(one))].slice(0, MOST))
    .catch((error: unknown) => console.warn('[reminders] 约定时间未能记录:', error));
}

export const forgetAllAgreed = entry.remove;

/**
 * For merges, before the kept customer gets the other's follow-up: it was agreed on when that one's was. What the phone
 * itself stores of the kept customer goes through the answer.
 */
export async function handAgreedOver(from: Customer, keptId: string): Promise<(kept: Customer) => Customer> {
  const at = (await readAgreedTimes())(from);
  await noteAgreed(keptId, from.follow_up_date, at);
  return (kept) => withValueTime(kept, 'follow_up_date', at);
}
