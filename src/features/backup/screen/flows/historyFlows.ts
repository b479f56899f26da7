import { shareFile } from '@/core/exchange/fileSharing';
import { fileInfo } from '@/platform/fileSystem';
import { getLocalCustomers } from '@/records/customers';
import { clearAllLocalData } from '@/records/upkeep/localWipe';
import { showAlert, showConfirm } from '@/ui/dialogs';

import { JSON_TYPE, ZIP_TYPE } from '../../fileNames';
import { type BackupRecord, clearBackupHistory, deleteBackupRecord } from '../../logs/history';
import type { DataScreen } from '../DataScreen';

/** What is done with the records of the history, and the clearing of all data. No backup file is ever deleted. */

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

async function clearData(screen: DataScreen): Promise<void> {
  try {
    await clearAllLocalData();
    showAlert('清除成功', '所有数据已清除');
    if ((await getLocalCustomers()).length === 0) screen.forgetLastBackup();
  } catch (error) {
    showAlert('清除失败', String(error));
  }
}

export const handleClearData = (screen: DataScreen): void =>
  showConfirm(
    '清除所有数据',
    '此操作将清除所有客户、拜访、油费记录数据，且无法恢复。确定要清除吗？',
    () => clearData(screen),
    { confirmText: '确认清除', danger: true },
  );
