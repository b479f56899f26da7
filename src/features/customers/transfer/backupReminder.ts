import { DAY_MS } from '@/core/lib/dateKeys';
import { textEntry } from '@/core/storage/textEntry';
import { timeOf } from '@/records/base/times';
import { readAllCustomers } from '@/records/customers';
import { readLocalOutcallCustomers } from '@/records/leads';

/** Whether to remind the user of a backup, and how urgently. */

export interface BackupReminder {
  show: boolean;
  level: 'none' | 'warning' | 'danger' | 'critical';
  /** Days since the last backup, or since there is data; -1 when neither applies. */
  days: number;
  title: string;
  message: string;
  /** The colours and icon of a banner. */
  color: string;
  bgColor: string;
  icon: string;
}

export interface BackupReminderBrief {
  show: boolean;
  text: string;
  color: string;
  bgColor: string;
}

const lastBackup = textEntry('@last_backup_time');
const dismissal = textEntry('@backup_reminder_dismiss_time');
const firstData = textEntry('@first_data_time');

/** Days without a reminder after the first data, a backup or a dismissal. */
const QUIET_DAYS = 7;

const RED = { color: '#DC2626', bgColor: '#FEF2F2' };
const CRITICAL = { show: true, level: 'critical', icon: 'triangle-exclamation', ...RED } as const;

const NEVER_BACKED_UP: BackupReminder = {
  ...CRITICAL,
  days: -1,
  title: '数据备份提醒',
  message: '您已有数据但尚未备份过，建议立即备份以防数据丢失。',
};

function silent(days = -1): BackupReminder {
  return { show: false, level: 'none', days, title: '', message: '', color: '', bgColor: '', icon: '' };
}

function overdue(days: number): BackupReminder {
  const since = `您已 ${days} 天未备份数据`;
  if (days >= 30) {
    return { ...CRITICAL, days, title: '紧急备份提醒', message: `${since}！数据丢失风险极高，请立即备份。` };
  }
  if (days >= 15) {
    const look = { color: '#EA580C', bgColor: '#FFF7ED', icon: 'circle-exclamation' };
    return {
      show: true,
      level: 'danger',
      days,
      title: '重要备份提醒',
      message: `${since}，建议尽快备份。`,
      ...look,
    };
  }
  const look = { color: '#D97706', bgColor: '#FFFBEB', icon: 'circle-info' };
  return { show: true, level: 'warning', days, title: '备份提醒', message: `${since}，建议备份。`, ...look };
}

/** Returns the number of full 24-hour days since a time; null without a time. */
function daysSince(stored: string): number | null {
  const days = Math.floor((Date.now() - timeOf(stored)) / DAY_MS);
  return Number.isNaN(days) ? null : days;
}

async function reminderByTimes(): Promise<BackupReminder> {
  const sinceBackup = daysSince(await lastBackup.readStrict());
  const days = sinceBackup ?? daysSince(await firstData.read());
  if (days === null) return NEVER_BACKED_UP;
  const sinceDismissal = daysSince(await dismissal.readStrict());
  const isDismissed = sinceDismissal !== null && sinceDismissal >= 0 && sinceDismissal < QUIET_DAYS;
  if (days < QUIET_DAYS || isDismissed) return silent(days);
  return sinceBackup === null ? NEVER_BACKED_UP : overdue(days);
}

/** Tells whether there are customers or leads. Unreadable data counts, too: better one reminder too many. */
export async function hasLocalData(): Promise<boolean> {
  try {
    return (await readAllCustomers()).length > 0 || (await readLocalOutcallCustomers()).length > 0;
  } catch {
    return true;
  }
}

/** Returns the reminder that is due, if any. Callers that know of data can pass a quicker `hasData`. */
export async function getBackupReminder(isSilenced = false, hasData = hasLocalData): Promise<BackupReminder> {
  if (isSilenced) return silent();
  const reminder = await reminderByTimes();
  return reminder.show && !(await hasData()) ? silent() : reminder;
}

const now = () => new Date().toISOString();

/** Remembers when there was data for the first time. Never throws. */
export async function recordFirstDataTimeIfNeeded(hasData = hasLocalData): Promise<void> {
  try {
    if (!(await firstData.readStrict()) && (await hasData())) await firstData.write(now());
  } catch {
    // The next call tries again.
  }
}

export const recordReminderDismiss = (): Promise<void> => dismissal.write(now());

/** To be called after a backup that contains everything. */
export const recordBackupTime = (): Promise<void> => lastBackup.write(now());

/** Offered to screens; none calls it. */
export const getLastBackupTime = async (): Promise<string | null> => (await lastBackup.readStrict()) || null;

/** Returns the state of the backups in one line. Offered to screens; none calls it. */
export async function getBackupReminderBrief(): Promise<BackupReminderBrief> {
  const { show, message, color, bgColor } = await getBackupReminder();
  if (show) return { show, text: message, color, bgColor };
  const days = daysSince(await lastBackup.readStrict());
  if (days === null) return { show: true, text: '从未备份过数据', ...RED };
  const text = `上次备份：${days <= 0 ? '今天' : `${days} 天前`}`;
  return { show: false, text, color: '#059669', bgColor: '#F0FDF4' };
}
