import { makeId } from '@/core/lib/ids';
import { getAppMode } from '@/core/session/connectionMode';
import { lastAnswer } from '@/records/base/answers/lastAnswers';
import type { CustomerFields } from '@/records/base/types';
import { pendingCustomers, readLocalCustomersRaw, submitCustomerSave } from '@/records/customers';
import { type Part, presentId, registerPart } from '@/records/queue';

import { listNetPhotos, type NetPhoto, PHOTO_LIST, postPhoto } from './onBackend';
import { findOnPhone, patchOnPhone, readPhotoRecordsOnPhone } from './onPhone';
import { boundNameOf, type PhotoRecord } from './record';
import { inPhotoTurn } from './uploads';
import { isOwnPhoto } from './whose';

type CustomerId = string | number;

export const BINDING_PART = 'photoBinding';

const photoOf = ({ data }: Part): string => String(data.photoId);

/** Leaves out bindings that were refused together with their customer; these wait for the user. */
const waitingBindings = async (read = pendingCustomers.list) =>
  (await read(({ refused }) => refused === undefined)).flatMap(({ id, parts }) =>
    parts
      .filter(({ kind }) => kind === BINDING_PART)
      .map((part) => ({ customerId: presentId(id), photoId: photoOf(part), part })),
  );

const dropBindings = (isGoing: (part: Part) => boolean): Promise<void> =>
  pendingCustomers.changeParts((part) => (part.kind === BINDING_PART && isGoing(part) ? [] : part));

/**
 * Drops all waiting bindings of a photo, because a newer one replaces them or the photo was deleted. Includes
 * those of colleagues, and refused ones, which would bind the photo again when retried.
 */
export const dropWaitingBindings = (photoId: string): Promise<void> =>
  dropBindings((part) => photoOf(part) === photoId);

/** Returns the records as the user sees them, with bindings that are still waiting applied. */
export async function withWaitingBindings(records: readonly PhotoRecord[]): Promise<PhotoRecord[]> {
  const waiting = new Map(
    (await waitingBindings()).map(({ customerId, photoId, part }) => [
      photoId,
      { boundCustomerId: customerId, boundCustomerName: part.data.name as string },
    ]),
  );
  return records.map((record) => ({ ...record, ...waiting.get(record.id) }));
}

/**
 * Returns the bindings to save with a customer who is created from a draft and gets a new id. Covers the
 * draft's photos as far as this phone knows them.
 */
export async function bindingsOfDraft(draftId: string, customer: CustomerFields): Promise<Part[]> {
  const answered = lastAnswer<NetPhoto[]>(PHOTO_LIST) ?? [];
  const customers = new Map<string, unknown>([
    ...(await readPhotoRecordsOnPhone()).map(({ id, boundCustomerId }) => [id, boundCustomerId] as const),
    ...answered.map(({ id, customerId }) => [id, customerId] as const),
    ...(await waitingBindings()).map(({ photoId, customerId }) => [photoId, customerId] as const),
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

/**
 * Returns whether a colleague took the photo with this phone and hasn't been able to upload it. Its binding
 * is sent with it when that colleague signs in again.
 */
const waitsForItsAccount = async (photo: PhotoRecord): Promise<boolean> =>
  !(await isOwnPhoto(photo)) && !(await listNetPhotos()).some(({ id }) => id === photo.id);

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

const bindOnPhone = (photoId: string, boundCustomerId: CustomerId, name: string): Promise<void> =>
  patchOnPhone(photoId, { boundCustomerId, ...(name && { boundCustomerName: name }) });

/** Returns a part that binds the photo to the customer whose save contains it. */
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
      // If the phone is full, the binding couldn't be stored and is only found among those to be sent.
      const waiting = (await waitingBindings(pendingCustomers.listToSend)).filter(
        (binding) => binding.photoId === photoId,
      );
      // While this was waiting, the photo may have been bound to another customer or deleted.
      if (waiting.at(-1)?.part.key !== part.key) return;
      await bindOnBackend(await findOnPhone(photoId), photoId, id, name);
      await bindOnPhone(photoId, id, name).catch((error: unknown) =>
        console.warn('[photoStorage] 本机记录未能更新:', error),
      );
      // An older binding sent later would undo this one.
      const older = waiting.slice(0, -1).map((binding) => binding.part.key);
      await dropBindings(({ key }) => older.includes(key));
    });
  },
  async onPhone(customerId, part) {
    const photo = await findOnPhone(photoOf(part));
    if (!photo) throw new Error('未找到拍照记录');
    await bindOnPhone(photo.id, customerId, String(part.data.name ?? ''));
  },
});

/**
 * Binds a photo to a customer, or to none when the id is empty. Throws on failure. Without network the binding
 * waits and counts as done.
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
  if (id) return submitCustomerSave({ id, name, parts: [bindingPart(photoId, name)] });
  await inPhotoTurn(photoId, async () => {
    await bindOnBackend(await findOnPhone(photoId), photoId, id, name);
    await bindOnPhone(photoId, id, name);
  });
  return { isWaiting: false };
}

/** Works like `bindPhoto`, but returns whether it succeeded instead of throwing. */
export const bindCustomerToPhoto = (...asked: Parameters<typeof bindPhoto>): Promise<boolean> =>
  bindPhoto(...asked).then(
    () => true,
    (error: unknown) => {
      console.warn('[photoStorage] 绑定客户失败:', error);
      return false;
    },
  );
