import { apiFetch } from '@/core/backend/apiClient';
import { readEnvelope } from '@/core/backend/envelope';
import { checkDataioPermission, type ExportDenialText } from '@/core/exchange/dataioPermission';
import { checkExport } from '@/core/exchange/exportCheck';
import { getAppMode } from '@/core/session/connectionMode';
import { recordBackupTime } from '@/features/customers';
import { addLocalMessage } from '@/features/reminders';
import { type DialogButton, showAlert } from '@/ui/dialogs';

import type { BackupData, Member } from '../../data/backupData';
import type { Gaps } from '../../data/gaps';
import { errorText } from '../../failures';
import { lastPartOf } from '../../fileNames';
import { WITH_PHOTOS } from '../../logs/history';
import type { DataScreen } from '../DataScreen';
import { dateRangeOf, recordCountOf } from './counts';

/** Steps that several flows have in common. */

async function checkImport(): Promise<ExportDenialText | null> {
  const title = '导入已关闭';
  try {
    if ((await getAppMode()) !== 'network') return null;
    const { data } = await readEnvelope<{ enabled?: unknown }>(
      await apiFetch('/api/v1/settings/data-import'),
    );
    return data?.enabled === false ? { title, body: '管理员已关闭「数据导入」功能，请联系管理员开启' } : null;
  } catch {
    return { title, body: '权限校验失败，请检查网络' };
  }
}

/** Returns whether the backend allows the export or import. If not, or if it can't be reached, tells the user. */
export async function guardServerDataSwitch(screen: DataScreen, kind: 'export' | 'import'): Promise<boolean> {
  const title = '导出已关闭';
  const denial = await (kind === 'import'
    ? checkImport()
    : checkExport({ refusedTitle: title, unreachedTitle: title }));
  if (denial) void screen.alerts.showWarning(denial.title, denial.body);
  return denial === null;
}

const LEADS: readonly Member[] = ['outcallCustomers', 'outcallFollowups', 'leadFollowups', 'appointments'];

/** Stores that are left out, and the line that says so in the final message. */
interface Withheld {
  members: readonly Member[];
  note: string;
}

/**
 * Asks the backend whether the user may export or import, and whether leads have to be left out. Returns null
 * after telling the user that it isn't allowed or can't be checked.
 */
export async function checkTransfer(screen: DataScreen, kind: 'export' | 'import'): Promise<Withheld | null> {
  if (!(await guardServerDataSwitch(screen, kind))) return null;
  const nothing = { members: [], note: '' };
  if ((await getAppMode()) !== 'network') return nothing;
  const { allowed, reason, msg } = await checkDataioPermission('leads', kind);
  if (allowed) return nothing;
  if (reason !== 'network') return { members: LEADS, note: `\n\n未包含线索：${msg}` };
  void screen.alerts.showWarning(kind === 'import' ? '导入已关闭' : '导出已关闭', msg);
  return null;
}

/** Adds a finished backup to the history. If a store is missing in it, the reminder to make a backup stays. */
export async function noteBackup(
  screen: DataScreen,
  uri: string,
  fileType: 'json' | 'zip',
  data: BackupData,
  { unread }: Gaps,
) {
  await screen.addToHistory({
    fileName: lastPartOf(uri),
    fileType,
    localFilePath: uri,
    recordCount: { ...(await recordCountOf(data)), photos: fileType === 'zip' ? WITH_PHOTOS : 0 },
    dateRange: dateRangeOf(data),
  });
  if (unread.length === 0) await recordBackupTime();
  screen.reportDone();
}

/** Adds an entry to the message centre. Errors are only logged. */
export async function leaveMessage(title: string, content: string): Promise<void> {
  await addLocalMessage({ type: 'system', title, content }).catch((error: unknown) =>
    console.warn('[WifiSync] 消息未能保存:', error),
  );
}

export const showingFailure = (title: string) => (error: unknown) => showAlert(title, errorText(error));

export const CANCEL: DialogButton = { text: '取消', style: 'cancel' };

interface Overwriting {
  text?: string;
  warning: string;
  overwrite(): Promise<void>;
  onDecline?(): Promise<void>;
}

export const overwriteButton = (
  screen: DataScreen,
  { text = '全覆盖模式', warning, overwrite, onDecline }: Overwriting,
): DialogButton => ({
  text,
  style: 'destructive',
  async onPress() {
    if (await screen.alerts.showConfirm('全覆盖模式警告', warning, { danger: true })) await overwrite();
    else await onDecline?.();
  },
});

/** Returns the warning before an import that replaces everything. `what` names the data that will be lost. */
export const overwriteWarning = (what: string): string =>
  `【警告】此操作将清空本机${what}后再导入！\n\n强烈建议先备份当前数据。\n\n确定要继续吗？`;
