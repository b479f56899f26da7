import { inTurn } from '@/core/lib/async';
import { secureSet } from '@/core/storage/secureStore';
import { keyValue } from '@/platform/keyValue';
import { registerDevice } from '@/platform/web/device.web';

import { SESSION } from './netToken';

/** `__device.session`: reads and writes stored entries, so that a browser test can start with existing data. */
registerDevice('session', {
  async store({
    entries = {},
    secrets = {},
  }: {
    entries?: Record<string, string>;
    secrets?: Record<string, string>;
  }) {
    for (const [key, value] of Object.entries(entries)) await keyValue.set(key, value);
    await inTurn(SESSION, async () => {
      for (const [key, value] of Object.entries(secrets)) await secureSet(key, value);
    });
  },
  read: (key: string) => keyValue.get(key),
});
