import { addDaysLocal, dateKeyToLocal } from '@/core/lib/dateKeys';
import { notifications } from '@/platform/notifications';
import { dayOf } from '@/records/base/times';
import { getLocalCustomers } from '@/records/customers';

import { readStoredWarningConfig } from '../warnings/warningConfig';
import { attempt } from './attempt';
import { prepareChannel } from './notificationService';

/**
 * A notification some days before a customer's renewal date, and one before the contract ends. Nothing here fails.
 * Offered to screens; none calls it.
 */

const CHANNEL = 'reminder-channel';
const USUAL_DAYS = 30;
const RING_HOUR = 9;

export type ExpiryNotificationData = { type: 'renewal' | 'contract_expiry'; customerId: string };

const TEXTS = {
  renewal: { title: '【续约提醒】', what: '续约日期', advice: '请及时跟进！' },
  contract_expiry: { title: '【合同到期】', what: '合同', advice: '请及时处理！' },
};

const idOf = ({ type, customerId }: ExpiryNotificationData) => `${type}_${customerId}`;

const schedulerOf =
  (type: ExpiryNotificationData['type']) =>
  async (customerId: string, name: string, date: string, daysBefore = USUAL_DAYS): Promise<void> => {
    if (!date) return;
    const data: ExpiryNotificationData = { type, customerId };
    await notifications.cancel(idOf(data)).catch(() => undefined);
    const day = dateKeyToLocal(dayOf(date));
    if (!day) return;
    const at = addDaysLocal(day, -daysBefore);
    at.setHours(RING_HOUR);
    if (at.getTime() - Date.now() < 1000) return;
    const { title, what, advice } = TEXTS[type];
    await attempt('调度到期通知失败:', async () => {
      await prepareChannel(CHANNEL, '到期提醒');
      await notifications.schedule({
        id: idOf(data),
        title: title + name,
        body: `该客户的${what}将于 ${daysBefore} 天后到期（${date}），${advice}`,
        data,
        at,
        channelId: CHANNEL,
      });
    });
  };

export const scheduleRenewalNotification = schedulerOf('renewal');
export const scheduleContractExpiryNotification = schedulerOf('contract_expiry');

export const cancelExpiryNotifications = (customerId: string): Promise<void> =>
  notifications
    .cancel(idOf({ type: 'renewal', customerId }))
    .then(() => notifications.cancel(idOf({ type: 'contract_expiry', customerId })))
    .catch(() => undefined);

/** Schedules all expiry notifications again, by the warning settings stored on the phone. */
export const rescheduleAllExpiryNotifications = (): Promise<void> =>
  attempt('重新调度到期通知失败:', async () => {
    const stored = await attempt('加载预警配置失败:', readStoredWarningConfig, null);
    const config = stored ?? { renewalEnabled: true, contractEnabled: true };
    if (!config.renewalEnabled && !config.contractEnabled) return;
    const renewalDays = config.renewalDays || USUAL_DAYS;
    const contractDays = config.contractDays || USUAL_DAYS;
    for (const { id, name, renewal_date, contract_expiry_date } of await getLocalCustomers()) {
      if (config.renewalEnabled && renewal_date) {
        await scheduleRenewalNotification(id, name ?? '', renewal_date, renewalDays);
      }
      if (config.contractEnabled && contract_expiry_date) {
        await scheduleContractExpiryNotification(id, name ?? '', contract_expiry_date, contractDays);
      }
    }
  });
