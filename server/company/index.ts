import { existsSync, mkdirSync, renameSync } from 'node:fs';
import path from 'node:path';

import type { Watcher } from '../shared/wire';
import { administration } from './administration';
import type { Company } from './base/company';
import { createTables, schemaVersion } from './base/schema';
import { Store } from './base/store';
import { ServiceTime } from './base/time';
import { families } from './families';
import { FileStore } from './files/files';
import { Service } from './http/service';
import { seedCompany } from './seed';
import { Settings } from './settings/records';

const DEFAULT_ZONE = 'Asia/Shanghai';

interface CompanyOptions {
  /** Path of the SQLite file, or `:memory:`. */
  databaseFile: string;
  uploadFolder: string;
  /** Returns the time in epoch milliseconds; by default that of the system's clock. */
  clock?: () => number;
  /** Whether an empty database gets the demonstration data. */
  seed?: boolean;
  env?: Record<string, string | undefined>;
  watcher?: Watcher;
}

/** Returns the schema version of a database; 0 if it is new. */
const schemaVersionOf = (db: Store) => db.sqlite.pragma('user_version', { simple: true }) as number;

/** Opens the database. One with an outdated schema is renamed, not deleted, and a new one is created. */
function openDatabase(file: string): Store {
  if (file === ':memory:') return new Store(file);
  mkdirSync(path.dirname(file), { recursive: true });
  const db = new Store(file);
  if ([0, schemaVersion(families)].includes(schemaVersionOf(db))) return db;
  db.close();
  let aside = 1;
  while (existsSync(`${file}.${aside}`)) aside += 1;
  renameSync(file, `${file}.${aside}`);
  console.log(`[company] tables have changed: the old database is now ${file}.${aside}`);
  return new Store(file);
}

/** Creates the company's backend, with its database, endpoints and the actions of its administrators. */
export function createCompany(options: CompanyOptions) {
  const env = options.env ?? process.env;
  const db = openDatabase(options.databaseFile);
  const time = new ServiceTime(options.clock ?? Date.now, env.SERVICE_TZ || DEFAULT_ZONE);
  const company: Company = {
    db,
    time,
    settings: new Settings(db),
    files: new FileStore(options.uploadFolder, time),
    env,
    families,
  };
  if (schemaVersionOf(db) === 0) {
    db.transaction(() => {
      createTables(db, families);
      if (options.seed) seedCompany(company);
    });
  }
  const service = new Service(company, options.watcher);

  return {
    ...company,
    ...administration(company),
    start: (port: number) => service.start(port),
    /** Ends the connections; the database stays open, so that the service can start again. */
    pause: () => service.stop(),
    async stop(): Promise<void> {
      await service.stop();
      db.close();
    },
  };
}

export type RunningCompany = ReturnType<typeof createCompany>;
