import { shareFile } from '@/core/exchange/fileSharing';
import { fileInfo } from '@/platform/fileSystem';
import { readAllCustomers } from '@/records/customers';
import { askToClearAll } from '@/records/upkeep/askToClear';
import { showAlert } from '@/ui/dialogs';

import { JSON_TYPE, ZIP_TYPE } from '../../fileNames';
import { type BackupRecord, clearBackupHistory, deleteBackupRecord } from '../../logs/history';
import type { DataScreen } from '../DataScreen';

/** Actions on history entries, and the deletion of all data. Neither deletes backup files. */

export async function handleReshareRecord({ localFilePath, fileType }: BackupRecord): Promise<void> {
  if (!localFilePath) return showAlert('无法分享', '该备份文件未保存在本地，无法重新分享');
  try {
    if (!(await fileInfo(localFilePath)).exists)
      return showAlert('文件不存在', '该备份文件已被删除，无法重新分享');
    const mimeType = fileType === 'zip' ? ZIP_TYPE : JSON_TYPE;
    if (await shareFile(localFilePath, { mimeType, dialogTitle: '分享备份文件' })) return;
  } catch (error) {
    console.error('[WifiSync] 分享失败:', error);
  }
  showAlert('分享失败', '请重试');
}

export async function handleDeleteRecord(screen: DataScreen, { id }: BackupRecord): Promise<void> {
  if (!(await screen.alerts.showConfirm('删除记录', '确定删除这条备份记录吗？', { danger: true }))) return;
  await deleteBackupRecord(id);
  await screen.reloadHistory();
}

export async function handleClearHistory(screen: DataScreen): Promise<void> {
  if (!(await screen.alerts.showConfirm('清空记录', '确定清空所有备份记录吗？', { danger: true }))) return;
  await clearBackupHistory();
  screen.forgetLastBackup();
  await screen.reloadHistory();
}

export const handleClearData = (screen: DataScreen): Promise<void> =>
  askToClearAll(async () => {
    const left = await readAllCustomers().catch(() => null);
    if (left?.length === 0) screen.forgetLastBackup();
  });
