import { isSharingAvailable, shareFile } from '@/core/exchange/fileSharing';
import { getAppMode } from '@/core/session/connectionMode';
import { pickDocuments } from '@/platform/documentPicker';
import { deletePickedCopies } from '@/platform/documentPicker/pickedCopy';
import { documentFolder } from '@/platform/fileSystem';
import { isCameraUploadOnStrict } from '@/records/photos';
import { showAlert } from '@/ui/dialogs';

import { downloadPhotoArchive, uploadPhotos } from '../../archive/onServer';
import { exportPhotosOnlyAndShare } from '../../archive/photosExport';
import { importPhotosOnlyFromZip, MOST_NAMES, type PhotoImportResult } from '../../archive/photosImport';
import { gapsText, skippedFilesText } from '../../data/gaps';
import { minuteStamp, ZIP_TYPE } from '../../fileNames';
import type { DataScreen } from '../DataScreen';
import { recordCountOf } from './counts';
import { showingFailure } from './steps';

/** The photo files alone: the phone's in the offline edition, the backend's in the network edition. */

export const handleExportPhotosOnly = (screen: DataScreen): Promise<void> =>
  screen.whileBusy('photoExport', () => exportPhotos(screen), showingFailure('导出失败'));

async function exportPhotos(screen: DataScreen): Promise<void> {
  if ((await getAppMode()) === 'offline') {
    return showAlert('导出成功', `照片备份已生成${gapsText(await exportPhotosOnlyAndShare())}`);
  }
  const fileName = `照片备份_${minuteStamp()}.zip`;
  const uri = documentFolder + fileName;
  await downloadPhotoArchive(uri);
  const count = screen.current().serverPhotoCount ?? 0;
  await screen.addToHistory({
    type: 'export',
    fileType: 'zip',
    fileName,
    localFilePath: uri,
    recordCount: { ...(await recordCountOf({})), photos: count, sitePhotos: count },
    dateRange: { earliest: null, latest: null },
  });
  if (await isSharingAvailable()) await shareFile(uri, { mimeType: ZIP_TYPE, dialogTitle: '导出照片备份' });
  else showAlert('导出成功', `照片备份已保存到 App 目录：${fileName}`);
}

export const handleImportPhotosOnly = (screen: DataScreen): Promise<void> =>
  screen.whileBusy('photoImport', importPhotos, showingFailure('导入失败'));

async function importPhotos(): Promise<void> {
  if ((await getAppMode()) === 'offline') return restoreToPhone();
  // A switch that cannot be read counts as on.
  if ((await isCameraUploadOnStrict()) !== false) return uploadToServer();
  return restoreToPhone('\n\n（后台已关闭照片上传，已按要求直接导入本机，未上传服务器）');
}

function resultText({
  restored,
  linked,
  unbound,
  customerNames,
  hasManifest,
  skippedFiles,
}: PhotoImportResult) {
  const names = customerNames.join('、') + (customerNames.length >= MOST_NAMES ? ' 等' : '');
  return [
    `已还原 ${restored} 张照片到本机\n\n• 已归属客户：${linked} 张\n• 未归属：${unbound} 张`,
    names && `\n• 归属客户：${names}`,
    hasManifest ? '' : '\n\n⚠️ 该备份不含归属清单，照片无法判断属于哪个客户',
    skippedFilesText(skippedFiles),
  ].join('');
}

async function restoreToPhone(note = ''): Promise<void> {
  const [file] = await pickDocuments({ types: [ZIP_TYPE] });
  if (!file) return;
  if (!file.uri) return showAlert('未选择文件', '请选择照片备份 ZIP');
  const result = await importPhotosOnlyFromZip(file.uri).finally(() => deletePickedCopies(file));
  if (!result.hasManifest && result.restored + result.skippedFiles === 0) {
    throw new Error('文件里没有照片，请选择本应用导出的照片备份 ZIP');
  }
  showAlert('导入完成', resultText(result) + note);
}

async function uploadToServer(): Promise<void> {
  const picked = await pickDocuments({ types: ['image/*', ZIP_TYPE], multiple: true });
  if (picked.length === 0) return;
  const files = picked.filter(({ uri }) => uri);
  if (files.length === 0) return showAlert('未选择文件', '请选择至少一张照片或照片备份 ZIP');
  const { uploaded, relinked } = await uploadPhotos(files).finally(() => deletePickedCopies(...files));
  showAlert('导入成功', `已上传 ${uploaded} 个文件${relinked > 0 ? `，自动回填 ${relinked} 条` : ''}`);
}
