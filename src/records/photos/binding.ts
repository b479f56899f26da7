import { isOffline, pendingCustomers, readLocalCustomersRaw } from '@/records/customers';
import { isPendingId, presentId, registerStepRunner } from '@/records/queue';

import { listNetPhotos, postPhoto } from './onBackend';
import { findOnPhone, patchOnPhone } from './onPhone';
import { boundNameOf, isOfAnotherAccount, type PhotoRecord } from './record';
import { inPhotoTurn } from './uploads';

type CustomerId = string | number;

/** Waits with a customer that is still to be made. */
const BINDING_STEP = 'photoBinding';
const stepOf = (photoId: string) => ({ kind: BINDING_STEP, key: photoId });

/** A binding that waits for its customer gives way to a newer one, or to the end of the photo. */
export const dropWaitingBinding = async (photoId: string): Promise<void> =>
  void (await pendingCustomers.changeStep(stepOf(photoId), () => null));

/** As the user made them: bindings that wait count. */
export async function withWaitingBindings(records: readonly PhotoRecord[]): Promise<PhotoRecord[]> {
  const ops = await pendingCustomers.list(({ steps = [] }) =>
    steps.some(({ kind }) => kind === BINDING_STEP),
  );
  const waiting = new Map(
    ops.flatMap(({ id, steps = [] }) =>
      steps
        .filter(({ kind }) => kind === BINDING_STEP)
        .map(({ key, data }) => [key, { boundCustomerId: id, boundCustomerName: data.name as string }]),
    ),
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
  (await isOfAnotherAccount(photo)) && !(await listNetPhotos(true)).some(({ id }) => id === photo.id);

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

registerStepRunner(BINDING_STEP, (customerId, { name }, { key: photoId }) =>
  inPhotoTurn(photoId, async () => {
    // The photo may have been bound elsewhere or deleted while this waited for its turn.
    if (!(await pendingCustomers.ownerOf(stepOf(photoId)))) return;
    await bindOnBackend(await findOnPhone(photoId), photoId, customerId, name as string);
    await bindOnPhone(photoId, customerId, name as string);
  }),
);

/**
 * Binds a photo to a customer, or with the empty id to none; tells whether it is done. For a customer that is still to
 * be made the binding waits and counts as done. Never fails.
 */
export async function bindCustomerToPhoto(
  photoId: string,
  customerId: CustomerId,
  customerName?: string,
): Promise<boolean> {
  const name = customerName || (await nameOf(customerId));
  try {
    return await inPhotoTurn(photoId, async () => {
      const photo = await findOnPhone(photoId);
      if (await isOffline()) {
        if (photo) await bindOnPhone(photoId, customerId, name);
        return photo !== undefined;
      }
      await dropWaitingBinding(photoId);
      const id = presentId(String(customerId));
      const waits =
        isPendingId(id) && (await pendingCustomers.addStep(id, { ...stepOf(photoId), data: { name } }));
      if (!waits) await bindOnBackend(photo, photoId, presentId(id), name);
      await bindOnPhone(photoId, presentId(id), name);
      return true;
    });
  } catch (error) {
    console.warn('[photoStorage] 绑定客户失败:', error);
    return false;
  }
}
