import { afterEach } from 'vitest';

import { todayKeyPlus } from '@/core/lib/dateKeys';
import { notificationTray } from '@/platform/notifications/index.node';
import { shownAlerts } from '@/platform/systemAlert/index.node';
import type { NewReminder } from '@/records/reminders';
import { registerToastListener, type Toast } from '@/ui/feedback/toast';

/** Returns an open reminder at 10:00, that many days from today. */
export const reminderIn = (days: number, more: Partial<NewReminder> = {}): NewReminder => ({
  reminder_time: `${todayKeyPlus(days)}T10:00:00`,
  appointment_date: todayKeyPlus(days),
  appointment_time: '10:00',
  content: '送合同',
  status: 'pending',
  effective_status: 'active',
  calendar_sync_status: 'pending',
  ...more,
});

export const scheduledIds = (): string[] => [...notificationTray.scheduled.keys()];

export const lastAlert = (): string => [shownAlerts.at(-1)?.title, shownAlerts.at(-1)?.message].join(' / ');

/** Collects the toasts of the running test. */
export function watchToasts(): Toast[] {
  const toasts: Toast[] = [];
  registerToastListener((toast) => toasts.push(toast));
  afterEach(() => void (toasts.length = 0));
  return toasts;
}
