/**
 * Telephone leads, for every screen and in both editions: in the phone's own table offline, on the backend in the
 * network edition. There leads meant for their user alone stay on the phone, and what finds no network waits in a queue
 * and counts as saved.
 */
export { consumeOutcallDirty, markOutcallDirty } from './leadStore/changeMark';
export type { LeadFilters } from './leadStore/onBackend';
export { clearLeadsOnPhone } from './leadStore/onPhone';
export {
  getLocalOutcallCustomer,
  getLocalOutcallCustomers,
  readLocalOutcallCustomers,
} from './leadStore/reading';
export { initOutcallTable } from './leadStore/tables';
export {
  addLocalOutcallCustomer,
  addLocalOutcallCustomers,
  deleteLocalOutcallCustomer,
  deleteLocalOutcallCustomers,
  saveLocalOutcallCustomers,
  updateLocalOutcallCustomer,
} from './leadStore/writing';
