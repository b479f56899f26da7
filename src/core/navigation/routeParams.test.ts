import { describe, expect, it, vi } from 'vitest';

import { backRoute, pathWithParams, readRouteParams } from './routeParams';

/** Returns the path's query parameters as strings, like the router. */
const opened = (path: string, params: object = {}) =>
  readRouteParams(Object.fromEntries(new URL(pathWithParams(path, params), 'http://app').searchParams));

describe('screen parameters', () => {
  it('keep their types and special characters', () => {
    const params = { id: 42, name: '喀什某某酒店 & "朋友"+?', draft: false, list: [{ 电话: null }] };
    expect(opened('/customer-detail', params)).toEqual(params);
  });

  it('come from the path only when none are passed explicitly', () => {
    expect(opened('/network/users?from=/network/account')).toEqual({ from: '/network/account' });
    expect(opened('/network/users?from=/network/account', { id: 7 })).toEqual({ id: 7 });
  });

  it("fall back to the path when those passed can't be encoded or decoded", () => {
    const log = vi.spyOn(console, 'error').mockImplementation(() => undefined);
    for (const broken of ['%%%', 'e30x', 'bnVsbA==', 'WzFd']) {
      expect(readRouteParams({ __safeRouterPayload__: broken, id: '7' })).toEqual({ id: '7' });
    }
    expect(opened('/customer-detail?id=7', { big: 1n })).toEqual({ id: '7' });
    expect(log).toHaveBeenCalledWith('[SafeRouter]', 'serialize failed:', expect.any(String));
    log.mockRestore();
  });
});

it.each([
  ['/network/account', '/network/account'],
  [['/stats', '/other'], '/stats'],
  ['https://elsewhere.example', '/default'],
  ['/a?b=1', '/default'],
  ['/a.b', '/default'],
  ['/a b', '/default'],
  ['/', '/default'],
  ['', '/default'],
  [undefined, '/default'],
])('the return path %j leads to %s', (from, route) => {
  expect(backRoute(from, '/default')).toBe(route);
});
