import { keyValue } from '@/platform/keyValue';
import { decryptWaiting, encryptWaiting, preparePiiKey } from '@/records/base/piiCrypto';
import { isRemoteAddress, readSitePhotos } from '@/records/base/sitePhotos';
import type { Customer, NetCustomerBody } from '@/records/base/types';
import { type Body, type PendingOp, pendingQueue } from '@/records/queue';

import { findArrivedCustomer, makeCustomer } from './creation';
import { updateNetCustomer } from './networkCustomers';

/** Uploads what a new customer's photo list holds of the phone, then writes the list. */
export const SITE_PHOTOS_STEP = 'sitePhotos';

const hasLocalPhotos = (payload: Body) =>
  readSitePhotos(payload.sitePhotos).some((photo) => !isRemoteAddress(photo));

function createBody(payload: Body): NetCustomerBody {
  if (!hasLocalPhotos(payload)) return payload;
  return { ...payload, sitePhotos: readSitePhotos(payload.sitePhotos).filter(isRemoteAddress) };
}

const KEY = 'pending_customer_ops';

type PendingCustomerOp = PendingOp<Customer>;

/** As it is stored, with the changes of all accounts. */
export const readPendingCustomersText = (): Promise<string | null> => keyValue.get(KEY);

export const pendingCustomers = pendingQueue<Customer>({
  key: KEY,
  tag: 'pendingCustomerSync',
  prepare: preparePiiKey,
  seal: encryptWaiting,
  open: decryptWaiting,
  create: async (payload) => (await makeCustomer(createBody(payload)))?.id,
  findArrived: findArrivedCustomer,
  update: updateNetCustomer,
  stepsAfter: (id, payload) => {
    if (!hasLocalPhotos(payload)) return { steps: [], fields: [] };
    const data = { addresses: readSitePhotos(payload.sitePhotos) };
    return { steps: [{ kind: SITE_PHOTOS_STEP, key: id, data }], fields: ['sitePhotos'] };
  },
});

export const getPendingOps = (): Promise<PendingCustomerOp[]> => pendingCustomers.list();

export const {
  count: getPendingCount,
  createViews: getPendingCreateViews,
  push: pushPendingOp,
  remove: removePendingOp,
  flush: flushPendingCustomerOps,
} = pendingCustomers;
