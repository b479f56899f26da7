import type { FileStore } from '../files/files';
import type { Family } from '../http/family';
import type { Settings } from '../settings/records';
import type { Store } from './store';
import type { ServiceTime } from './time';

/** Context that all parts of the service share. */
export interface Company {
  readonly db: Store;
  readonly time: ServiceTime;
  readonly settings: Settings;
  readonly files: FileStore;
  readonly env: Readonly<Record<string, string | undefined>>;
  readonly families: readonly Family[];
}
