import { currentAccount } from '@/core/session/account';
import { withListChange } from '@/records/base/changes';
import { definedFields } from '@/records/base/fields';
import {
  readSitePhotoEntries,
  sitePhotoAddress,
  type SitePhotoEntry,
  writeSitePhotos,
} from '@/records/base/sitePhotos';
import type { Customer, CustomerFields, NetCustomer } from '@/records/base/types';
import { createsRecord, type Part, presentId, type Save, withUnsentSaves } from '@/records/queue';

import { isCopy } from './copies';
import { netCustomerChanges, normNetCustomer } from './customerMapping';
import {
  CHANGE_PART,
  CREATE_PART,
  pendingCustomers,
  SITE_PHOTOS_PART,
  withoutOwnPhotos,
} from './pendingQueue';

/** Customers as the user has saved them, including changes that haven't been sent yet. */

export interface SitePhotoChange {
  /** Photos to add, from this phone or from the backend. */
  addresses: readonly string[];
  removed?: readonly string[];
}

export const withPhotoChange = (
  photos: readonly SitePhotoEntry[],
  { addresses, removed = [] }: SitePhotoChange,
): SitePhotoEntry[] =>
  withListChange(photos, { added: [...addresses], removed: [...removed] }, sitePhotoAddress);

/** Applies changes in any spelling to a customer in the app's format. */
export function withChanges(customer: Customer, changes: CustomerFields): Customer {
  const net = netCustomerChanges(changes);
  const { status, customerStatus, ...fields } = normNetCustomer({ ...net, id: customer.id } as NetCustomer);
  return {
    ...customer,
    ...definedFields(changes),
    ...fields,
    ...('customerStatus' in net && { status, customerStatus }),
    id: customer.id,
  };
}

/**
 * Returns a function that replaces the address of an uploaded photo by the backend's. The photo may already be
 * in the list while its change is still waiting, and must not appear twice.
 */
export const addressAfterUpload = (customerId: string) => (address: string) => {
  const key = `${presentId(customerId)} ${address}`;
  return presentId(key) === key ? address : presentId(key);
};

function withPart(customer: Customer, { kind, data }: Part): Customer {
  if (kind === CHANGE_PART) return withChanges(customer, data);
  if (kind !== SITE_PHOTOS_PART) return customer;
  const { addresses, removed = [] } = data as unknown as SitePhotoChange;
  const [added, gone] = [addresses, removed].map((some) => some.map(addressAfterUpload(customer.id)));
  const photos = withPhotoChange(readSitePhotoEntries(customer.site_photos), {
    addresses: added!,
    removed: gone,
  });
  return { ...customer, site_photos: writeSitePhotos(photos) };
}

interface WaitingCustomers {
  /** New customers, oldest first, including later changes. */
  created: Customer[];
  /** Returns a copy of a backend customer with its unsent changes. */
  asSaved(customer: Customer): Customer;
  /** Tells whether a backend customer is one of these, whose answer was lost. It would otherwise be listed twice. */
  hasArrived(customer: Customer): boolean;
}

/**
 * Reads the unsent customers and changes. `before` is the queue at the time the backend was asked: its entries
 * may have been sent since, although the answer doesn't include them.
 */
export async function readWaitingCustomers(before: readonly Save[] = []): Promise<WaitingCustomers> {
  const known = new Set(before.map(({ key }) => key));
  const saves = [...before, ...(await pendingCustomers.list(({ key }) => !known.has(key)))];
  const creates = saves.flatMap((save) => {
    const part = save.parts.find(({ kind }) => kind === CREATE_PART);
    return part ? [{ save, part, body: withoutOwnPhotos(part.sent ?? part.data) }] : [];
  });
  const account = await currentAccount();
  const asSaved = withUnsentSaves(pendingCustomers, saves, withPart);
  return {
    created: saves.filter(createsRecord).map(({ view, id }) => asSaved({ ...view, id: presentId(id) })),
    asSaved,
    hasArrived: (customer) =>
      creates.some(
        ({ save, part, body }) =>
          presentId(part.key) === customer.id ||
          (customer.shopSignName === body.shopSignName &&
            isCopy(customer as NetCustomer, body, save.time, account)),
      ),
  };
}

export const getPendingCreateViews = async (): Promise<Customer[]> => (await readWaitingCustomers()).created;
