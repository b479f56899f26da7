import { dropCustomersCopy, writeLocalCustomersRaw } from './customerStore/storedList';
import { clearNetCustomersCache } from './networkListCache';
import type { Customer } from './types';

/**
 * Customers, for every screen and in both editions: on the phone offline, on the backend in the network edition. There
 * drafts stay on the phone, and what finds no network waits in a queue and counts as saved.
 */
export { saveDraftCustomer } from './customerStore/drafts';
export { clearCustomerDraft, getCustomerDraft, saveCustomerDraft } from './customerStore/formDraft';
export { exportLocalCustomers, importLocalCustomers } from './customerStore/listText';
export { patchLocalCustomers } from './customerStore/onPhone';
export { isDraftLike, isDraftStatus, isUnsentId } from './customerStore/origin';
export {
  getLocalCustomer,
  getLocalCustomerById,
  getLocalCustomers,
  readCustomerList,
  searchLocalCustomers,
  withWaitingChanges,
} from './customerStore/reading';
export {
  changeLocalCustomers,
  migrateLocalCustomersPII,
  readLocalCustomersRaw,
  writeLocalCustomersRaw,
} from './customerStore/storedList';
export {
  addLocalCustomer,
  addLocalCustomers,
  batchDeleteLocalCustomers,
  deleteLocalCustomer,
  updateLocalCustomer,
} from './customerStore/writing';

/** For restores and merges of whole backups. Whoever changes single customers does it by id. */
export const saveLocalCustomers = (list: readonly Customer[]): Promise<void> => writeLocalCustomersRaw(list);

export const clearLocalCustomers = (): Promise<void> => saveLocalCustomers([]);

export function clearCustomersCache(): void {
  dropCustomersCopy();
  clearNetCustomersCache();
}
