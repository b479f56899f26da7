/**
 * The queues of the network edition, one for customers and one for leads. Every save is stored here before any
 * request, and sent from here. Screens show it as saved.
 */
export { mayComeFrom, withUnsentSaves } from './unsentSaves';
export { conflictingValues } from './conflicts';
export { isOfRecord } from './decisions';
export { type DuplicateCheck, FORM_WAIT_MS, sendAgain, type Sent, storeAndSend } from './forms';
export { isNeverSent } from './neverSent';
export { savedText, waitingLine } from './messages';
export { isNetworkError } from './networkError';
export {
  type ComparisonRules,
  createsRecord,
  isRefusedChange,
  kindOf,
  registerPart,
  type SendContext,
  StaysHereError,
} from './parts';
export {
  ID_ENTRIES,
  inRecordTurn,
  keepIds,
  isPendingId,
  presentId,
  recordIdsRead,
  registerIdFollower,
  wasCreatedHere,
  withPresentIds,
} from './recordIds';
export { type Body, type Part, partOfOlder, type Save } from './saves';
export { onNextSent, onSent, sentRuns } from './runs';
export { type FlushResult, type PartFailure, sendFirst, sendWaiting } from './sender';
export { type NewSave, saveStore, type SaveStore } from './store';
