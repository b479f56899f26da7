import { sharedRun } from '@/core/lib/async';
import { messageOf } from '@/core/lib/errors';
import { keyValue } from '@/platform/keyValue';
import { firstNonNull } from '@/records/base/fields';
import { isRemoteAddress, readSitePhotos, writeSitePhotos } from '@/records/base/sitePhotos';
import type { VisitFields } from '@/records/base/types';
import {
  addNetTimeline,
  createNetCustomer,
  deleteNetCustomer,
  denormNetCustomer,
  newTimelineBody,
  submitCustomerSave,
} from '@/records/customers';
import { sitePhotosPart } from '@/records/files/photoParts';
import { refuseSealedText } from '@/records/base/sealedText';

import { removeDeletedCustomer, removeOfflineCustomer, removeOfflineVisitsByCustomerId } from './lists';
import { note } from './notes';
import {
  belongsTo,
  checkins,
  customers,
  deletedCustomers,
  isWaiting,
  type OfflineCustomer,
  type OfflineVisit,
  visits,
} from './stores';

/**
 * Sends records that were created offline. They stay in the phone's lists until they have reached the backend.
 */

export interface SyncResult {
  success: boolean;
  syncedCheckins: number;
  syncedCustomers: number;
  failedCheckins: number;
  failedCustomers: number;
  errors: string[];
}

/** Creates the customer on the backend and returns its id. Photos on the phone are queued, and sent later. */
async function sendCustomer(customer: OfflineCustomer): Promise<string> {
  const photos = readSitePhotos(customer.site_photos);
  const there = photos.filter(isRemoteAddress);
  const body = { ...denormNetCustomer(customer), sitePhotos: writeSitePhotos(there) };
  refuseSealedText(body);
  const { id } = await createNetCustomer(body);
  const part = sitePhotosPart({ added: photos.filter((photo) => !there.includes(photo)) });
  if (part) await submitCustomerSave({ id, parts: [part] });
  return id;
}

const visitFrom = (visit: OfflineVisit): VisitFields => ({
  ...visit,
  visitType: firstNonNull(visit, 'visitType', 'visit_type') as string,
  visitDate: firstNonNull(visit, 'visitDate', 'visit_date') as string,
  nextVisitDate: firstNonNull(visit, 'nextVisitDate', 'next_visit_date') as string,
  images: readSitePhotos(visit.images),
});

/** Sends a customer, then its visits. What has arrived isn't sent again by the next attempt. */
async function deliverCustomer(customer: OfflineCustomer): Promise<void> {
  const remember = async (sent: NonNullable<OfflineCustomer['sent']>) => {
    await customers.change((list) =>
      list.map((other) => (other.id === customer.id ? { ...other, sent } : other)),
    );
    return sent;
  };
  let sent = customer.sent ?? (await remember({ id: await sendCustomer(customer), visits: 0 }));
  const itsVisits = (await visits.readStrict()).filter(belongsTo(customer.id));
  for (const visit of itsVisits.slice(sent.visits)) {
    await addNetTimeline(newTimelineBody(sent.id, visitFrom(visit)));
    sent = await remember({ ...sent, visits: sent.visits + 1 });
  }
  await removeOfflineCustomer(customer.id);
  await removeOfflineVisitsByCustomerId(customer.id);
  await keyValue.remove(`customer_visits_${customer.id}`).catch(note('remove customer visits'));
}

/** Message for check-ins, which the backend doesn't accept. */
const CHECKIN_FAILURE = '打卡处理异常: 服务器暂不接收打卡记录，记录仍保留在本机';

/** Sends everything, one run at a time. Fails if the phone's storage can't be read. */
export const syncAllOfflineData = sharedRun(async (): Promise<SyncResult> => {
  const failedCheckins = (await checkins.readStrict()).filter(isWaiting).length;
  const errors = Array<string>(failedCheckins).fill(CHECKIN_FAILURE);
  let syncedCustomers = 0;
  let failedCustomers = 0;
  for (const customer of (await customers.readStrict()).filter(isWaiting)) {
    try {
      await deliverCustomer(customer);
      syncedCustomers++;
    } catch (error) {
      console.error('[syncAllOfflineData] Customer processing error:', customer.id, error);
      failedCustomers++;
      errors.push(`客户处理异常: ${customer.id} - ${messageOf(error)}`);
    }
  }
  const success = failedCheckins + failedCustomers === 0;
  return { success, syncedCheckins: 0, syncedCustomers, failedCheckins, failedCustomers, errors };
});

/** Deletes on the backend what was deleted offline. Offered to features; none calls it. */
export const syncDeletedCustomers = sharedRun(async (): Promise<{ success: number; failed: number }> => {
  const result = { success: 0, failed: 0 };
  for (const { id } of (await deletedCustomers.read()).filter(isWaiting)) {
    try {
      await deleteNetCustomer(id);
      await removeDeletedCustomer(id);
      result.success++;
    } catch (error) {
      note('sync deleted customer')(error);
      result.failed++;
    }
  }
  return result;
});
