import { DAY_MS, diffDays, toLocalDateKey } from '@/core/lib/dateKeys';
import { createSessionEndCheck } from '@/core/session/netToken';
import { trimmedText } from '@/records/base/fields';
import type { Customer } from '@/records/base/types';
import { type AllVisits, readCustomerList, readVisitsForLists } from '@/records/customers';
import {
  followUpStates,
  followUpTime,
  isCompleted,
  readReminderList,
  type Reminder,
} from '@/records/reminders';

import { dropEndedNotices, type Notice, upsertGeneratedMessages } from './messageStore';

/** Notices that the app works out itself: follow-ups that are due, missed appointments and contracts that end. */

const EXPIRY_DAYS_BACK = 90;
const EXPIRY_DAYS_AHEAD = 30;
const EXPIRY_FIELDS = [
  { field: 'contract_expiry_date', label: '合同' },
  { field: 'competitor_expiry_date', label: '竞对合同' },
] as const;

const dayIn = (text: unknown) => trimmedText(text).slice(0, 10);
const nameOf = ({ shop_sign_name, name }: Customer) => shop_sign_name || name || '未命名客户';

/** Returns the notice for an open follow-up, if it is due. */
function followUpNotice(customer: Customer, today: string): Notice | [] {
  const day = dayIn(customer.follow_up_date);
  if (day > today) return [];
  const name = nameOf(customer);
  const texts =
    day === today
      ? { title: '今日跟进提醒', content: `${name}：预约今日 ${followUpTime(customer)} 跟进` }
      : { title: '跟进已过期', content: `${name}：预约 ${day} 的跟进尚未处理，已逾期` };
  return { key: `apt_${customer.id}_${day}`, type: 'appointment', customerId: customer.id, ...texts };
}

function overdueNotice(reminder: Reminder, today: string): Notice | [] {
  const day = dayIn(reminder.appointment_date);
  if (!day || day >= today || isCompleted(reminder)) return [];
  return {
    key: `rem_${reminder.id}_${day}`,
    type: 'appointment',
    customerId: reminder.customer_id || undefined,
    title: '预约已过期',
    content: `${reminder.customer_name || '客户'}：${reminder.content || '预约提醒'}（${day}）`,
  };
}

function expiryNotices(customers: readonly Customer[], today: string, now: number): Notice[] {
  const first = toLocalDateKey(now - EXPIRY_DAYS_BACK * DAY_MS);
  const last = toLocalDateKey(now + EXPIRY_DAYS_AHEAD * DAY_MS);
  return customers.flatMap((customer) =>
    EXPIRY_FIELDS.flatMap(({ field, label }) => {
      const day = dayIn(customer[field]);
      if (day < first || day > last) return [];
      const isOver = day < today;
      const days = Math.abs(diffDays(today, day));
      return {
        key: `exp_${customer.id}_${field}_${day}`,
        type: 'contract',
        customerId: customer.id,
        title: `${label}${isOver ? '已到期' : '即将到期'}`,
        content: `${nameOf(customer)}：${label}到期日 ${day}，${isOver ? '已逾期' : '还剩'} ${days} 天`,
      };
    }),
  );
}

/**
 * Returns the notices that apply now. Customers whose visits aren't known get none for a follow-up, which may
 * be settled.
 */
export async function noticesFor(
  customers: readonly Customer[],
  reminders: readonly Reminder[],
  { visits, areKnownOf }: Pick<AllVisits, 'visits' | 'areKnownOf'>,
  now = Date.now(),
): Promise<Notice[]> {
  const today = toLocalDateKey(now);
  const stateOf = await followUpStates(visits, reminders);
  const followedUp = customers.filter((customer) => areKnownOf(customer.id) && stateOf(customer) === 'open');
  return [
    ...followedUp.flatMap((customer) => followUpNotice(customer, today)),
    ...reminders.flatMap((reminder) => overdueNotice(reminder, today)),
    ...expiryNotices(customers, today, now),
  ];
}

/** Updates the app's own notices. Never throws. Records that can't be read neither add nor remove notices. */
export async function generateAutoMessages(): Promise<void> {
  const hasEnded = createSessionEndCheck();
  try {
    const [{ customers, ...ofCustomers }, { reminders, ...ofReminders }, visits] = await Promise.all([
      readCustomerList().catch(() => ({ customers: [], isWhole: false })),
      readReminderList('all', 'all').catch(() => ({ reminders: [], isWhole: false })),
      readVisitsForLists().catch(() => ({ visits: [], isWhole: false, areKnownOf: () => false })),
    ]);
    const isWhole = ofCustomers.isWhole && ofReminders.isWhole && visits.isWhole;
    const notices = await noticesFor(customers, reminders, visits);
    if (!hasEnded()) await upsertGeneratedMessages(notices);
    if (isWhole && !hasEnded()) await dropEndedNotices(notices);
  } catch (error) {
    console.error('Generate auto messages error:', error);
  }
}
