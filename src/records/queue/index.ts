/**
 * Creates and updates of the network edition that found no network wait here, one queue for customers and one for
 * leads, until a flush sends them. Screens show them as saved.
 */
export { isNetworkError } from './networkError';
export { inRecordTurn, isPendingId, presentId, rememberId } from './recordIds';
export { refuseSealedText } from '@/records/base/sealedText';
export { type FlushResult } from './sender';
export { type PendingStep, registerStepRunner, type StepOccasion, type StepRunner } from './steps';
export { type PendingOp, signedInAccount } from './store';
export { pendingQueue } from './queue';
export { type Body } from './store';
