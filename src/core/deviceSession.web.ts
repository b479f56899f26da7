import { registerDevice } from '@/platform/device.web';
import { keyValue } from '@/platform/keyValue';

import { inTurn } from './async';
import { SESSION } from './netToken';
import { secureSet } from './secureStore';

/** `__device.session`: what the app has stored, so that a test can begin in the middle of its life. */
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
