import { objectStore } from './indexedDb.web';

/** What the phone itself keeps across starts of the app: permissions, calendar, notifications. */
export const deviceStore = objectStore('device');
