import { OFFLINE, presentAccount } from '@/core/session/account';
import { jsonList } from '@/core/storage/jsonEntry';
import { isStorageFull } from '@/platform/shared/storageFull';

import { isUnsent, type PhotoRecord } from './record';
import { isOfAccount, whoseTest } from './whose';

/** The phone's own list, newest first. Each change is made by id on what is stored at that moment. */
const stored = jsonList<PhotoRecord>('photo_records', { asideKey: 'photo_records_unreadable' });

/** For display: empty when it cannot be read. */
export const getLocalPhotoRecordsOnly = (): Promise<PhotoRecord[]> =>
  stored.readStrict().catch((error: unknown) => {
    console.warn('[photoStorage] 拍照记录读取失败:', error);
    return [];
  });

/** Strictly: an unreadable list is an error. */
export const readOnPhone = stored.readStrict;

/** Without those of the other edition. */
export async function readOfEdition(): Promise<PhotoRecord[]> {
  const whose = await whoseTest();
  return (await readOnPhone()).filter((record) => whose(record) !== 'elsewhere');
}

const saying = <Result>(write: Promise<Result>): Promise<Result> =>
  write.catch((error: unknown) => {
    if (!isStorageFull(error)) throw error;
    throw new Error('存储空间不足，请删除部分拍照记录或导出数据后清理浏览器缓存', { cause: error });
  });

const isWaitingOfOthers = (record: PhotoRecord, whose: Awaited<ReturnType<typeof whoseTest>>) =>
  whose(record) === 'others' && isUnsent(record);

/** A colleague who shares the phone still has to send these: nobody else may delete them. */
export async function readWaitingOfOthers(): Promise<PhotoRecord[]> {
  const whose = await whoseTest();
  return (await getLocalPhotoRecordsOnly()).filter((record) => isWaitingOfOthers(record, whose));
}

/**
 * For restores and merges of backups, which leave alone what a colleague still has to send, and the other edition's photos.
 * What is added offline becomes the offline edition's, whoever took it. Single records change by id.
 */
export async function changePhotoRecords(
  change: (records: readonly PhotoRecord[]) => readonly PhotoRecord[],
): Promise<void> {
  const [whose, account] = [await whoseTest(), await presentAccount()];
  const isStaying = (record: PhotoRecord) =>
    whose(record) === 'elsewhere' || isWaitingOfOthers(record, whose);
  const restored = (present: PhotoRecord[]): PhotoRecord[] => {
    const staying = present.filter(isStaying);
    const taken = new Set(staying.map(({ id }) => id));
    const known = new Set(present.map(({ id }) => id));
    const isNewOffline = ({ id }: PhotoRecord) => account === OFFLINE && !known.has(id);
    const records = change(present.filter((record) => !isStaying(record)))
      .filter(({ id }) => !taken.has(id))
      .map((record) => (isNewOffline(record) ? { ...record, account } : record));
    return [...records, ...staying];
  };
  await saying(stored.change(restored));
}

export const savePhotoRecords = (records: readonly PhotoRecord[]): Promise<void> =>
  changePhotoRecords(() => records);

/** The pictures stay. */
export async function removeOfflinePhotoRecords(): Promise<void> {
  await stored.change((list) => list.filter(isOfAccount));
}

export const findOnPhone = async (id: string): Promise<PhotoRecord | undefined> =>
  (await getLocalPhotoRecordsOnly()).find((record) => record.id === id);

export async function addOnPhone(record: PhotoRecord): Promise<void> {
  await saying(stored.change((list) => [record, ...list.filter(({ id }) => id !== record.id)]));
}

/** A record that has been deleted meanwhile stays deleted. */
export async function patchOnPhone(id: string, changes: Partial<PhotoRecord>): Promise<void> {
  const patched = (record: PhotoRecord) => (record.id === id ? { ...record, ...changes } : record);
  await saying(stored.change((list) => list.map(patched)));
}

/** A restored backup may have given both editions a photo with the same id: the other one's stays. */
export async function removeOnPhone(ids: readonly string[]): Promise<PhotoRecord[]> {
  const whose = await whoseTest();
  const isGoing = (record: PhotoRecord) => ids.includes(record.id) && whose(record) !== 'elsewhere';
  let removed: PhotoRecord[] = [];
  await stored.change((list) => {
    removed = list.filter(isGoing);
    return list.filter((record) => !isGoing(record));
  });
  return removed;
}
