import { makeId } from '@/core/lib/ids';
import {
  isLocalOnlyId,
  isOffline,
  pendingCustomers,
  placeOrder,
  readLocalCustomersRaw,
} from '@/records/customers';
import { type Part, presentId, registerPart } from '@/records/queue';

import { listNetPhotos, postPhoto } from './onBackend';
import { findOnPhone, patchOnPhone } from './onPhone';
import { boundNameOf, type PhotoRecord } from './record';
import { inPhotoTurn } from './uploads';
import { isOwnPhoto } from './whose';

type CustomerId = string | number;

export const BINDING_PART = 'photoBinding';

/** Entries of earlier versions are named by their photo. */
const photoOf = ({ key, data }: Part): string => String(data.photoId ?? key);

/** Also what a full phone could not store, and sends all the same. */
async function waitingBindings() {
  const saves = [...(await pendingCustomers.list()), ...pendingCustomers.unstored.values()];
  return saves.flatMap(({ id, parts, refused }) =>
    parts
      .filter(({ kind, isUndone }) => kind === BINDING_PART && !isUndone && refused === undefined)
      .map((part) => ({ customerId: presentId(id), part })),
  );
}

/** A binding that waits gives way to a newer one, or to the end of the photo. */
export async function dropWaitingBinding(photoId: string): Promise<void> {
  for (const { part } of await waitingBindings())
    if (photoOf(part) === photoId) await pendingCustomers.undo(part.key);
}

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
  async send({ id, part }) {
    const [photoId, name] = [photoOf(part), String(part.data.name ?? '')];
    await inPhotoTurn(photoId, async () => {
      // The photo may have been bound elsewhere or deleted while this waited for its turn.
      if (!(await waitingBindings()).some(({ part: { key } }) => key === part.key)) return;
      await bindOnBackend(await findOnPhone(photoId), photoId, id, name);
      await bindOnPhone(photoId, id, name).catch((error: unknown) =>
        console.warn('[photoStorage] 本机记录未能更新:', error),
      );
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
 * Binds a photo to a customer, or with the empty id to none; tells whether it is done. A binding that the backend has
 * not answered waits and counts as done. Never fails.
 */
export async function bindCustomerToPhoto(
  photoId: string,
  customerId: CustomerId,
  customerName?: string,
): Promise<boolean> {
  const name = customerName || (await nameOf(customerId));
  const id = presentId(String(customerId));
  try {
    if (await isOffline()) {
      return await inPhotoTurn(photoId, async () => {
        const photo = await findOnPhone(photoId);
        if (photo) await bindOnPhone(photoId, customerId, name);
        return photo !== undefined;
      });
    }
    await dropWaitingBinding(photoId);
    // A draft has no place on the backend: its photos follow it once it is completed.
    if (id && !isLocalOnlyId(id)) {
      await placeOrder({ id, name, parts: [bindingPart(photoId, name)] });
      return true;
    }
    return await inPhotoTurn(photoId, async () => {
      await bindOnBackend(await findOnPhone(photoId), photoId, id, name);
      await bindOnPhone(photoId, id, name);
      return true;
    });
  } catch (error) {
    console.warn('[photoStorage] 绑定客户失败:', error);
    return false;
  }
}
