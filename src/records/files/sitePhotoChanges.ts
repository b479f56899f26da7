import { inTurn } from '@/core/lib/async';
import type { Customer, CustomerFields } from '@/records/base/types';
import {
  getLocalCustomerById,
  isLocalOnlyId,
  patchCustomerFields,
  saveVisitedCustomer,
} from '@/records/customers';
import { kindOf, presentId } from '@/records/queue';

import type { FileListChange } from './customerFiles';
import { sitePhotosPart } from './photoParts';

/**
 * Adds photos to a customer's present site photos and removes others. `fields` are changed along with them.
 * Returns the customer.
 */
export const changeSitePhotos = (
  customerId: string,
  change: FileListChange<string>,
  fields: CustomerFields = {},
): Promise<Customer> => inTurn(`site photos ${customerId}`, () => changePhotos(customerId, change, fields));

async function changePhotos(
  customerId: string,
  change: FileListChange<string>,
  fields: CustomerFields,
): Promise<Customer> {
  const part = sitePhotosPart(change);
  if (isLocalOnlyId(customerId)) {
    // A draft stays a draft, in both editions.
    if (Object.keys(fields).length > 0) await patchCustomerFields(customerId, fields);
    if (part) await kindOf(part).onPhone!(customerId, part);
  } else {
    const saved = await saveVisitedCustomer(customerId, fields, [], {
      reportsRefusal: false,
      parts: part ? [part] : [],
    });
    const failure = saved?.failures[0];
    if (failure) throw new Error(failure.reason);
  }
  const customer = await getLocalCustomerById(presentId(customerId));
  if (!customer) throw new Error('未找到该客户数据');
  return customer;
}
