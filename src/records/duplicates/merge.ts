import { grouped } from '@/core/lib/groups';
import { getAppMode } from '@/core/session/connectionMode';
import { withoutCountry } from '@/records/base/phoneSearch';
import { writeSitePhotos } from '@/records/base/sitePhotos';
import type { Customer, CustomerFields } from '@/records/base/types';
import {
  flushPendingCustomerOps,
  reassignListedLines,
  isLocalOnlyId,
  isUnsentId,
  moveLocalVisits,
  patchCustomersOnPhone,
  pendingCustomers,
  readAllCustomers,
  SITE_PHOTOS_PART,
  storedCustomers,
  updateLocalCustomer,
  updateWithoutQueue,
} from '@/records/customers';
import { FILES_PART } from '@/records/files/customerFiles';
import { changeSitePhotos } from '@/records/files/sitePhotoChanges';
import { movePhotoRecords } from '@/records/photos';
import { isPendingId, isRefusedChange } from '@/records/queue';
import { moveArrangedTime, readFollowUpState } from '@/records/reminders';
import { deleteCustomer } from '@/records/removal';

import { moveAppointments } from './appointments';
import { mergedFields, photosOfBoth } from './mergedFields';
import { moveCustomerFiles } from './moveFiles';

/** Finds customers that were entered twice, and merges them. */
export interface DuplicateGroup {
  /** What they share: the phone number without spaces and country code, or the name. */
  key: string;
  type: 'phone' | 'company';
  /** Two or more. */
  customers: Customer[];
}

/** Minimum lengths: shorter values are shared by chance. */
const MIN_PHONE = 7;
const MIN_NAME = 2;

const phoneKey = ({ phone }: Customer): string => withoutCountry(String(phone ?? '').replace(/\s/g, ''));
const nameKey = ({ company_name, shop_sign_name }: Customer): string =>
  String(company_name || shop_sign_name || '').trim();

function groupBy(
  customers: readonly Customer[],
  type: DuplicateGroup['type'],
  keyOf: (customer: Customer) => string,
  minLength: number,
): DuplicateGroup[] {
  return [...grouped(customers, keyOf)]
    .filter(([key, group]) => key.length >= minLength && group.length > 1)
    .map(([key, group]) => ({ key, type, customers: group }));
}

/** Groups customers by phone number, and the remaining ones by name. */
export function groupDuplicates(customers: readonly Customer[]): DuplicateGroup[] {
  const byPhone = groupBy(customers, 'phone', phoneKey, MIN_PHONE);
  const found = new Set(byPhone.flatMap((group) => group.customers));
  const others = customers.filter((customer) => !found.has(customer));
  return [...byPhone, ...groupBy(others, 'company', nameKey, MIN_NAME)];
}

/** Throws when not all customers can be read. */
export const findDuplicateCustomers = async (): Promise<DuplicateGroup[]> =>
  groupDuplicates(await readAllCustomers());

/**
 * Adds the other customer's photos to those of the kept one. For a customer on the phone, returns them as a
 * change that must still be stored.
 */
async function mergePhotos(kept: Customer, dropped: Customer, isOnPhone: boolean): Promise<CustomerFields> {
  const { own, added } = photosOfBoth(kept, dropped);
  if (added.length === 0) return {};
  if (isOnPhone) return { site_photos: writeSitePhotos([...own, ...added]) };
  // Photos of the kept customer may still be waiting for the backend, so only the new ones are sent. A complete
  // list would overwrite them.
  await changeSitePhotos(kept.id, { added });
  return {};
}

/** Moves bills that the backend refused. They are in no list, so the other steps don't move them. */
const handRefusedFilesOver = (fromId: string, toId: string): Promise<void> =>
  pendingCustomers.moveWaiting(
    fromId,
    toId,
    ({ kind }, save) => isRefusedChange(save) && [FILES_PART, SITE_PHOTOS_PART].includes(kind),
  );

async function merge(kept: Customer, dropped: Customer, overrides: CustomerFields): Promise<void> {
  const offline = (await getAppMode()) === 'offline';
  const isOnPhone = (customer: Customer) => offline || isLocalOnlyId(customer.id);
  if (isOnPhone(kept) && !isOnPhone(dropped)) throw new Error('暂存的客户不能代替已保存的客户');

  // Checked before anything is moved: text that this phone can't decrypt makes the merge fail.
  mergedFields(kept, dropped, overrides);
  // The backend refused the kept customer, which must exist there before the other one is deleted.
  if (kept._refused !== undefined && isPendingId(kept.id) && !isUnsentId(dropped.id))
    await updateLocalCustomer(kept.id, {});

  await moveCustomerFiles(dropped, kept.id);
  // Drafts of the network edition have no visits.
  if (offline || !isOnPhone(dropped)) await moveLocalVisits(dropped.id, kept.id);
  if (!offline) await handRefusedFilesOver(dropped.id, kept.id);
  // A visit to the other customer may have settled the kept one's follow-up.
  const isSettled =
    !!kept.follow_up_date && !!dropped.follow_up_date && (await readFollowUpState(kept.id)) === 'settled';
  const gained = mergedFields(kept, dropped, overrides, isSettled);
  const changes = { ...gained, ...(await mergePhotos(kept, dropped, isOnPhone(kept))) };
  const withArrangedTime = changes.follow_up_date ? await moveArrangedTime(dropped, kept.id) : undefined;
  if (isOnPhone(kept)) {
    await patchCustomersOnPhone(new Map([[kept.id, changes]]), withArrangedTime);
  } else if (Object.keys(changes).length > 0) {
    // Sent now rather than queued: the other customer is deleted next, and its values must have arrived by
    // then.
    if (isPendingId(kept.id)) await updateLocalCustomer(kept.id, changes);
    else await updateWithoutQueue(kept.id, changes);
  }
  const merged = { ...kept, ...changes, id: kept.id };
  await movePhotoRecords(dropped.id, merged);
  await moveAppointments(dropped, merged);
  await reassignListedLines(dropped.id, kept.id);
  await deleteCustomer(dropped.id, { isMerged: true });
  // Bills and photos that were waiting for the other customer now wait for this one.
  void flushPendingCustomerOps();
}

/**
 * Merges two customers: adds what the kept one lacks, including visits, files, photos and appointments, and
 * deletes the other. Returns false when a step failed; nothing is deleted then, and the merge can be retried.
 * `onFailure` receives the error.
 */
export async function mergeCustomers(
  keepId: string,
  dropId: string,
  overrides: CustomerFields = {},
  onFailure?: (error: unknown) => void,
): Promise<boolean> {
  try {
    const customers = await storedCustomers.readAllCustomers();
    const kept = customers.find(({ id }) => id === keepId);
    const dropped = customers.find(({ id }) => id === dropId);
    if (!kept || !dropped || keepId === dropId) return false;
    await merge(kept, dropped, overrides);
    return true;
  } catch (error) {
    console.error('合并客户失败:', error);
    onFailure?.(error);
    return false;
  }
}
