import { inTurn } from '@/core/lib/async';
import { makeId } from '@/core/lib/ids';
import { getAppMode } from '@/core/session/connectionMode';
import { isRefusal, isUnanswered } from '@/records/base/requests';
import { pendingCustomers } from '@/records/customers';
import { type NewSave, registerPart, sendWaiting } from '@/records/queue';

import { dropWaitingBindings, photosWithWaitingBinding } from './binding';
import { deletePicturesOf } from './files';
import { deleteNetPhoto } from './onBackend';
import { findOnPhone, getLocalPhotoRecordsOnly, readWaitingOfOthers, removeOnPhone } from './onPhone';
import { inPhotoTurn, photosToSend } from './uploads';

/**
 * A photo whose picture was never sent goes from the phone at once. The backend may know its record all the same, or be
 * hearing of it just now: that is deleted behind. Of any other photo the backend is asked first.
 */
const DELETION_PART = 'photoDeletion';

/** Whoever sends a deletion sees the photo either still there, or gone. */
const inDeletion = <Result>(work: () => Promise<Result>): Promise<Result> =>
  inTurn('photos leave the phone', work);

registerPart(DELETION_PART, {
  send: ({ id, check }) =>
    inPhotoTurn(id, async () => {
      // A backup has brought it back, or the app had ended before it was gone.
      if (await inDeletion(() => findOnPhone(id))) return;
      // Sent later, a binding would make the photo anew.
      await dropWaitingBindings(id);
      await check();
      await deleteNetPhoto(id);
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

let nextRun: Promise<unknown> | null = null;
/** Not in the run that is under way, which doesn't know of what was just stored. */
function sendSoon(): void {
  nextRun ??= inTurn('send photo deletions', () => {
    nextRun = null;
    return sendWaiting([pendingCustomers]);
  });
}

const noteProblem = (error: unknown): void => console.warn('[photoStorage] 本机照片清理失败:', error);

/** Answers which of the photos need nothing more; what the phone could not note is left to the backend. */
async function deleteUnsent(ids: readonly string[]): Promise<ReadonlySet<string>> {
  if ((await getAppMode()) === 'offline') return new Set();
  const held = (await getLocalPhotoRecordsOnly()).filter(({ id }) => ids.includes(id));
  const unsent = (await photosToSend(held)).map(({ id }) => id);
  const onPhone = new Set(held.map(({ id }) => id));
  const gone = new Set([...(await photosBeingDeleted())].filter((id) => !onPhone.has(id)));
  if (unsent.length === 0) return gone;
  const noted = async () => {
    await pendingCustomers.add(unsent.map(deletionOf));
    return removeOnPhone(unsent);
  };
  const removed = await inDeletion(noted).catch((error: unknown) => {
    console.warn('[photoStorage] 删除未能记下:', error);
    return null;
  });
  if (!removed) return gone;
  await deletePicturesOf(removed);
  await dropWaitingBindings(...unsent).catch(noteProblem);
  sendSoon();
  return new Set([...gone, ...unsent]);
}

const WAITS_FOR_OTHER = '由其他账号拍摄且尚未上传，只能由该账号删除';

/** Fails with the text to show, and then nothing is deleted. */
export async function deletePhotoRecord(id: string): Promise<void> {
  if ((await readWaitingOfOthers()).some((record) => record.id === id))
    throw new Error(`这张照片${WAITS_FOR_OTHER}`);
  if ((await deleteUnsent([id])).has(id)) return;
  await inPhotoTurn(id, async () => {
    if ((await getAppMode()) === 'network') {
      await deleteNetPhoto(id);
      await dropWaitingBindings(id);
    }
    await deletePicturesOf(await removeOnPhone([id]));
  });
}

/** Clears the phone of all of them, then fails when the backend did not delete some, or some wait for others. */
export async function deletePhotoRecords(wanted: readonly string[]): Promise<void> {
  const staying = new Set((await readWaitingOfOthers()).map(({ id }) => id));
  const own = wanted.filter((id) => !staying.has(id));
  const gone = await deleteUnsent(own);
  const ids = own.filter((id) => !gone.has(id));
  // Sent later, a binding would make the photo anew.
  const bound = await photosWithWaitingBinding().catch(() => new Set(ids));
  const held = (await getLocalPhotoRecordsOnly()).map(({ id }) => id).filter((id) => ids.includes(id));
  await dropWaitingBindings(...held).catch(noteProblem);
  // Before the backend is asked: whoever is sending one of them looks whether it is still there.
  await removeOnPhone(ids).then(deletePicturesOf).catch(noteProblem);
  const refusals: Error[] = [];
  if ((await getAppMode()) === 'network') {
    for (const id of ids) {
      const last = refusals.at(-1);
      const remove = async () => {
        // On a silent line the next request would take as long again.
        if (isUnanswered(last)) throw last;
        await inPhotoTurn(id, () => deleteNetPhoto(id));
      };
      const failure = await remove().catch((error: Error) => error);
      if (failure) refusals.push(failure);
      // Of a photo that has to stay there, it stays too.
      if (!isRefusal(failure) && bound.has(id)) await dropWaitingBindings(id).catch(noteProblem);
    }
  }
  if (refusals.length > 0)
    throw new Error(`有 ${refusals.length} 条在服务器上删除失败：${refusals[0]!.message}`);
  if (own.length < wanted.length) throw new Error(`有 ${wanted.length - own.length} 条${WAITS_FOR_OTHER}`);
}
