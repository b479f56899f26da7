import { logDataExit } from '@/core/exchange/dataExitAudit';
import { shareFile } from '@/core/exchange/fileSharing';
import { getAppMode } from '@/core/session/connectionMode';
import { copyText } from '@/platform/clipboard';
import { pickDocuments } from '@/platform/documentPicker';
import { deletePickedCopies } from '@/platform/documentPicker/pickedCopy';
import { writtenReason } from '@/records/base/writtenReason';
import { showAlert } from '@/ui/dialogs';

import { importFromZIP } from '../../archive/fullImport';
import { exportBackupToLocal, type LocalBackup } from '../../archive/localCopy';
import { countOf } from '../../data/backupData';
import { gapsText, notInCalendarText, skippedFilesText } from '../../data/gaps';
import type { ImportMode } from '../../data/importing';
import type { ImportStats } from '../../data/rules';
import { errorText } from '../../failures';
import { COPY_FOLDER, lastPartOf, ZIP_TYPE } from '../../fileNames';
import type { DataScreen } from '../DataScreen';
import { importZipToServer } from './serverImport';
import { CANCEL, checkTransfer, overwriteWarning, leaveMessage, noteBackup, overwriteButton } from './steps';

/** The backup of the records with their photos and attachments. */

const noteCopyFailure = (error: unknown) => console.warn('[WifiSync] 复制失败:', error);

function showExportFailure(error: unknown): void {
  const text = errorText(error);
  showAlert('导出失败', `错误信息（可复制）：\n\n${text}\n\n请截图反馈此错误信息`, [
    { text: '复制错误', onPress: () => void copyText(text).catch(noteCopyFailure) },
    { text: '确定' },
  ]);
}

function showSaved({ savedPath, external, gaps }: LocalBackup, note: string): void {
  const share = () => void shareFile(savedPath, { mimeType: ZIP_TYPE, dialogTitle: '导出数据（含照片）' });
  if (!external) {
    showAlert(
      '导出成功',
      `已生成备份文件，请通过弹出的分享菜单选择保存位置或发送到其他设备${gapsText(gaps)}${note}`,
    );
    return share();
  }
  const path = `Download/${COPY_FOLDER}${lastPartOf(savedPath)}`;
  const copyPath = () =>
    void copyText(path).then(() => showAlert('已复制', '文件路径已复制到剪贴板'), noteCopyFailure);
  showAlert(
    '已保存到本地',
    `备份文件已保存到手机：\n${path}\n\n可点「复制路径」复制；点「打开 / 分享」用文件管理器打开或发送到其他设备。${gapsText(gaps)}${note}`,
    [
      { text: '复制路径', onPress: copyPath },
      { text: '打开 / 分享', onPress: share },
    ],
  );
}

export const handleExportZIP = (screen: DataScreen): Promise<void> =>
  screen.whileBusy('export', () => exportArchive(screen), showExportFailure);

async function exportArchive(screen: DataScreen): Promise<void> {
  const withheld = await checkTransfer(screen, 'export');
  if (!withheld) return;
  screen.report(0, '准备导出...');
  const backup = await exportBackupToLocal(screen.showProgress, withheld.members);
  const { savedPath, external, data, gaps } = backup;
  await noteBackup(screen, savedPath, 'zip', data, gaps);
  showSaved(backup, withheld.note);

  const count = countOf(data, 'customers');
  void logDataExit({ module: '数据备份和迁移·含照片', kind: 'backup', count, entity: 'app_backup_photos' });
  // A store that was not read may have had files too.
  const photos = gaps.lostFiles > 0 || gaps.unread.length > 0 || gaps.cut.length > 0 ? '' : '及所有照片文件';
  const where = external ? '（已保存到本地数据备份文件夹）' : '';
  await leaveMessage('数据导出成功（含照片）', `已导出客户 ${count} 条${photos}${where}`);
}

const TEXTS: Record<ImportMode, (stats: ImportStats) => { result: string; message: string }> = {
  merge: ({ added, updated, unchanged }) => ({
    result: `导入统计：\n\n• 新增：${added} 条\n• 更新：${updated} 条\n• 无变动：${unchanged} 条`,
    message: `智能模式导入：新增 ${added} 条，更新 ${updated} 条`,
  }),
  append: ({ added, unchanged }) => ({
    result: `导入统计：\n\n• 新增：${added} 条\n• 跳过：${unchanged} 条`,
    message: `跳过模式导入：新增 ${added} 条`,
  }),
  overwrite: () => ({ result: '数据和照片已全覆盖导入', message: '已通过ZIP文件全覆盖导入数据和照片' }),
};

async function importArchive(uri: string, mode: ImportMode): Promise<void> {
  const outcome = await importFromZIP(uri, mode);
  const { result, message } = TEXTS[mode](outcome);
  const gaps = skippedFilesText(outcome.skippedFiles) + notInCalendarText(outcome.notInCalendar);
  showAlert('导入成功', result + gaps);
  await leaveMessage('数据导入成功（含照片）', message);
}

const showImportFailure =
  (advice = '') =>
  (error: unknown) =>
    showAlert('导入失败', `错误信息：\n${writtenReason(error)}${advice}`);

export const handleImportZIP = (screen: DataScreen): Promise<void> =>
  screen.whileBusy('import', () => offerModes(screen), showImportFailure());

async function offerModes(screen: DataScreen): Promise<void> {
  const [file] = await pickDocuments({ types: [ZIP_TYPE] });
  if (!file) return;
  if ((await getAppMode()) === 'network') {
    return importZipToServer(screen, file.uri).finally(() => deletePickedCopies(file));
  }
  const drop = () => deletePickedCopies(file);
  const start = (mode: ImportMode) => () =>
    screen.whileBusy(
      'import',
      () => importArchive(file.uri, mode).finally(drop),
      showImportFailure('\n\n请检查文件格式是否正确'),
    );
  showAlert(
    '导入数据（含照片）',
    '将导入所有数据和照片文件，选择导入模式：',
    [
      { ...CANCEL, onPress: drop },
      { text: '智能模式（推荐）', onPress: start('merge') },
      { text: '跳过模式', onPress: start('append') },
      overwriteButton(screen, {
        warning: overwriteWarning('所有数据和照片'),
        overwrite: start('overwrite'),
        onDecline: drop,
      }),
    ],
    { onDismiss: drop, onLost: drop },
  );
}
