import { writeJsonTo } from '@/core/exchange/chunked/json';
import { shareFile } from '@/core/exchange/fileSharing';
import { writeZip } from '@/core/exchange/zip';
import { documentFolder, fileInfo } from '@/platform/fileSystem';

import { withMarkedPictures } from '@/records/customers';

import { type BackupData, countOf, EXPORT_MEMBERS, LAST_MEMBERS, type Member } from '../data/backupData';
import { asExportData, readLists } from '../data/collecting';
import { type Gaps, gapsOf } from '../data/gaps';
import { errorText } from '../failures';
import { minuteStamp, ZIP_TYPE } from '../fileNames';
import { recordBackup } from '../logs/operations';
import { linkedToEntries } from './entryLinks';
import { FILES, PHOTOS } from './names';
import { FilePacker, type OnProgress, progressReporter } from './packing';
import { buildPhotoPathMapping, photoItemsOf } from './photoItems';

/** All records with their photos and attachments in one archive. */

export const DATA_ENTRY = 'data.json';

const ARCHIVE_MEMBERS: readonly Member[] = [...EXPORT_MEMBERS, 'drivingRecords'];

export interface FullBackup {
  uri: string;
  /** The records in the backup. */
  data: BackupData;
  gaps: Gaps;
}

export async function writeFullBackup(
  onProgress?: OnProgress,
  withheld?: readonly Member[],
): Promise<FullBackup> {
  const report = progressReporter(onProgress);
  report(10, '正在收集数据...');
  const data = await readLists([...ARCHIVE_MEMBERS, ...LAST_MEMBERS, 'customerFiles'], {
    withheld,
    isMarked: true,
    onUnread: (member, error) => console.warn('[exportToZIP]', member, error),
  });
  const lacks = (member: Member) => data.unread.includes(member);
  if (lacks('reminders')) report(15, '提醒数据库不可用，跳过...');
  if (lacks('fuelRecords') || lacks('fuelDrivers')) report(20, '行车记录数据库不可用，跳过...');

  report(30, '正在收集照片...');
  const items = photoItemsOf(data);
  const names = buildPhotoPathMapping(items);
  const linked = linkedToEntries(data, names);
  const files = [
    ...items.map(({ path }) => [path, PHOTOS + names.get(path)] as const),
    ...Object.entries(linked.fileEntries ?? {}).filter(([, entry]) => entry.startsWith(FILES)),
  ];

  const uri = `${documentFolder}数据备份（含照片）_${minuteStamp()}.zip`;
  let lost: string[] = [];
  await writeZip(uri, async (zip) => {
    await zip.add(PHOTOS);
    await zip.add(DATA_ENTRY, (put) =>
      writeJsonTo(put, asExportData(linked, ARCHIVE_MEMBERS), { isIndented: true, fill: withMarkedPictures }),
    );
    const packer = new FilePacker(zip);
    let processed = 0;
    const reportFiles = () =>
      report(
        40 + Math.floor((processed / Math.max(files.length, 1)) * 40),
        `正在处理照片 (${processed}/${files.length})...`,
      );
    reportFiles();
    for (const [address, entry] of files) {
      const outcome = await packer.add(entry, address);
      if (outcome !== 'lost') processed++;
      if (outcome !== 'there') reportFiles();
    }
    lost = packer.lost;
    if (lost.length > 0) console.warn(`[exportToZIP] ${lost.length} 个照片或附件未能备份:`, lost);
    report(85, '正在生成 ZIP 文件...');
    report(95, '正在保存文件...');
  });
  report(100, '导出完成！');
  return { uri, data, gaps: gapsOf(data, lost.length, withheld) };
}

/** Makes a full backup and returns its address. Offered to screens; none calls it. */
export const exportToZIP = async (onProgress?: OnProgress): Promise<string> =>
  (await writeFullBackup(onProgress)).uri;

/** Offered to screens; none calls it. */
export async function exportZIPAndShare(onProgress?: OnProgress): Promise<string> {
  try {
    const { uri, data } = await writeFullBackup(onProgress);
    if (!(await fileInfo(uri)).exists) throw new Error('ZIP file was not created');
    await shareFile(uri, { mimeType: ZIP_TYPE, dialogTitle: '导出 CRM 数据（含照片）' });
    await recordBackup(true, true, `成功备份 ${countOf(data, 'customers')} 个客户数据及照片`);
    return uri;
  } catch (error) {
    console.error('Export ZIP failed:', error);
    await recordBackup(true, false, `备份失败: ${errorText(error)}`);
    throw error;
  }
}
