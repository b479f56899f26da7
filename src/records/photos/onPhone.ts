import { currentAccount, OFFLINE } from '@/core/session/account';
import { jsonList } from '@/core/storage/jsonEntry';
import { isStorageFull } from '@/platform/shared/storageFull';

import { isUnsent, type PhotoRecord } from './record';
import { isOfAccount, whoseTest } from './whose';

/**
 * The phone's list of photos, newest first. Each change is applied by id to the list as stored at that moment.
 */
const stored = jsonList<PhotoRecord>('photo_records', { asideKey: 'photo_records_unreadable' });

/** Reads for display: returns an empty list when it can't be read. */
export const getLocalPhotoRecordsOnly = (): Promise<PhotoRecord[]> =>
  stored.readStrict().catch((error: unknown) => {
    console.warn('[photoStorage] 拍照记录读取失败:', error);
    return [];
  });

/** Throws when the list can't be read. */
export const readOnPhone = stored.readStrict;

/** Like `readOnPhone`, but leaves out photos of the other edition. */
export async function readPhotoRecordsOnPhone(): Promise<PhotoRecord[]> {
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

/**
 * Returns photos that a colleague took with this phone and still has to upload. Nobody else may delete them.
 */
export async function readWaitingOfOthers(): Promise<PhotoRecord[]> {
  const whose = await whoseTest();
  return (await getLocalPhotoRecordsOnly()).filter((record) => isWaitingOfOthers(record, whose));
}

/**
 * Changes the list for restored and merged backups. Photos of the other edition, and those that a colleague
 * still has to upload, stay as they are. Photos added offline belong to the offline edition, whoever took them.
 */
export async function changePhotoRecords(
  change: (records: readonly PhotoRecord[]) => readonly PhotoRecord[],
): Promise<void> {
  const [whose, account] = [await whoseTest(), await currentAccount()];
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

/** Removes the records only, not the pictures. */
export async function removeOfflinePhotoRecords(): Promise<void> {
  await stored.change((list) => list.filter(isOfAccount));
}

export const findOnPhone = async (id: string): Promise<PhotoRecord | undefined> =>
  (await getLocalPhotoRecordsOnly()).find((record) => record.id === id);

export async function addOnPhone(record: PhotoRecord): Promise<void> {
  await saying(stored.change((list) => [record, ...list.filter(({ id }) => id !== record.id)]));
}

/** Changes a record, unless it was deleted meanwhile. */
export async function patchOnPhone(id: string, changes: Partial<PhotoRecord>): Promise<void> {
  const patched = (record: PhotoRecord) => (record.id === id ? { ...record, ...changes } : record);
  await saying(stored.change((list) => list.map(patched)));
}

/**
 * Removes records of this edition only: a restored backup may have given photos of both editions the same id.
 */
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
