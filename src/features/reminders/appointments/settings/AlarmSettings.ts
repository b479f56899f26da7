import { Watched } from '@/core/lib/Watched';
import type { Reminder } from '@/records/reminders';
import { showAlert } from '@/ui/dialogs';

import {
  DEFAULT_ADVANCE_MINUTES,
  getAdvanceMinutes,
  initNotificationService,
  isNotificationEnabled,
  LOG_TAG,
  requestNotificationPermission,
  setAdvanceMinutes,
  setNotificationEnabled,
} from '../../notifications/notificationService';
import {
  cancelAllReminderNotifications,
  cancelReminderNotification,
  getScheduledNotificationCount,
  rescheduleOrFail,
  scheduleReminderNotification,
} from '../../notifications/reminderNotifications';

interface State {
  isEnabled: boolean;
  advanceMinutes: number;
  scheduledCount: number;
}

/**
 * State of the notification settings: whether and how early reminders ring, and how many are scheduled. Always
 * read back from the phone.
 */
export class AlarmSettings extends Watched<State> {
  constructor() {
    super({ isEnabled: true, advanceMinutes: DEFAULT_ADVANCE_MINUTES, scheduledCount: 0 });
  }

  async load(): Promise<void> {
    await initNotificationService();
    await this.readBack();
  }

  readonly toggle = async (): Promise<void> => {
    const isEnabled = !this.current().isEnabled;
    if (isEnabled && !(await requestNotificationPermission())) {
      return showAlert('权限不足', '请在系统设置中允许通知权限');
    }
    this.change({ isEnabled });
    await setNotificationEnabled(isEnabled);
    if (isEnabled) return void (await this.reschedule());
    await cancelAllReminderNotifications();
    await this.readBack();
  };

  readonly chooseAdvance = async (advanceMinutes: number): Promise<void> => {
    await setAdvanceMinutes(advanceMinutes);
    this.change({ advanceMinutes });
    if (this.current().isEnabled) await this.reschedule();
  };

  readonly rescheduleAll = async (): Promise<void> => {
    const count = this.current().isEnabled ? await this.reschedule() : null;
    if (count !== null) showAlert('成功', `已重新调度 ${count} 条通知`);
  };

  /** Replaces the reminder's alarm. Returns whether it will ring. */
  async schedule(reminder: Reminder): Promise<boolean> {
    await cancelReminderNotification(reminder.id);
    const id = await scheduleReminderNotification(reminder, await getAdvanceMinutes());
    await this.readBack();
    return id !== null;
  }

  async readBack(): Promise<void> {
    const [isEnabled, advanceMinutes, scheduledCount] = await Promise.all([
      isNotificationEnabled(),
      getAdvanceMinutes(),
      getScheduledNotificationCount(),
    ]);
    this.change({ isEnabled, advanceMinutes, scheduledCount });
  }

  /** Schedules all reminders again and returns their number. On failure tells the user and returns null. */
  private async reschedule(): Promise<number | null> {
    const count = await rescheduleOrFail().catch((error: unknown) => {
      console.error(`${LOG_TAG} rescheduling failed:`, error);
      showAlert('错误', '重新调度失败，请重试');
      return null;
    });
    await this.readBack();
    return count;
  }
}
