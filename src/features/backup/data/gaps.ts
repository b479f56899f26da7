import { isEncrypted } from '@/records/base/piiCrypto';

import { addressesOf } from './addresses';
import { type BackupData, listOf, type Member } from './backupData';
import { isFile } from './pictures';
import { MEMBERS, recordsIn, STORES } from './stores';

/** What a backup lacks although it was made. */
export interface Gaps {
  unread: readonly Member[];
  cut: readonly Member[];
  /** Photos and attachments that are missing or only on the web. */
  lostFiles: number;
  /** Records with values that this phone's key did not open. */
  sealedRecords: number;
}

/** Returns what the backup lacks, except stores that were `withheld` on purpose. */
export const gapsOf = (data: BackupData, lostFiles = 0, withheld: readonly Member[] = []): Gaps => ({
  unread: (data.unread ?? []).filter((member) => !withheld.includes(member)),
  cut: data.cut ?? [],
  lostFiles,
  sealedRecords: MEMBERS.flatMap((member) => listOf(data, member)).filter((record) =>
    Object.values(record).some(isEncrypted),
  ).length,
});

/** Returns a text to append to a message, with a line for each kind of gap; empty if there is none. */
export function gapsText({ unread, cut, lostFiles, sealedRecords }: Gaps): string {
  const lines = [
    unread.length > 0 && `未能备份：${unread.map((member) => STORES[member].label).join('、')}`,
    ...cut.map((member) => `${STORES[member].label}只备份了最新的部分，更早的仍在服务器上`),
    lostFiles > 0 && `${lostFiles} 个照片或附件未能备份`,
    sealedRecords > 0 && `${sealedRecords} 条记录的加密内容无法读取`,
  ].filter(Boolean);
  return lines.length > 0 ? `\n\n${lines.join('\n')}` : '';
}

/** Returns the text about the photos and attachments that a JSON backup doesn't contain. */
export async function filesApartText(data: BackupData): Promise<string> {
  const attachments = await STORES.customerFiles.read(data).catch(() => []);
  const whole: BackupData = { ...data, customerFiles: recordsIn(attachments) };
  const files = new Set(
    MEMBERS.flatMap((member) => listOf(whole, member).flatMap((record) => addressesOf(member, record)))
      .map(({ address }) => address)
      .filter(isFile),
  );
  return files.size > 0 ? `\n\n${files.size} 个照片或附件不在此文件中，请另用「导出ZIP（含照片）」备份` : '';
}

/** Returns the text about files that a restore has skipped. */
export const skippedFilesText = (count: number): string =>
  count > 0 ? `\n\n${count} 个照片或附件未能还原` : '';

export const notInCalendarText = (count: number): string =>
  count > 0 ? `\n\n${count} 个跟进和预约没有写入系统日历，可在「预约提醒」中长按同步` : '';
