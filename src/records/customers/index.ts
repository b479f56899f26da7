import { clearNetCustomersCache } from '@/records/base/answers/networkListCache';
import type { Customer } from '@/records/base/types';

import { dropCustomersCopy, writeLocalCustomersRaw } from './onPhone/storedList';

/**
 * Customers, for all screens and both editions: offline they are stored on the phone, in the network edition on
 * the backend. There, drafts stay on the phone, and changes made without network wait in a queue and count as
 * saved. `onPhone` and `onBackend` do the work of each edition, by the rules in `visitRules` and `lists`.
 */
export * from './customerPick';
export { importBackup, importList, rememberImportedLines } from './importing';
export * from './listFilter';
export * as storedCustomers from './reading';
export { isCustomerGone } from './reading';
export * from './shown';
export * from './visitedCustomers';
export * from './visits';
export {
  addLocalCustomer,
  addLocalCustomers,
  batchDeleteLocalCustomers,
  deleteLocalCustomer,
  NOT_VISITED_YET,
  onDraftCompleted,
  patchCustomerFields,
  placeLocalCustomer,
  updateLocalCustomer,
} from './writing';
export { compareWithKnown, type ListKind } from './lists/knownCustomers';
export { addListedLines, forgetListedLines, reassignListedLines, readListedLines } from './lists/listedLines';
export { denormNetCustomer, newTimelineBody } from './onBackend/customerMapping';
export * from './onBackend/networkCustomers';
export {
  flushPendingCustomerOps,
  getPendingCount,
  idOnBackend,
  pendingCustomers,
  readPendingCustomersText,
  SITE_PHOTOS_PART,
  updateWithoutQueue,
} from './onBackend/pendingQueue';
export { newCustomerId, submitCustomerSave } from './onBackend/saving';
export { addNetTimeline, listNetTimelines, MOST_VISITS, updateNetTimeline } from './onBackend/timeline';
export { VISIT_PICTURES_PART, type VisitPictures } from './onBackend/visitParts';
export {
  addressAfterUpload,
  getPendingCreateViews,
  type SitePhotoChange,
  withPhotoChange,
} from './onBackend/waiting';
export { patchCustomersOnPhone } from './onPhone/customers';
export { customerIdsOfRows, findSameNewDraft, opensOnlyInForm, saveDraftCustomer } from './onPhone/drafts';
export {
  clearCustomerDraft,
  getCustomerDraft,
  removeCustomerDraft,
  saveCustomerDraft,
} from './onPhone/formDraft';
export {
  dropInterrupted,
  keepInterrupted,
  readInterrupted,
  removeInterruptedForms,
} from './onPhone/interruptedForms';
export { exportLocalCustomers, importLocalCustomers } from './onPhone/listText';
export { DRAFT_STATUS, isDraftLike, isDraftStatus, isLocalOnlyId, isUnsentId } from './onPhone/origin';
export {
  changeLocalCustomers,
  clearLocalCustomers,
  idsOfOthersDrafts,
  migrateLocalCustomersPII,
  readCustomerOutlines,
  readCustomersText,
  readLocalCustomersRaw,
  writeLocalCustomersRaw,
} from './onPhone/storedList';
export { dropUnplaced, forgetUnplaced, keepUnplaced, readUnplaced } from './onPhone/unplaced';
export { visitsOfDay } from './visitRules/madeUp';
export * from './visitRules/visitFigures';
export { laterTime, visitDateOf, visitMoment } from './visitRules/visitTime';
export * from './visitRules/visitView';

/**
 * Replaces the whole list, for restoring and merging backups. To change single customers, use the functions
 * that take an id.
 */
export const saveLocalCustomers = (list: readonly Customer[]): Promise<void> => writeLocalCustomersRaw(list);

export function clearCustomersCache(): void {
  dropCustomersCopy();
  clearNetCustomersCache();
}
