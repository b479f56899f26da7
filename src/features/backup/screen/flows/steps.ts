import { apiFetch } from '@/core/backend/apiClient';
import { readEnvelope } from '@/core/backend/envelope';
import type { ExportDenialText } from '@/core/exchange/dataioPermission';
import { checkExport } from '@/core/exchange/exportCheck';
import { getAppMode } from '@/core/session/connectionMode';
import { recordBackupTime } from '@/features/customers';
import { addLocalMessage } from '@/features/reminders';
import { type DialogButton, showAlert } from '@/ui/dialogs';

import type { BackupData } from '../../data/backupData';
import { errorText } from '../../failures';
import { lastPartOf } from '../../fileNames';
import { WITH_PHOTOS } from '../../logs/history';
import type { DataScreen } from '../DataScreen';
import { dateRangeOf, recordCountOf } from './counts';

/** What several flows do alike. */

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

/** Whether the backend allows it; the user is told when it does not, or cannot be asked. */
export async function guardServerDataSwitch(screen: DataScreen, kind: 'export' | 'import'): Promise<boolean> {
  const title = '导出已关闭';
  const denial = await (kind === 'import'
    ? checkImport()
    : checkExport({ refusedTitle: title, unreachedTitle: title }));
  if (denial) void screen.alerts.showWarning(denial.title, denial.body);
  return denial === null;
}

/** Of a backup that was made. One that lacks a store does not quiet the reminder to make one. */
export async function noteBackup(
  screen: DataScreen,
  uri: string,
  fileType: 'json' | 'zip',
  data: BackupData,
) {
  await screen.addToHistory({
    fileName: lastPartOf(uri),
    fileType,
    localFilePath: uri,
    recordCount: { ...(await recordCountOf(data)), photos: fileType === 'zip' ? WITH_PHOTOS : 0 },
    dateRange: dateRangeOf(data),
  });
  if (!data.unread?.length) await recordBackupTime();
  screen.reportDone();
}

/** For the message centre; the work is done without it too. */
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
}

export const overwriteButton = (
  screen: DataScreen,
  { text = '全覆盖模式', warning, overwrite }: Overwriting,
): DialogButton => ({
  text,
  style: 'destructive',
  async onPress() {
    if (await screen.alerts.showConfirm('全覆盖模式警告', warning, { danger: true })) await overwrite();
  },
});

/** `what` is all that the user is about to lose. */
export const emptyingPhone = (what: string): string =>
  `【警告】此操作将清空本机${what}后再导入！\n\n强烈建议先备份当前数据。\n\n确定要继续吗？`;
