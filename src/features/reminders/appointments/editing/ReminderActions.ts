import { Watched } from '@/core/lib/Watched';
import { trimmedText } from '@/records/base/fields';
import {
  isCompleted,
  type Reminder,
  silence,
  silenceFollowUp,
  updateLocalReminderStatus,
} from '@/records/reminders';
import { showAlert, showConfirm } from '@/ui/dialogs';

import { requestPermissionWithFallback } from '../../calendar/calendarEvents';
import { followUpEventOf, syncFollowUpEvent } from '../../calendar/followUpEvents';
import { isDerivedId } from '../list/agenda';
import type { ReminderList } from '../list/ReminderList';
import type { AlarmSettings } from '../settings/AlarmSettings';
import { deleteDerived, deleteStored, ReminderCreation, syncReminderEvent } from './reminderWork';

const WORKING = '正在处理…';
const DELETING = '正在删除...';

const askToDelete = (question: string, onYes: () => Promise<void>) =>
  showConfirm('确认删除', question, () => void onYes(), { confirmText: '删除', danger: true });

/**
 * Completes, deletes and syncs reminders, and tells the user the result. `busy` is the text shown meanwhile.
 */
export class ReminderActions extends Watched<{ busy: string | null }> {
  /** Completed copies of derived reminders that aren't completely stored yet, by the id of the derived one. */
  private readonly copies = new Map<string, ReminderCreation>();

  constructor(
    private readonly list: ReminderList,
    private readonly alarms: AlarmSettings,
  ) {
    super({ busy: null });
  }

  handleMarkComplete(id: string): Promise<void> {
    return this.whileBusy(WORKING, async () => {
      try {
        await this.complete(id);
        this.list.unselect(id);
        await this.refresh();
      } catch (error) {
        console.error('Mark complete error:', error);
        showAlert('操作失败', (error as Error).message);
      }
    });
  }

  handleBatchComplete(): Promise<void> {
    return this.whileBusy(WORKING, async () => {
      const left = new Set(this.list.current().selection);
      const selected = [...left];
      try {
        for (const id of selected) {
          await this.complete(id);
          left.delete(id);
        }
      } catch (error) {
        console.error('Batch complete error:', error);
        showAlert('操作失败', (error as Error).message);
      }
      this.list.select(left.size > 0 ? left : null);
      if (left.size < selected.length) await this.refresh();
    });
  }

  confirmDelete(reminder: Reminder): void {
    askToDelete('确定要删除这条提醒吗？', () => this.handleDelete(reminder));
  }

  handleDelete(reminder: Reminder): Promise<void> {
    return this.whileBusy(DELETING, async () => {
      const { deleted, cleared } = await this.deleteAll([reminder], 'Delete error:');
      if (deleted.size === 0) return showAlert('删除失败', '删除提醒时出错，请重试。');
      this.list.unselect(reminder.id);
      await this.refresh();
      showAlert(
        '已删除',
        cleared > 0 ? '该提醒由客户「下次跟进日期」生成，已一并清除该客户的跟进日期。' : '预约提醒已删除。',
      );
    });
  }

  confirmBatchDelete(): void {
    askToDelete(`确定要删除选中的 ${this.list.current().selection?.size} 条提醒吗？`, () =>
      this.handleBatchDelete(),
    );
  }

  /** Deletes the selected reminders that are shown. Those that can't be deleted stay selected. */
  handleBatchDelete(): Promise<void> {
    return this.whileBusy(DELETING, async () => {
      const selection = new Set(this.list.current().selection);
      const shown = (this.list.current().rows ?? []).map(({ reminder }) => reminder);
      const going = shown.filter(({ id }) => selection.has(id));
      const { deleted, cleared } = await this.deleteAll(going, 'Batch delete error:');
      const isWhole = deleted.size === going.length;
      this.list.select(isWhole ? null : [...selection].filter((id) => !deleted.has(id)));
      await this.refresh();
      if (!isWhole) return showAlert('删除失败', '批量删除时出现错误，请重试。');
      showAlert(
        '已删除',
        cleared > 0
          ? `已删除 ${deleted.size} 条，其中 ${cleared} 条由客户跟进日期生成，已一并清除其跟进日期。`
          : `已删除选中的 ${deleted.size} 条提醒。`,
      );
    });
  }

  async handleSyncToCalendar(reminder: Reminder): Promise<void> {
    if (!reminder.appointment_date || !reminder.appointment_time) {
      return showAlert('无法同步', '请先设置预约日期和时间，再同步到系统日历');
    }
    try {
      if (!(await requestPermissionWithFallback())) return;
      await this.whileBusy(WORKING, async () => {
        const appointment = this.list.appointmentOf(reminder.id);
        if (!appointment) return showAlert('同步失败', '请稍后重试');
        const { derivedFrom } = appointment;
        const { success, error } = await (derivedFrom
          ? syncFollowUpEvent(followUpEventOf(derivedFrom), trimmedText(derivedFrom.calendar_event_id))
          : syncReminderEvent(reminder));
        if (!success) return showAlert('同步失败', error || '未知错误');
        await this.list.fetchReminders();
        showAlert('成功', '已同步到系统日历');
      });
    } catch (error) {
      console.error('Manual calendar sync error:', error);
      showAlert('同步失败', '请稍后重试');
    }
  }

  private async complete(id: string): Promise<void> {
    const reminder = this.list.appointmentOf(id)?.reminder;
    // Its time of completion must not change: a follow-up that was planned later for the same day is still open.
    if (reminder && isCompleted(reminder)) return;
    if (isDerivedId(id)) {
      await this.storeCompletedCopy(id);
      await silenceFollowUp(reminder?.customer_id ?? '');
      await silence({ id }, { isGone: true });
    } else {
      await updateLocalReminderStatus(id, 'completed');
      await silence(reminder ?? { id });
    }
  }

  /** Stores a completed copy of a derived reminder, which has no record of its own. */
  private async storeCompletedCopy(id: string): Promise<void> {
    const copy = this.copies.get(id) ?? new ReminderCreation();
    const derived = copy.stored ?? this.list.appointmentOf(id)?.reminder;
    if (!derived) return;
    this.copies.set(id, copy);
    const { id: _id, created_at: _created, ...fields } = derived;
    await copy.store({ ...fields, note: '已标记完成', status: 'completed', effective_status: 'completed' });
    this.copies.delete(id);
  }

  /**
   * Deletes reminders. Continues after a customer that can't be changed, but stops at a stored reminder that
   * can't be deleted.
   */
  private async deleteAll(reminders: readonly Reminder[], failure: string) {
    const deleted = new Set<string>();
    try {
      for (const reminder of reminders) {
        if (!isDerivedId(reminder.id)) await deleteStored(reminder);
        else if (!(await deleteDerived(reminder))) continue;
        deleted.add(reminder.id);
      }
    } catch (error) {
      console.error(failure, error);
    }
    return { deleted, cleared: [...deleted].filter(isDerivedId).length };
  }

  private async refresh(): Promise<void> {
    await Promise.all([this.alarms.readBack(), this.list.fetchReminders()]);
  }

  /**
   * Runs one action at a time, until the list shows its result: a second tap must not store a second copy or
   * event.
   */
  private async whileBusy(busy: string, work: () => Promise<void>): Promise<void> {
    if (this.current().busy) return;
    this.change({ busy });
    try {
      await work();
    } finally {
      this.change({ busy: null });
    }
  }
}
