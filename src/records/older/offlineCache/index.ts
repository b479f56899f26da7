/**
 * Data that an older version stored on the phone in the offline edition: lists, the sign-in, and cached answers
 * of the backend. The lists are still shown and sent, but only answers are still added.
 */
export * from './account';
export * from './answers';
export * from './delivery';
export * from './lists';
export { removeOlderRecords } from './stores';
