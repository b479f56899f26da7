import { beforeEach, describe, expect, it, vi } from 'vitest';

import {
  clearNetCustomersCache,
  fetchNetCustomersCached,
  getNetListCache,
  NET_LIST_CACHE_TTL_MS,
  netListCacheEpoch,
  netListCacheKey,
  setNetListCache,
} from './networkListCache';

beforeEach(clearNetCustomersCache);

describe('network list cache', () => {
  it('gives equal filters one key', () => {
    expect(netListCacheKey({ status: '有意向', keyword: '', page: 0, map: null })).toBe(
      'page=0&status=有意向',
    );
    expect(netListCacheKey({ page: 0, status: '有意向' })).toBe('page=0&status=有意向');
    expect(netListCacheKey()).toBe('');
  });

  it('caches a list for 15 seconds and keeps only the six latest lists', () => {
    vi.useFakeTimers();
    try {
      for (const key of ['a', 'b', 'c', 'd', 'e', 'f', 'g']) setNetListCache('customers', key, [key]);
      expect(getNetListCache('customers', 'a')).toBeNull();
      vi.advanceTimersByTime(NET_LIST_CACHE_TTL_MS);
      expect(getNetListCache('customers', 'b')).toEqual(['b']);
      vi.advanceTimersByTime(1);
      expect(getNetListCache('customers', 'b')).toBeNull();
    } finally {
      vi.useRealTimers();
    }
  });

  it('shares one load between callers and loads again after a failure', async () => {
    const load = vi.fn().mockRejectedValueOnce(new Error('客户列表加载失败')).mockResolvedValue(['x']);
    const first = [1, 2, 3].map(() => fetchNetCustomersCached('', load));
    expect((await Promise.allSettled(first)).map(({ status }) => status)).toEqual(Array(3).fill('rejected'));
    expect(load).toHaveBeenCalledTimes(1);
    expect(await fetchNetCustomersCached('', load)).toEqual(['x']);
    expect(await fetchNetCustomersCached('', load)).toEqual(['x']);
    expect(load).toHaveBeenCalledTimes(2);
  });

  it("doesn't cache a list whose load began before a clear", async () => {
    let answer: (list: string[]) => void = () => {};
    const before = fetchNetCustomersCached('', () => new Promise<string[]>((resolve) => (answer = resolve)));
    await Promise.resolve();
    const epoch = netListCacheEpoch();
    clearNetCustomersCache();
    expect(netListCacheEpoch()).toBe(epoch + 1);
    answer(['old']);
    expect(await before).toEqual(['old']);
    expect(await fetchNetCustomersCached('', async () => ['new'])).toEqual(['new']);
  });
});
