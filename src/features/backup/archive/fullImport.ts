import { readZip, type ZipEntry } from '@/core/exchange/zip';
import type { Fields } from '@/records/base/fields';

import { countOf } from '../data/backupData';
import { prepareEventRestore } from '../data/restoredEvents';
import { checkedExportData, INVALID_DATA } from '../data/check';
import { addFromExport, checkMerge, relinkMissingFiles, replaceByExport } from '../data/importing';
import { importFromFile } from '../data/jsonExport';
import { type ImportStats, statsOf } from '../data/rules';
import { errorText, logErrors } from '../failures';
import { recordImport } from '../logs/operations';
import { remapPhotoPaths, withoutPictures } from './entryLinks';
import { DATA_ENTRY } from './fullExport';
import { FILES, PHOTOS } from './names';
import { entryNamed, filesUnder, jsonOf, restoreFiles } from './unpacking';

interface ArchiveImport extends ImportStats {
  /** Photos and attachments that were damaged or could not be written. */
  skippedFiles: number;
  /** Future appointments without a calendar event. */
  notInCalendar: number;
}

async function dataOf(
  entries: readonly ZipEntry[],
  whenMissing: string,
  as?: (record: unknown) => unknown,
): Promise<unknown> {
  const entry = entryNamed(entries, DATA_ENTRY);
  if (!entry) throw new Error(whenMissing);
  return jsonOf(entry, as);
}

/** Reads `data.json` without importing anything. */
export const readExportDataFromZip = (uri: string): Promise<Fields> =>
  readZip(uri, async (entries) => {
    const data = (await dataOf(
      entries,
      '备份文件里没有 data.json，可能不是本应用导出的备份',
    )) as Fields | null;
    if (!data?.customers && !data?.version) throw new Error('备份数据格式无法识别');
    return data;
  });

/** Checks the records, then restores their files and returns the records with the new addresses. */
const unpack = (uri: string, mode: string) =>
  readZip(uri, async (entries) => {
    const files = filesUnder(entries, PHOTOS, FILES);
    const readData = async (there: { has(entry: string): boolean }) =>
      checkedExportData(await dataOf(entries, INVALID_DATA, withoutPictures(there)));
    let data = await readData(new Set(files.map(({ name }) => name)));
    if (mode === 'merge') await checkMerge(data);
    const { addresses, skipped } = await restoreFiles(files, '[importFromZIP]');
    // If a file is damaged, its picture may still be in the record.
    if (skipped > 0) data = await readData(addresses);
    const restored = remapPhotoPaths(data, addresses);
    if (mode !== 'overwrite') await relinkMissingFiles(data, restored);
    return { data: restored, skippedFiles: skipped };
  });

/** Imports a full backup. Any mode other than "overwrite" and "merge" only adds records. */
export async function importFromZIP(uri: string, mode = 'overwrite'): Promise<ArchiveImport> {
  try {
    const { data, skippedFiles } = await unpack(uri, mode);
    const restoreEvents = await prepareEventRestore();
    const customers = countOf(data, 'customers');
    const stats =
      mode === 'overwrite'
        ? await replaceByExport(data).then(() => statsOf(customers, customers))
        : await addFromExport(data, mode === 'merge' ? mode : 'append');
    await recordImport('ZIP', mode, countOf(data, 'customers', 'visits'), true);
    return { ...stats, skippedFiles, notInCalendar: await restoreEvents(data) };
  } catch (error) {
    console.error('Import ZIP failed:', error);
    await recordImport('ZIP', mode, 0, false, `导入失败: ${errorText(error)}`);
    throw error;
  }
}

/** Overwrites with an archive or a JSON export, as the address ends. Offered to screens; none calls it. */
export const importFileAuto = (uri: string): Promise<void> =>
  logErrors('Import failed:', async () => {
    if (uri.endsWith('.zip')) await importFromZIP(uri);
    else if (uri.endsWith('.json')) await importFromFile(uri);
    else throw new Error('Unsupported file format');
  });
