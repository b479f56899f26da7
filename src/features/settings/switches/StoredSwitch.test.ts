import { expect, it } from 'vitest';

import { isKeepAliveEnabled, setKeepAliveEnabled } from '@/core/guards/keepAlive';
import { getCameraAutoOpen, setCameraAutoOpen } from '@/core/start/cameraAutoOpen';
import { keyValueFaults } from '@/platform/keyValue/index.node';

import { StoredSwitch } from './StoredSwitch';

it.each([
  ['reports it', { read: getCameraAutoOpen, write: setCameraAutoOpen }],
  ["doesn't report it", { read: isKeepAliveEnabled, write: setKeepAliveEnabled }],
])("returns to the stored value when a change can't be saved and the store %s", async (_, store) => {
  const stored = new StoredSwitch(store, true);
  keyValueFaults.fail = (operation) => operation === 'set';
  const flip = stored.flip(false);
  expect(stored.current().isOn).toBe(false);
  expect([await flip, stored.current().isOn]).toEqual([false, true]);

  keyValueFaults.fail = null;
  await Promise.all([stored.load(), stored.flip(true), stored.flip(false)]);
  expect([await store.read(), stored.current().isOn]).toEqual([false, false]);
});
