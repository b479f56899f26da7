import { OFFLINE, presentAccount } from '@/core/session/account';
import { jsonList } from '@/core/storage/jsonEntry';
import { isStorageFull } from '@/records/base/storageFull';

import { isLocalUri, type PhotoRecord } from './record';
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

/** Those of other accounts whose picture is on this phone alone: only who took them may give them up. */
export async function readWaitingOfOthers(): Promise<PhotoRecord[]> {
  const whose = await whoseTest();
  return (await getLocalPhotoRecordsOnly()).filter((record) => isWaitingOfOthers(record, whose));
}

const isWaitingOfOthers = (record: PhotoRecord, whose: Awaited<ReturnType<typeof whoseTest>>) =>
  whose(record) === 'others' && !record.uploaded && isLocalUri(record.photoUri);

/**
 * For restores and merges of backups. The other edition's photos stay, and what waits for other accounts. What is added
 * offline becomes the offline edition's, whoever took it. Single records change by id.
 */
export async function changePhotoRecords(
  change: (records: readonly PhotoRecord[]) => readonly PhotoRecord[],
): Promise<void> {
  const [whose, account] = [await whoseTest(), await presentAccount()];
  const restored = (present: PhotoRecord[]): PhotoRecord[] => {
    const records = change(present.filter((record) => whose(record) !== 'elsewhere'));
    const known = new Set(present.map(({ id }) => id));
    const given = new Set(records.map((record) => record?.id));
    const staying = present.filter(
      (record) =>
        whose(record) === 'elsewhere' || (isWaitingOfOthers(record, whose) && !given.has(record.id)),
    );
    const taken = new Set(staying.map(({ id }) => id));
    const isNewOffline = ({ id }: PhotoRecord) => account === OFFLINE && !known.has(id);
    return [
      ...records
        .filter((record) => !taken.has(record?.id))
        .map((record) => (isNewOffline(record) ? { ...record, account } : record)),
      ...staying,
    ];
  };
  await saying(stored.change(restored));
}

export const savePhotoRecords = (records: readonly PhotoRecord[]): Promise<void> =>
  changePhotoRecords(() => records);

/** Those of an account may still wait for the backend; the pictures stay. */
export async function removeOfflinePhotoRecords(): Promise<void> {
  await stored.change((list) => (list.length > 0 ? list.filter(isOfAccount) : list));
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

/** Not those of the other edition, also where the backend has one with the same id. */
export async function removeOnPhone(ids: readonly string[]): Promise<PhotoRecord[]> {
  const whose = await whoseTest();
  const removed: PhotoRecord[] = [];
  await stored.change((list) => {
    const isGoing = (record: PhotoRecord) => ids.includes(record.id) && whose(record) !== 'elsewhere';
    removed.push(...list.filter(isGoing));
    return removed.length > 0 ? list.filter((record) => !isGoing(record)) : list;
  });
  return removed;
}
