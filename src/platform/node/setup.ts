import { reservePort } from '~server/reservePort';
import { afterEach } from 'vitest';

import { keyValueFaults, storedEntries } from '../keyValue/index.node';
import { secureEntries, secureFaults } from '../secureStore/index.node';
import { forgetSqliteFiles, sqliteFaults } from '../sqlite/index.node';
import { newPhone } from './newPhone';

/** Gives each test file ports of its own. The app's modules read these addresses when they load. */
process.env.EXPO_PUBLIC_API_BASE = `http://127.0.0.1:${await reservePort()}`;
process.env.EXPO_PUBLIC_OUTSIDE_BASE = `http://127.0.0.1:${await reservePort()}`;

/** Every test begins on an empty phone. */
afterEach(() => {
  keyValueFaults.fail = null;
  storedEntries.clear();
  secureFaults.fail = null;
  secureFaults.available = true;
  secureEntries.clear();
  sqliteFaults.fail = null;
  forgetSqliteFiles();
  newPhone();
});
