import { makeId } from '@/core/lib/ids';
import { getAppMode } from '@/core/session/connectionMode';
import { lastAnswer } from '@/records/base/answers/lastAnswers';
import type { CustomerFields } from '@/records/base/types';
import { pendingCustomers, placeOrder, readLocalCustomersRaw } from '@/records/customers';
import { type Part, presentId, registerPart } from '@/records/queue';

import { listNetPhotos, type NetPhoto, PHOTO_QUESTION, postPhoto } from './onBackend';
import { findOnPhone, patchOnPhone, readOfEdition } from './onPhone';
import { boundNameOf, type PhotoRecord } from './record';
import { inPhotoTurn } from './uploads';
import { isOwnPhoto } from './whose';

type CustomerId = string | number;

export const BINDING_PART = 'photoBinding';

const photoOf = ({ data }: Part): string => String(data.photoId);

async function bindingsIn(read: typeof pendingCustomers.list) {
  return (await read()).flatMap(({ id, parts, refused }) =>
    parts
      .filter(({ kind, isUndone }) => kind === BINDING_PART && !isUndone)
      .map((part) => ({ customerId: presentId(id), part, isRefused: refused !== undefined })),
  );
}

const waitingBindings = async (read = pendingCustomers.list) =>
  (await bindingsIn(read)).filter(({ isRefused }) => !isRefused);

const waitingOf = async (photoId: string, read = pendingCustomers.list) =>
  (await waitingBindings(read)).filter(({ part }) => photoOf(part) === photoId);

/** The photos whose binding waits for the backend, or for its user. */
export const photosWithWaitingBinding = async (): Promise<ReadonlySet<string>> =>
  new Set((await bindingsIn(pendingCustomers.list)).map(({ part }) => photoOf(part)));

/**
 * They give way to a newer one, or to the end of the photo: whoever's they are, and also with a refused customer, who may
 * be tried again.
 */
export const dropWaitingBindings = (...photoIds: string[]): Promise<void> =>
  pendingCustomers.changeParts((part) =>
    part.kind === BINDING_PART && photoIds.includes(photoOf(part)) ? [] : part,
  );

/** As the user made them: bindings that wait count. */
export async function withWaitingBindings(records: readonly PhotoRecord[]): Promise<PhotoRecord[]> {
  const waiting = new Map(
    (await waitingBindings()).map(({ customerId, part }) => [
      photoOf(part),
      { boundCustomerId: customerId, boundCustomerName: part.data.name as string },
    ]),
  );
  return records.map((record) => ({ ...record, ...waiting.get(record.id) }));
}

/** Of a draft that is being completed, for the save that does it: as far as the phone knows its photos. */
export async function bindingsOfDraft(draftId: string, customer: CustomerFields): Promise<Part[]> {
  const answered = (await getAppMode()) === 'offline' ? [] : (lastAnswer<NetPhoto[]>(PHOTO_QUESTION) ?? []);
  const customers = new Map<string, unknown>([
    ...(await readOfEdition()).map(({ id, boundCustomerId }) => [id, boundCustomerId] as const),
    ...answered.map(({ id, customerId }) => [id, customerId] as const),
    ...(await waitingBindings()).map(({ customerId, part }) => [photoOf(part), customerId] as const),
  ]);
  const own = [...customers].filter(([, customerId]) => customerId === draftId);
  return own.map(([photoId]) => bindingPart(photoId, boundNameOf(customer)));
}

async function nameOf(customerId: CustomerId): Promise<string> {
  try {
    return boundNameOf((await readLocalCustomersRaw()).find(({ id }) => String(id) === String(customerId)));
  } catch {
    return '';
  }
}

/** Its binding goes up with it, when the account that took it is back. */
const waitsForItsAccount = async (photo: PhotoRecord): Promise<boolean> =>
  !(await isOwnPhoto(photo)) && !(await listNetPhotos(true)).some(({ id }) => id === photo.id);

async function bindOnBackend(photo: PhotoRecord | undefined, photoId: string, id: CustomerId, name: string) {
  if (photo && (await waitsForItsAccount(photo))) return;
  await postPhoto(photoId, {
    customerId: id || null,
    customerName: name || null,
    latitude: photo?.latitude ?? undefined,
    longitude: photo?.longitude ?? undefined,
    address: photo?.address || undefined,
    timestamp: photo?.timestamp || undefined,
  });
}

/** Without a new name the old one stays. */
const bindOnPhone = (photoId: string, boundCustomerId: CustomerId, name: string): Promise<void> =>
  patchOnPhone(photoId, { boundCustomerId, ...(name && { boundCustomerName: name }) });

/** To be saved with the customer that the photo is bound to. */
export const bindingPart = (photoId: string, name: string): Part => ({
  kind: BINDING_PART,
  key: makeId('binding', 9),
  data: { photoId, name },
});

registerPart(BINDING_PART, {
  async send({ id, part, check }) {
    const [photoId, name] = [photoOf(part), String(part.data.name ?? '')];
    await inPhotoTurn(photoId, async () => {
      await check();
      // Also what a full phone could not store.
      const waiting = await waitingOf(photoId, pendingCustomers.listToSend);
      // The photo may have been bound elsewhere or deleted while this waited for its turn.
      if (waiting.at(-1)?.part.key !== part.key) return;
      await bindOnBackend(await findOnPhone(photoId), photoId, id, name);
      await bindOnPhone(photoId, id, name).catch((error: unknown) =>
        console.warn('[photoStorage] 本机记录未能更新:', error),
      );
      for (const { part: older } of waiting.slice(0, -1)) await pendingCustomers.undo(older.key);
    });
  },
  undo: async () => undefined,
  async onPhone(customerId, part) {
    const photo = await findOnPhone(photoOf(part));
    if (!photo) throw new Error('未找到拍照记录');
    await bindOnPhone(photo.id, customerId, String(part.data.name ?? ''));
  },
});

/**
 * Binds a photo to a customer, or with the empty id to none; fails when that can't be done. What the backend has not
 * answered waits and counts as done.
 */
export async function bindPhoto(
  photoId: string,
  customerId: CustomerId,
  customerName?: string,
): Promise<{ isWaiting: boolean }> {
  const name = customerName || (await nameOf(customerId));
  const id = presentId(String(customerId));
  if ((await getAppMode()) === 'offline') {
    await inPhotoTurn(photoId, async () => {
      if (!(await findOnPhone(photoId))) throw new Error('未找到拍照记录');
      await bindOnPhone(photoId, customerId, name);
    });
    return { isWaiting: false };
  }
  await dropWaitingBindings(photoId);
  if (id) return placeOrder({ id, name, parts: [bindingPart(photoId, name)] });
  await inPhotoTurn(photoId, async () => {
    await bindOnBackend(await findOnPhone(photoId), photoId, id, name);
    await bindOnPhone(photoId, id, name);
  });
  return { isWaiting: false };
}

/** The same for whoever only asks whether it is done. Never fails. */
export const bindCustomerToPhoto = (...asked: Parameters<typeof bindPhoto>): Promise<boolean> =>
  bindPhoto(...asked).then(
    () => true,
    (error: unknown) => {
      console.warn('[photoStorage] 绑定客户失败:', error);
      return false;
    },
  );
