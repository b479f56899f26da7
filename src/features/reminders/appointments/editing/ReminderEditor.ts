import { inTurn } from '@/core/lib/async';
import { todayKey, toLocalDateKey, twoDigits } from '@/core/lib/dateKeys';
import { Watched } from '@/core/lib/Watched';
import { textEntry } from '@/core/storage/textEntry';
import { changedFields } from '@/records/base/changes';
import { type CustomerPickHandover, dropInterrupted, takePickedCustomer } from '@/records/customers';
import type { KeptInput } from '@/records/forms/keptInput';
import { getLocalReminders, type NewReminder, type Reminder, updateLocalReminder } from '@/records/reminders';
import { showAlert } from '@/ui/dialogs';

import { requestPermissionWithFallback } from '../../calendar/calendarEvents';
import { attempt } from '../../notifications/attempt';
import {
  getNotificationPermissionStatus,
  isNotificationEnabled,
} from '../../notifications/notificationService';
import type { AlarmSettings } from '../settings/AlarmSettings';
import { ReminderCreation, syncReminderEvent } from './reminderWork';

export interface ReminderDraft {
  date: string;
  time: string;
  content: string;
  note: string;
}

interface Entered extends ReminderDraft, Pick<State, 'customer'> {
  /** See `ReminderCreation`. */
  unconfirmed: NewReminder | null;
}

interface State {
  /** Null while the dialog is closed. */
  draft: ReminderDraft | null;
  /** Null for a new reminder. */
  edited: Reminder | null;
  customer: CustomerPickHandover | null;
  wantsCalendar: boolean;
  isSaving: boolean;
}

const calendarSwitch = textEntry('reminder_sync_calendar');
const HOUR_MS = 3_600_000;
const NOTHING: Entered = { date: '', time: '', content: '', note: '', customer: null, unconfirmed: null };

const draftOf = ({ appointment_date, appointment_time, content, note }: Reminder): ReminderDraft => ({
  date: appointment_date,
  time: appointment_time,
  content,
  note: note ?? '',
});

const fieldsOf = ({ date, time, content, note }: ReminderDraft) => ({
  content: content.trim(),
  note: note.trim(),
  reminder_time: `${date}T${time}:00`,
  appointment_date: date,
  appointment_time: time,
});

const MOMENT = ['reminder_time', 'appointment_date', 'appointment_time'] as const;

async function explainSilence(): Promise<void> {
  if (!(await isNotificationEnabled())) {
    showAlert('通知未开启', '提醒已保存，但通知提醒已关闭，到期不会弹出提醒。');
  } else if ((await getNotificationPermissionStatus()) === 'granted') {
    showAlert('提醒时间已过', '该预约时间的提醒时刻已过去，未设置定时提醒。');
  } else {
    showAlert(
      '通知未开启',
      '提醒已保存，但系统通知权限未授予，到期不会弹出提醒。\n请到「设置 → 权限管理」开启通知权限。',
    );
  }
}

/** Writes the reminder's calendar event. If that fails, the reminder's sync status becomes "failed". */
async function putInCalendar(reminder: Reminder): Promise<void> {
  const { success, error } = await syncReminderEvent(reminder);
  if (success) return;
  console.error('Calendar update failed:', error);
  await updateLocalReminder(reminder.id, { calendar_sync_status: 'failed' });
}

/** State of the dialog for a new or edited reminder. */
export class ReminderEditor extends Watched<State> {
  private creation = new ReminderCreation();
  /** What the dialog opened with. */
  private initial = NOTHING;

  constructor(
    private readonly alarms: AlarmSettings,
    private readonly reload: () => Promise<void>,
  ) {
    super({ draft: null, edited: null, customer: null, wantsCalendar: false, isSaving: false });
  }

  /**
   * The input that is kept while the user is in another app. The moment proposed for a new reminder isn't part of
   * it, and a day that has passed isn't restored.
   */
  readonly input: KeptInput<Entered> = {
    together: [['date', 'time']],
    current: () => {
      const { draft, edited, customer } = this.current();
      const baseline = edited ? this.initial : NOTHING;
      const unconfirmed = edited ? null : this.creation.unconfirmed;
      const entered =
        draft && changedFields({ ...draft, customer, unconfirmed }, this.initial, this.input.together);
      return { form: { ...baseline, ...entered }, baseline };
    },
    edit: ({ customer, unconfirmed, ...changes }) => {
      const { date = todayKey(), time, ...texts } = changes;
      this.edit(date < todayKey() ? texts : changes);
      if (customer) this.change({ customer });
      const { date: appointment_date, time: appointment_time } = this.initial;
      if (unconfirmed)
        this.creation = new ReminderCreation(unconfirmed, { appointment_date, appointment_time });
    },
  };

  async readCalendarSwitch(): Promise<void> {
    this.change({ wantsCalendar: (await calendarSwitch.read()) === 'true' });
  }

  readonly setCalendarSwitch = (wantsCalendar: boolean): void => {
    this.change({ wantsCalendar });
    calendarSwitch.write(String(wantsCalendar)).catch(() => undefined);
  };

  /** Proposes the next full hour. */
  readonly handleOpenNewModal = (): void => {
    const soon = new Date(Date.now() + HOUR_MS);
    const draft = {
      date: toLocalDateKey(soon),
      time: `${twoDigits(soon.getHours())}:00`,
      content: '',
      note: '',
    };
    this.creation = new ReminderCreation();
    this.open(draft, null);
  };

  handleOpenEdit(edited: Reminder): void {
    this.open(draftOf(edited), edited);
  }

  private open(draft: ReminderDraft, edited: Reminder | null): void {
    this.initial = { ...draft, customer: null, unconfirmed: null };
    this.change({ draft, edited, customer: null });
  }

  /**
   * Takes over the customer picked in the customer list. Also called when saving, as the user may save before
   * the choice has been read.
   */
  checkSelectedCustomer(): Promise<void> {
    return inTurn('picked customer', async () => {
      const customer = await takePickedCustomer().catch(() => null);
      if (customer) this.change({ customer });
    });
  }

  /** Rejects input while saving: it wouldn't be saved, and would be lost when the dialog closes. */
  readonly edit = (changes: Partial<ReminderDraft>): void => {
    const { draft, isSaving } = this.current();
    if (draft && !isSaving) this.change({ draft: { ...draft, ...changes } });
  };

  /** Does nothing while saving, so that the input isn't lost if the save fails. */
  readonly close = (): void => {
    if (!this.current().isSaving) this.change({ draft: null });
  };

  readonly save = async (): Promise<void> => {
    const { draft, edited, isSaving } = this.current();
    if (!draft || isSaving) return;
    this.change({ isSaving: true });
    try {
      const isSaved = await (edited ? this.handleSaveEdit(edited, draft) : this.handleSaveNew(draft));
      if (!isSaved) return;
      this.change({ draft: null });
      void this.reload();
    } catch (error) {
      console.error(edited ? 'Save edit error:' : 'Save new reminder error:', error);
      showAlert('保存失败', (error as Error).message);
      if (!edited) await this.keepHalfSaved();
    } finally {
      this.change({ isSaving: false });
    }
  };

  /**
   * Called once the input is stored. It was kept if the user left the app during the save, and isn't to be kept when
   * they leave it to allow the calendar.
   */
  private async stopKeeping(): Promise<void> {
    const { draft, edited, customer } = this.current();
    if (draft) this.initial = { ...draft, customer, unconfirmed: null };
    await inTurn('interrupted forms', () => dropInterrupted(['reminder', edited?.id ?? '', ''])).catch(
      (error: unknown) => console.warn('[ReminderEditor] input not dropped:', error),
    );
  }

  private async handleSaveNew(draft: ReminderDraft): Promise<boolean> {
    await this.checkSelectedCustomer();
    const { customer, wantsCalendar } = this.current();
    const fields = fieldsOf(draft);
    if (!fields.content || !customer) {
      showAlert('提示', fields.content ? '请选择客户' : '请输入提醒内容');
      return false;
    }
    const reminder = await this.creation.store({
      ...fields,
      customer_id: customer.id,
      customer_name: customer.name,
      status: 'pending',
      effective_status: 'active',
      calendar_sync_status: 'pending',
    });
    await this.stopKeeping();
    const willRing = await this.alarms.schedule(reminder);
    await attempt('Calendar sync error:', async () => {
      if (wantsCalendar && (await requestPermissionWithFallback())) await putInCalendar(reminder);
    });
    // Comes last, as the dialog for the calendar permission would replace this message.
    if (!willRing) await attempt('Notification schedule error:', explainSilence);
    return true;
  }

  /**
   * Lists a reminder that the backend stored without its note, and sets its alarm, whether or not the user
   * tries again.
   */
  private async keepHalfSaved(): Promise<void> {
    if (!this.creation.stored) return;
    await this.alarms.schedule(this.creation.stored);
    void this.reload();
  }

  private async handleSaveEdit(before: Reminder, draft: ReminderDraft): Promise<boolean> {
    // A colleague may have moved the appointment meanwhile. Only the user's own changes are stored, and the alarm is
    // set for the stored time.
    const fields = changedFields(fieldsOf(draft), fieldsOf(draftOf(before)), [MOMENT]);
    if (Object.keys(fields).length > 0) await updateLocalReminder(before.id, fields);
    await this.stopKeeping();
    const stored = (await getLocalReminders()).find(({ id }) => id === before.id);
    const reminder = stored ?? { ...before, ...fields };
    if (reminder.calendar_event_id) {
      await attempt('Calendar sync error on edit:', () => putInCalendar(reminder));
    }
    await this.alarms.schedule(reminder);
    return true;
  }
}
