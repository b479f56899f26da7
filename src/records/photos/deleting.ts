import { inTurn } from '@/core/lib/async';
import { makeId } from '@/core/lib/ids';
import { getAppMode } from '@/core/session/connectionMode';
import { isRefusal, isUnanswered } from '@/records/base/requests';
import { pendingCustomers } from '@/records/customers';
import { type NewSave, registerPart, sendWaiting } from '@/records/queue';

import { dropWaitingBindings } from './binding';
import { deletePicturesOf } from './files';
import { deleteNetPhoto } from './onBackend';
import { findOnPhone, getLocalPhotoRecordsOnly, readWaitingOfOthers, removeOnPhone } from './onPhone';
import { inPhotoTurn, photosToSend } from './uploads';

/**
 * A photo whose picture was never sent goes from the phone at once. The backend may know its record all the same, or be
 * hearing of it just now: that is deleted behind. Of any other photo the backend is asked first.
 */
const DELETION_PART = 'photoDeletion';

/** A binding that still waits would make the photo anew, without its picture. */
async function deleteOnBackend(id: string): Promise<void> {
  await deleteNetPhoto(id);
  await dropWaitingBindings(id);
}

/** A run that sends a deletion between its two writes would find the photo still on the phone, and forget it. */
const inDeletion = <Result>(work: () => Promise<Result>): Promise<Result> =>
  inTurn('photos leave the phone', work);

registerPart(DELETION_PART, {
  send: ({ id, check }) =>
    inPhotoTurn(id, async () => {
      // A backup has brought the photo back, or the app had ended before it was gone: its user sees it, so it stays.
      if (await inDeletion(() => findOnPhone(id))) return;
      await check();
      await deleteOnBackend(id);
    }),
});

/** Photos that are gone from this phone, while the backend still answers them: also when it refuses to delete them. */
export async function photosBeingDeleted(): Promise<ReadonlySet<string>> {
  const saves = await pendingCustomers.list(({ parts }) => parts.some(({ kind }) => kind === DELETION_PART));
  return new Set(saves.map(({ id }) => id));
}

const deletionOf = (id: string): NewSave => ({
  id,
  name: '拍照记录',
  time: new Date().toISOString(),
  parts: [{ kind: DELETION_PART, key: makeId('deletion', 9), data: {} }],
});

const noteProblem = (error: unknown): void => console.warn('[photoStorage] 本机照片清理失败:', error);

/** Answers which of the photos are gone with that; a deletion that a full phone cannot note is left to the backend. */
async function deleteUnsent(ids: readonly string[]): Promise<readonly string[]> {
  if ((await getAppMode()) === 'offline') return [];
  const unsent = (await photosToSend(await getLocalPhotoRecordsOnly()))
    .map(({ id }) => id)
    .filter((id) => ids.includes(id));
  if (unsent.length === 0) return [];
  try {
    const noted = async () => {
      await pendingCustomers.add(unsent.map(deletionOf));
      return removeOnPhone(unsent);
    };
    await deletePicturesOf(await inDeletion(noted));
  } catch (error) {
    noteProblem(error);
    return [];
  }
  void sendWaiting([pendingCustomers]);
  return unsent;
}

const WAITS_FOR_OTHER = '由其他账号拍摄且尚未上传，只能由该账号删除';

/** Fails with the text to show, and then nothing is deleted. */
export async function deletePhotoRecord(id: string): Promise<void> {
  if ((await readWaitingOfOthers()).some((record) => record.id === id))
    throw new Error(`这张照片${WAITS_FOR_OTHER}`);
  if ((await deleteUnsent([id])).length > 0) return;
  await inPhotoTurn(id, async () => {
    if ((await getAppMode()) === 'network') await deleteOnBackend(id);
    await deletePicturesOf(await removeOnPhone([id]));
  });
}

/** Clears the phone of all of them, then fails when the backend did not delete some, or some wait for others. */
export async function deletePhotoRecords(wanted: readonly string[]): Promise<void> {
  const staying = (await readWaitingOfOthers()).map(({ id }) => id);
  const own = wanted.filter((id) => !staying.includes(id));
  const gone = await deleteUnsent(own);
  const ids = own.filter((id) => !gone.includes(id));
  // Before the backend is asked: an upload that is under way then finds the photo gone, and doesn't report it anew.
  await removeOnPhone(ids).then(deletePicturesOf).catch(noteProblem);
  const failures: Error[] = [];
  for (const id of (await getAppMode()) === 'offline' ? [] : ids) {
    try {
      // On a silent line each further request would take as long again.
      if (isUnanswered(failures.at(-1))) throw failures.at(-1);
      await inPhotoTurn(id, () => deleteOnBackend(id));
    } catch (error) {
      failures.push(error as Error);
      // Its deletion may have arrived unheard. A photo that the backend refuses to delete stays bound.
      if (!isRefusal(error)) await dropWaitingBindings(id).catch(noteProblem);
    }
  }
  if (failures.length > 0)
    throw new Error(`有 ${failures.length} 条在服务器上删除失败：${failures[0]!.message}`);
  if (own.length < wanted.length) throw new Error(`有 ${wanted.length - own.length} 条${WAITS_FOR_OTHER}`);
}
