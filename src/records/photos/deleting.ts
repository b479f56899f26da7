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
 * Deletes photos. One whose picture was never uploaded is deleted from the phone at once; a deletion is queued
 * for it too, since the backend may already know its record. Any other single photo is deleted on the backend
 * first.
 */
const DELETION_PART = 'photoDeletion';

/** Deletes a photo, and drops its waiting bindings: these would create it again, without its picture. */
async function deleteOnBackend(id: string): Promise<void> {
  await deleteNetPhoto(id);
  await dropWaitingBindings(id);
}

/**
 * Runs one deletion at a time. If it were sent before the photo is removed from the phone, the photo would be
 * found there and the deletion dropped.
 */
const inDeletion = <Result>(work: () => Promise<Result>): Promise<Result> => inTurn('photo deletion', work);

registerPart(DELETION_PART, {
  send: ({ id, check }) =>
    inPhotoTurn(id, async () => {
      // The photo is visible again, restored from a backup or because the app was closed before it was removed.
      // Keep it.
      if (await inDeletion(() => findOnPhone(id))) return;
      await check();
      await deleteOnBackend(id);
    }),
});

/**
 * Returns the photos that were deleted on this phone but may still be in the backend's answers, even when it
 * refuses to delete them.
 */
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

/**
 * Returns the photos that were deleted. If the phone is too full to queue a deletion, the photo is left to the
 * caller, which asks the backend.
 */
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

/** Throws an error with the text to show; nothing is deleted then. */
export async function deletePhotoRecord(id: string): Promise<void> {
  if ((await readWaitingOfOthers()).some((record) => record.id === id))
    throw new Error(`这张照片${WAITS_FOR_OTHER}`);
  if ((await deleteUnsent([id])).length > 0) return;
  await inPhotoTurn(id, async () => {
    if ((await getAppMode()) === 'network') await deleteOnBackend(id);
    await deletePicturesOf(await removeOnPhone([id]));
  });
}

/**
 * Deletes photos from the phone, then from the backend. Throws when the backend didn't delete some of them, or
 * when some still have to be uploaded by a colleague.
 */
export async function deletePhotoRecords(wanted: readonly string[]): Promise<void> {
  const staying = (await readWaitingOfOthers()).map(({ id }) => id);
  const own = wanted.filter((id) => !staying.includes(id));
  const gone = await deleteUnsent(own);
  const ids = own.filter((id) => !gone.includes(id));
  // Before asking the backend, so that an upload in progress finds the photo gone and doesn't create it there
  // again.
  await removeOnPhone(ids).then(deletePicturesOf).catch(noteProblem);
  const failures: Error[] = [];
  for (const id of (await getAppMode()) === 'offline' ? [] : ids) {
    try {
      // If the backend doesn't respond, each further request would also run into the timeout.
      if (isUnanswered(failures.at(-1))) throw failures.at(-1);
      await inPhotoTurn(id, () => deleteOnBackend(id));
    } catch (error) {
      failures.push(error as Error);
      // The backend may have deleted the photo although no answer arrived. If it refused, the photo keeps its
      // binding.
      if (!isRefusal(error)) await dropWaitingBindings(id).catch(noteProblem);
    }
  }
  if (failures.length > 0)
    throw new Error(`有 ${failures.length} 条在服务器上删除失败：${failures[0]!.message}`);
  if (own.length < wanted.length) throw new Error(`有 ${wanted.length - own.length} 条${WAITS_FOR_OTHER}`);
}
