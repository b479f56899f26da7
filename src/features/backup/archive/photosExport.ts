import { writeJsonTo } from '@/core/exchange/chunked/json';
import { shareFile } from '@/core/exchange/fileSharing';
import { writeZip } from '@/core/exchange/zip';
import { todayKey } from '@/core/lib/dateKeys';
import { documentFolder, listFolder, removeFile } from '@/platform/fileSystem';
import { type Fields, firstTruthy } from '@/records/base/fields';
import { withMarkedPictures } from '@/records/customers';

import { FORMAT_VERSION, listOf } from '../data/backupData';
import { type Gaps, gapsOf } from '../data/gaps';
import { logErrors } from '../failures';
import { ZIP_TYPE } from '../fileNames';
import { buildPhotoManifest, PHOTO_MANIFEST_NAME, type PhotoManifest } from './manifest';
import { PHOTOS } from './names';
import { FilePacker, type OnProgress, progressReporter } from './packing';
import { allPhotoItemsOf, buildPhotoPathMapping, readPhotoOwners } from './photoItems';

/** The photos without the records, with a manifest that tells whose they are. */

export function customerNames(customers: readonly Fields[]): (id: string) => string | undefined {
  const byId = new Map(customers.map((customer) => [String(customer.id), customer]));
  return (id) =>
    firstTruthy(byId.get(id) ?? {}, 'shop_sign_name', 'company_name', 'name', 'contact_name') as string;
}

/** Returns the photo records by picture address. Of several with the same picture, the first one counts. */
const recordsByPicture = (records: readonly Fields[]) =>
  new Map(
    records
      .flatMap((record) => [record.photoUri, record.remoteUri].map((uri) => [uri, record] as const))
      .reverse(),
  );

const NAME = '客户照片备份_';

/**
 * Deletes earlier archives: they have been shared, the user can't reach them here, and each is as large as all
 * photos together.
 */
async function removeEarlier(): Promise<void> {
  for (const name of await listFolder(documentFolder))
    if (name.startsWith(NAME)) await removeFile(documentFolder + name).catch(() => undefined);
}

async function writePhotoArchive(onProgress?: OnProgress): Promise<{ uri: string; gaps: Gaps }> {
  const report = progressReporter(onProgress);
  report(10, '正在收集照片...');
  const data = await readPhotoOwners(['photoRecords'], { isMarked: true });
  const items = allPhotoItemsOf(data);
  const names = buildPhotoPathMapping(items);
  const records = recordsByPicture(listOf(data, 'photoRecords'));
  const entries = buildPhotoManifest(items, {
    zipNameOf: ({ path }, number) => names.get(path) ?? `photo_${number}.jpg`,
    customerNameOf: customerNames(listOf(data, 'customers')),
    recordOf: (path) => records.get(path),
  });

  report(20, `找到 ${items.length} 张照片，开始处理...`);
  await removeEarlier();
  const uri = `${documentFolder}${NAME}${todayKey()}.zip`;
  let stored = 0;
  await writeZip(uri, async (zip) => {
    await zip.add(PHOTOS);
    const packer = new FilePacker(zip, (...lost) => console.warn('Failed to add photo to zip:', ...lost));
    for (const [path, name] of names) {
      if ((await packer.add(PHOTOS + name, path)) !== 'stored') continue;
      stored++;
      report(20 + Math.floor((stored / items.length) * 60), `正在处理照片 (${stored}/${items.length})...`);
    }
    if (stored === 0) throw new Error('没有可导出的照片');
    const manifest: PhotoManifest = {
      version: FORMAT_VERSION,
      exportedAt: new Date().toISOString(),
      entries,
    };
    await zip.add(PHOTO_MANIFEST_NAME, (put) =>
      writeJsonTo(put, manifest, { isIndented: true, fill: withMarkedPictures }),
    );
    report(85, '正在生成 ZIP 文件...');
    report(95, '正在保存文件...');
  });
  report(100, '导出完成！');
  return { uri, gaps: gapsOf({ unread: data.unread }, names.size - stored) };
}

/** Exports the photos and returns the archive's address. Offered to screens; none calls it. */
export const exportPhotosOnly = async (onProgress?: OnProgress): Promise<string> =>
  (await writePhotoArchive(onProgress)).uri;

/** Exports and shares the photos. Returns what the archive lacks. */
export const exportPhotosOnlyAndShare = (onProgress?: OnProgress): Promise<Gaps> =>
  logErrors('Export photos only failed:', async () => {
    const { uri, gaps } = await writePhotoArchive(onProgress);
    await shareFile(uri, { mimeType: ZIP_TYPE, dialogTitle: '导出 CRM 照片' });
    return gaps;
  });
