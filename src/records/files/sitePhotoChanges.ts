import { inTurn } from '@/core/lib/async';
import { type ListChange, withListChange } from '@/records/base/changes';
import {
  readSitePhotoEntries,
  sitePhotoAddress,
  type SitePhotoEntry,
  writeSitePhotos,
} from '@/records/base/sitePhotos';
import type { Customer, CustomerFields } from '@/records/base/types';
import { getLocalCustomerById, patchCustomerFields } from '@/records/customers';

import { uploadSitePhotosToServer } from './customerFiles';

/** Changes a customer's site photos as they are by now, with whatever goes with them, and answers the customer. */
export const saveCustomerSitePhotos = (
  customerId: string,
  work: (customer: Customer) => CustomerFields,
): Promise<Customer> =>
  inTurn(`site photos ${customerId}`, async () => {
    const customer = await getLocalCustomerById(customerId);
    const changes = customer && work(customer);
    if (!changes || !(await patchCustomerFields(customerId, changes))) throw new Error('未找到该客户数据');
    return { ...customer, ...changes };
  });

/** Adds photos to the list as it is by now, and takes others out of it. Answers those that could not be uploaded. */
export async function changeCustomerSitePhotos(
  customerId: string,
  { added, removed }: ListChange<string>,
): Promise<readonly string[]> {
  const { addresses, failed } = await uploadSitePhotosToServer(customerId, added);
  const change: ListChange<SitePhotoEntry> = { added: addresses, removed };
  await saveCustomerSitePhotos(customerId, ({ site_photos }) => ({
    site_photos: writeSitePhotos(withListChange(readSitePhotoEntries(site_photos), change, sitePhotoAddress)),
  }));
  return failed;
}
