import { getAppMode } from '@/core/session/connectionMode';
import { withoutCountry } from '@/records/base/phoneSearch';
import { writeSitePhotos } from '@/records/base/sitePhotos';
import type { Customer, CustomerFields } from '@/records/base/types';
import {
  changeAtOnce,
  flushPendingCustomerOps,
  handListedOver,
  isLocalOnlyId,
  isUnsentId,
  moveLocalVisits,
  patchLocalCustomers,
  pendingCustomers,
  readAllCustomers,
  SITE_PHOTOS_PART,
  storedCustomers,
  updateLocalCustomer,
} from '@/records/customers';
import { FILES_PART } from '@/records/files/customerFiles';
import { changeSitePhotos } from '@/records/files/sitePhotoChanges';
import { movePhotoRecords } from '@/records/photos';
import { isPendingId, isRefusedChange } from '@/records/queue';
import { handAgreedOver, readFollowUpState } from '@/records/reminders';
import { deleteCustomer } from '@/records/removal';

import { moveAppointments } from './appointments';
import { mergedFields, photosOfBoth } from './mergedFields';
import { moveCustomerFiles } from './moveFiles';

/** Customers that were entered twice: finding them, and making one of two. */
export interface DuplicateGroup {
  /** Shared by all of them: the telephone number without blanks and country, or the name. */
  key: string;
  type: 'phone' | 'company';
  /** Two or more. */
  customers: Customer[];
}

/** Shorter ones are shared by chance. */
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
  const groups = new Map<string, Customer[]>();
  for (const customer of customers) {
    const key = keyOf(customer);
    if (key.length < minLength) continue;
    const group = groups.get(key);
    if (group) group.push(customer);
    else groups.set(key, [customer]);
  }
  return [...groups]
    .filter(([, group]) => group.length > 1)
    .map(([key, group]) => ({ key, type, customers: group }));
}

/** By telephone number, and those left over by name. */
export function groupDuplicates(customers: readonly Customer[]): DuplicateGroup[] {
  const byPhone = groupBy(customers, 'phone', phoneKey, MIN_PHONE);
  const grouped = new Set(byPhone.flatMap((group) => group.customers));
  const others = customers.filter((customer) => !grouped.has(customer));
  return [...byPhone, ...groupBy(others, 'company', nameKey, MIN_NAME)];
}

/** Fails when not all customers can be read. */
export const findDuplicateCustomers = async (): Promise<DuplicateGroup[]> =>
  groupDuplicates(await readAllCustomers());

/** Adds the other's photos where the kept customer has its own. On the phone they are a change that is still to be stored. */
async function mergePhotos(kept: Customer, dropped: Customer, isOnPhone: boolean): Promise<CustomerFields> {
  const { own, added } = photosOfBoth(kept, dropped);
  if (added.length === 0) return {};
  if (isOnPhone) return { site_photos: writeSitePhotos([...own, ...added]) };
  // Photos of the kept customer may still wait for the backend: a whole list would take their place.
  await changeSitePhotos(kept.id, { added });
  return {};
}

/** A bill that the backend has refused stands in no list, so no other step takes it along. */
const handRefusedFilesOver = (fromId: string, toId: string): Promise<void> =>
  pendingCustomers.handOver(
    fromId,
    toId,
    ({ kind }, save) => isRefusedChange(save) && [FILES_PART, SITE_PHOTOS_PART].includes(kind),
  );

async function merge(kept: Customer, dropped: Customer, overrides: CustomerFields): Promise<void> {
  const offline = (await getAppMode()) === 'offline';
  const isOnPhone = (customer: Customer) => offline || isLocalOnlyId(customer.id);
  if (isOnPhone(kept) && !isOnPhone(dropped)) throw new Error('暂存的客户不能代替已保存的客户');

  // Tried before anything is moved: a text that this phone can't decrypt stops the merge.
  mergedFields(kept, dropped, overrides);
  // The kept customer was refused by the backend: it must be there before the other one, which is there, is deleted.
  if (kept._refused !== undefined && isPendingId(kept.id) && !isUnsentId(dropped.id))
    await updateLocalCustomer(kept.id, {});

  await moveCustomerFiles(dropped, kept.id);
  // Drafts of the network edition have no visits.
  if (offline || !isOnPhone(dropped)) await moveLocalVisits(dropped.id, kept.id);
  if (!offline) await handRefusedFilesOver(dropped.id, kept.id);
  // The other's visits may have settled what was agreed with the kept one.
  const isSettled =
    !!kept.follow_up_date && !!dropped.follow_up_date && (await readFollowUpState(kept.id)) === 'settled';
  const gained = mergedFields(kept, dropped, overrides, isSettled);
  const changes = { ...gained, ...(await mergePhotos(kept, dropped, isOnPhone(kept))) };
  const agreed = changes.follow_up_date ? await handAgreedOver(dropped, kept.id) : undefined;
  if (isOnPhone(kept)) {
    await patchLocalCustomers(new Map([[kept.id, changes]]), agreed);
  } else if (Object.keys(changes).length > 0) {
    // The other customer is deleted next: the fields taken over from it must have arrived by then.
    if (isPendingId(kept.id)) await updateLocalCustomer(kept.id, changes);
    else await changeAtOnce(kept.id, changes);
  }
  const merged = { ...kept, ...changes, id: kept.id };
  await movePhotoRecords(dropped.id, merged);
  await moveAppointments(dropped, merged);
  await handListedOver(dropped.id, kept.id);
  await deleteCustomer(dropped.id, { isMerged: true });
  // Bills and photos that waited for the other one wait for this one now.
  void flushPendingCustomerOps();
}

/**
 * The kept customer gains what it lacks of the other, with its visits, files, photos and appointments; then the other is deleted.
 * False when a step failed: nothing is deleted then, and the merge can be tried again. `onFailure` hears why.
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
