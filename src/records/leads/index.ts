/**
 * Telephone leads, for every screen and in both editions: in the phone's own table offline, on the backend in the
 * network edition. There leads meant for their user alone stay on the phone, and what finds no network waits in a queue
 * and counts as saved.
 */
export * from './appointments';
export { type FollowupReading, readNetLeadFollowups } from './followups/onBackend';
export { deleteLeadFollowup, saveLeadFollowup } from './followups/saving';
export { serverIdOf } from './followups/waiting';
export { consumeOutcallDirty, markOutcallDirty } from './store/changeMark';
export { conversionPart } from './store/conversion';
export { clearLeadsOnPhone } from './store/onPhone';
export {
  findKnownLead,
  getLocalOutcallCustomer,
  getLocalOutcallCustomers,
  leadIdsHere,
  readLead,
  readLeadList,
  readLocalOutcallCustomers,
} from './store/reading';
export { initOutcallTable } from './store/tables';
export { getPendingLeadCreateViews } from './store/waiting';
export {
  addLocalOutcallCustomer,
  addLocalOutcallCustomers,
  deleteLocalOutcallCustomer,
  deleteLocalOutcallCustomers,
  placeLocalOutcallCustomer,
  type SavedLead,
  saveLocalOutcallCustomers,
  updateLocalOutcallCustomer,
  updateLocalOutcallCustomers,
} from './store/writing';
export * from './leadCache';
export * from './leadFollowups';
export { flushPendingLeadOps, getPendingLeadCount, pendingLeads } from './pendingQueue';
