import { type Family } from './family';
import { type Settings } from './settings';
import { type Store } from './store';
import { type ServiceTime } from './time';
import { type FileStore } from './files';

/** What every part of the service works with. */
export interface Company {
  readonly db: Store;
  readonly time: ServiceTime;
  readonly settings: Settings;
  readonly files: FileStore;
  readonly env: Readonly<Record<string, string | undefined>>;
  readonly families: readonly Family[];
}
