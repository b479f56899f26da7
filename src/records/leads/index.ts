/**
 * Telephone leads, for all screens and both editions. Offline they are stored in a table on the phone, in the
 * network edition on the backend. There, private leads stay on the phone, and whatever can't be sent yet waits
 * in a queue and counts as saved.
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
  leadIdMapping,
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
