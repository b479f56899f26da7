import { jsonList } from '@/core/storage/jsonEntry';
import { isStorageFull } from '@/records/base/storageFull';

import type { PhotoRecord } from './record';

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

const saying = <Result>(write: Promise<Result>): Promise<Result> =>
  write.catch((error: unknown) => {
    if (!isStorageFull(error)) throw error;
    throw new Error('存储空间不足，请删除部分拍照记录或导出数据后清理浏览器缓存');
  });

/** Replaces the whole list: for restored backups. Whoever changes single records does it by id. */
export const savePhotoRecords = (records: readonly PhotoRecord[]): Promise<void> =>
  saying(stored.write([...records]));

/** The offline edition signs no photo. Those of an account may still wait for the backend; the pictures stay. */
export async function removeUnsignedPhotoRecords(): Promise<void> {
  await stored.change((list) => (list.length > 0 ? list.filter((record) => record?.userId) : list));
}

export const findOnPhone = async (id: string): Promise<PhotoRecord | undefined> =>
  (await getLocalPhotoRecordsOnly()).find((record) => record.id === id);

export async function addOnPhone(record: PhotoRecord): Promise<void> {
  await saying(stored.change((list) => [record, ...list.filter(({ id }) => id !== record.id)]));
}

/** Does nothing to a record that has been deleted meanwhile. */
export async function patchOnPhone(id: string, changes: Partial<PhotoRecord>): Promise<void> {
  const patched = (list: PhotoRecord[]) =>
    list.map((record) => (record.id === id ? { ...record, ...changes } : record));
  await saying(stored.change((list) => (list.some((record) => record.id === id) ? patched(list) : list)));
}

export async function removeOnPhone(ids: readonly string[]): Promise<PhotoRecord[]> {
  const removed: PhotoRecord[] = [];
  await stored.change((list) => {
    const isGoing = ({ id }: PhotoRecord) => ids.includes(id);
    removed.push(...list.filter(isGoing));
    return removed.length > 0 ? list.filter((record) => !isGoing(record)) : list;
  });
  return removed;
}
