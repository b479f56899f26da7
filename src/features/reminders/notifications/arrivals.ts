import { isSessionReadyForNotificationNavigation } from '@/core/guards/signOut';
import { todayKey } from '@/core/lib/dateKeys';
import { notifications } from '@/platform/notifications';
import { type Fields, trimmedText } from '@/records/base/fields';
import { showToast } from '@/ui/feedback/toast';

import { upsertGeneratedMessages } from '../messages/messageStore';
import { attempt } from './attempt';
import type { Taps } from './taps';

/** Opens a screen. */
export type Push = (path: string, params?: object) => void;

const TOAST_MS = 4500;

/** Returns `open`, which opens screens until `close` is called. A screen that can't be opened is ignored. */
function openerOf(push: Push) {
  let isClosed = false;
  const open: Push = (...screen) => {
    try {
      if (!isClosed) push(...screen);
    } catch {
      // The user stays on the present screen.
    }
  };
  return { open, close: () => void (isClosed = true) };
}

const isOfReminder = (data: Fields) => trimmedText(data.reminderId) !== '';

/**
 * Opens the customer of a tapped message, or the message if it names none. Returns a function that stops this.
 */
export function routeMessageTaps(taps: Taps, push: Push): () => void {
  const { open, close } = openerOf(push);
  const stop = taps.listen((tap) => {
    if (isOfReminder(tap.data)) return;
    const customerId = trimmedText(tap.data.customerId);
    const message = `/message-detail?id=${encodeURIComponent(trimmedText(tap.data.messageId))}`;
    void taps.follow(tap, () => (customerId ? open('/customer-detail', { id: customerId }) : open(message)));
  });
  return () => [stop, close].forEach((end) => end());
}

const recordFiredReminder = (data: Fields, onPress: () => void) =>
  attempt('[ReminderNotifier] record failed:', async () => {
    const title = `预约提醒：${trimmedText(data.customerName) || '客户'}`;
    const when = `${trimmedText(data.appointmentDate)} ${trimmedText(data.appointmentTime)}`.trim();
    const key = `remfired_${trimmedText(data.reminderId)}_${todayKey()}`;
    await upsertGeneratedMessages([
      {
        key,
        type: 'reminder',
        title,
        content: when || '您有一个预约即将到来',
        customerId: trimmedText(data.customerId),
      },
    ]);
    showToast({ kind: 'info', title, text: when, duration: TOAST_MS, onPress });
  });

/**
 * Adds a notice and shows a toast for each reminder that rings or is tapped; a tap opens its customer. Returns
 * a function that stops this.
 */
export function handleReminderNotifications(taps: Taps, push: Push): () => void {
  const { open, close } = openerOf(push);
  const safePushCustomerDetail = async (data: Fields) => {
    const id = trimmedText(data.customerId);
    if (id && (await isSessionReadyForNotificationNavigation())) open('/customer-detail', { id });
  };
  const record = (data: Fields) => void recordFiredReminder(data, () => void safePushCustomerDetail(data));

  const stopArrivals = notifications.onReceived(({ data }) => isOfReminder(data) && record(data));
  const stopTaps = taps.listen((tap) => {
    if (!isOfReminder(tap.data)) return;
    record(tap.data);
    if (tap.data.customerId) void taps.follow(tap, () => void safePushCustomerDetail(tap.data));
  });
  return () => [stopArrivals, stopTaps, close].forEach((end) => end());
}
