import { clearNetCustomersCache } from '@/records/base/answers/networkListCache';
import type { Customer } from '@/records/base/types';

import { dropCustomersCopy, writeLocalCustomersRaw } from './store/storedList';

/**
 * Customers, for every screen and in both editions: on the phone offline, on the backend in the network edition. There
 * drafts stay on the phone, and what finds no network waits in a queue and counts as saved.
 */
export { type DraftRest, draftRest } from './store/draftChanges';
export { saveDraftCustomer } from './store/drafts';
export {
  clearCustomerDraft,
  getCustomerDraft,
  removeCustomerDraft,
  saveCustomerDraft,
} from './store/formDraft';
export {
  dropInterrupted,
  keepInterrupted,
  readInterrupted,
  removeInterruptedForms,
} from './store/interruptedForms';
export { exportLocalCustomers, importLocalCustomers } from './store/listText';
export { patchLocalCustomers } from './store/onPhone';
export { isDraftLike, isDraftStatus, isLocalOnlyId, isUnsentId } from './store/origin';
export { patchCustomerFields } from './store/patchCustomerFields';
export * as storedCustomers from './store/reading';
export { isCustomerGone } from './store/reading';
export * from './store/shown';
export {
  changeLocalCustomers,
  clearLocalCustomers,
  idsOfOthersDrafts,
  migrateLocalCustomersPII,
  readCustomerOutlines,
  readCustomersText,
  readLocalCustomersRaw,
  writeLocalCustomersRaw,
} from './store/storedList';
export {
  addLocalCustomer,
  addLocalCustomers,
  batchDeleteLocalCustomers,
  deleteLocalCustomer,
  onDraftCompleted,
  placeLocalCustomer,
  updateLocalCustomer,
} from './store/writing';
export { denormNetCustomer, newTimelineBody } from './customerMapping';
export * from './customerPick';
export { importToBackend } from './importing';
export { compareWithKnown, type ListKind } from './knownCustomers';
export * from './listFilter';
export * from './networkCustomers';
export {
  changeAtOnce,
  flushPendingCustomerOps,
  getPendingCount,
  idOnBackend,
  pendingCustomers,
  readPendingCustomersText,
  SITE_PHOTOS_PART,
} from './pendingQueue';
export { newCustomerId, placeOrder } from './saving';
export { getPendingCreateViews, type SitePhotoChange, uploadedAs, withPhotoChange } from './waiting';
export { type OfVisit, VISIT_PICTURES_PART } from './visits/parts';
export * from './visitedCustomers';
export * from './visits';
export { addNetTimeline, updateNetTimeline } from './visits/onBackend';
export { visitsOfDay } from './visits/madeUp';
export * from './visits/visitFigures';
export { laterTime, visitDateOf, visitMoment } from './visits/visitTime';
export * from './visits/visitView';

/** For restores and merges of whole backups. Whoever changes single customers does it by id. */
export const saveLocalCustomers = (list: readonly Customer[]): Promise<void> => writeLocalCustomersRaw(list);

export function clearCustomersCache(): void {
  dropCustomersCopy();
  clearNetCustomersCache();
}
