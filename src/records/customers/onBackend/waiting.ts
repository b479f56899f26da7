import { presentAccount } from '@/core/session/account';
import { withListChange } from '@/records/base/changes';
import { givenFields } from '@/records/base/fields';
import {
  readSitePhotoEntries,
  sitePhotoAddress,
  type SitePhotoEntry,
  writeSitePhotos,
} from '@/records/base/sitePhotos';
import type { Customer, CustomerFields, NetCustomer } from '@/records/base/types';
import { asSavedIn, makesRecord, type Part, presentId, type Save } from '@/records/queue';

import { isCopy } from './copies';
import { netCustomerChanges, normNetCustomer } from './customerMapping';
import {
  CHANGE_PART,
  CREATE_PART,
  pendingCustomers,
  SITE_PHOTOS_PART,
  withoutOwnPhotos,
} from './pendingQueue';

/** Customers as their user has saved them: with all that still waits for the backend. */

export interface SitePhotoChange {
  /** Those that are added, of the phone or of the backend. */
  addresses: readonly string[];
  removed?: readonly string[];
}

export const withPhotoChange = (
  photos: readonly SitePhotoEntry[],
  { addresses, removed = [] }: SitePhotoChange,
): SitePhotoEntry[] =>
  withListChange(photos, { added: [...addresses], removed: [...removed] }, sitePhotoAddress);

/** A change in any spelling, laid over a customer in the app's. */
export function withChanges(customer: Customer, changes: CustomerFields): Customer {
  const net = netCustomerChanges(changes);
  const { status, customerStatus, ...fields } = normNetCustomer({ ...net, id: customer.id } as NetCustomer);
  return {
    ...customer,
    ...givenFields(changes),
    ...fields,
    ...('customerStatus' in net && { status, customerStatus }),
    id: customer.id,
  };
}

/** A photo that was uploaded may stand in the list already, while its change still waits: it is the same one. */
export const uploadedAs = (customerId: string) => (address: string) => {
  const key = `${presentId(customerId)} ${address}`;
  return presentId(key) === key ? address : presentId(key);
};

function withPart(customer: Customer, { kind, data }: Part): Customer {
  if (kind === CHANGE_PART) return withChanges(customer, data);
  if (kind !== SITE_PHOTOS_PART) return customer;
  const { addresses, removed = [] } = data as unknown as SitePhotoChange;
  const [added, gone] = [addresses, removed].map((some) => some.map(uploadedAs(customer.id)));
  const photos = withPhotoChange(readSitePhotoEntries(customer.site_photos), {
    addresses: added!,
    removed: gone,
  });
  return { ...customer, site_photos: writeSitePhotos(photos) };
}

interface WaitingCustomers {
  /** New ones, the oldest first, with what was changed since. */
  made: Customer[];
  /** A copy of an answered customer with what waits for it laid over. */
  asSaved(customer: Customer): Customer;
  /** Whether this is a new one whose answer was lost: it must not stand beside itself. */
  isMade(customer: Customer): boolean;
}

/** `before` is what waited when the backend was asked: it may have arrived since, although the answer has nothing of it. */
export async function readWaitingCustomers(before: readonly Save[] = []): Promise<WaitingCustomers> {
  const known = new Set(before.map(({ key }) => key));
  const saves = [...before, ...(await pendingCustomers.list(({ key }) => !known.has(key)))];
  const creates = saves.flatMap((save) => {
    const part = save.parts.find(({ kind }) => kind === CREATE_PART);
    return part ? [{ save, part, body: withoutOwnPhotos(part.sent ?? part.data) }] : [];
  });
  const account = await presentAccount();
  const asSaved = asSavedIn(pendingCustomers, saves, withPart);
  return {
    made: saves.filter(makesRecord).map(({ view, id }) => asSaved({ ...view, id: presentId(id) })),
    asSaved,
    isMade: (customer) =>
      creates.some(
        ({ save, part, body }) =>
          presentId(part.key) === customer.id ||
          (customer.shopSignName === body.shopSignName &&
            isCopy(customer as NetCustomer, body, save.time, account)),
      ),
  };
}

export const getPendingCreateViews = async (): Promise<Customer[]> => (await readWaitingCustomers()).made;
