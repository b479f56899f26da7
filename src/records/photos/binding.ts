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

/** Those that were refused with their customer wait for their user. */
const waitingBindings = async (read = pendingCustomers.list) =>
  (await read(({ refused }) => refused === undefined)).flatMap(({ id, parts }) =>
    parts
      .filter(({ kind }) => kind === BINDING_PART)
      .map((part) => ({ customerId: presentId(id), photoId: photoOf(part), part })),
  );

const dropBindings = (isGoing: (part: Part) => boolean): Promise<void> =>
  pendingCustomers.changeParts((part) => (part.kind === BINDING_PART && isGoing(part) ? [] : part));

/**
 * They give way to a newer one, or to the end of the photo. A colleague's goes too, and one that was refused with its
 * customer: tried again, it would bind the photo back.
 */
export const dropWaitingBindings = (photoId: string): Promise<void> =>
  dropBindings((part) => photoOf(part) === photoId);

/** As the user made them: bindings that wait count. */
export async function withWaitingBindings(records: readonly PhotoRecord[]): Promise<PhotoRecord[]> {
  const waiting = new Map(
    (await waitingBindings()).map(({ customerId, photoId, part }) => [
      photoId,
      { boundCustomerId: customerId, boundCustomerName: part.data.name as string },
    ]),
  );
  return records.map((record) => ({ ...record, ...waiting.get(record.id) }));
}

/** For the save that completes a draft, which then has another id: the draft's photos, as far as the phone knows them. */
export async function bindingsOfDraft(draftId: string, customer: CustomerFields): Promise<Part[]> {
  const answered = lastAnswer<NetPhoto[]>(PHOTO_QUESTION) ?? [];
  const customers = new Map<string, unknown>([
    ...(await readOfEdition()).map(({ id, boundCustomerId }) => [id, boundCustomerId] as const),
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

/** A colleague who shares the phone took it and could not send it yet: its binding goes up with it when they are back. */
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
      // A binding that a full phone could not store stands only among those to be sent.
      const waiting = (await waitingBindings(pendingCustomers.listToSend)).filter(
        (binding) => binding.photoId === photoId,
      );
      // The photo may have been bound elsewhere or deleted while this waited for its turn.
      if (waiting.at(-1)?.part.key !== part.key) return;
      await bindOnBackend(await findOnPhone(photoId), photoId, id, name);
      await bindOnPhone(photoId, id, name).catch((error: unknown) =>
        console.warn('[photoStorage] 本机记录未能更新:', error),
      );
      // Sent after this one, an older binding would bind the photo back.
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
 * Binds a photo to a customer, or with the empty id to none; fails when that can't be done. Without signal the binding
 * waits, and counts as done.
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
