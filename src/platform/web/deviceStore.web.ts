import { objectStore } from './indexedDb.web';

/** Stores what a phone keeps outside the app: permissions, calendar events and notifications. */
export const deviceStore = objectStore('device');
