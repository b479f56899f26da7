import { afterEach, expect, it, vi } from 'vitest';

import { setReachability } from '@/platform/network/index.node';

import { type Connection, watchConnection } from './connection';

afterEach(() => vi.useRealTimers());

it('signals for three seconds that the connection has come back', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  let seen: Connection | undefined;
  setReachability(false);
  const stop = watchConnection((connection) => (seen = connection));
  await vi.waitFor(() =>
    expect(seen).toEqual({ isConnected: false, isOffline: true, justCameOnline: false }),
  );
  setReachability({ isConnected: null, isInternetReachable: false });
  expect(seen).toEqual({ isConnected: true, isOffline: false, justCameOnline: true });
  vi.advanceTimersByTime(2_999);
  expect(seen?.justCameOnline).toBe(true);
  vi.advanceTimersByTime(1);
  expect(seen).toEqual({ isConnected: true, isOffline: false, justCameOnline: false });
  stop();
  setReachability(false);
  expect(seen?.isOffline).toBe(false);
});
