/**
 * What an older version kept on the phone in the offline edition: its lists, its sign-in and answers of the backend.
 * The lists are still shown and sent; only answers are still added.
 */
export * from './account';
export * from './answers';
export * from './delivery';
export * from './lists';
export { removeOlderRecords } from './stores';
