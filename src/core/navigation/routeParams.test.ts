import { describe, expect, it, vi } from 'vitest';

import { backRoute, pathWithParams, readRouteParams } from './routeParams';

/** What a router makes of the path: its query pairs as texts. */
const opened = (path: string, params: object = {}) =>
  readRouteParams(Object.fromEntries(new URL(pathWithParams(path, params), 'http://app').searchParams));

describe('parameters of a screen', () => {
  it('arrive with their types and texts', () => {
    const params = { id: 42, name: '喀什某某酒店 & "朋友"+?', draft: false, list: [{ 电话: null }] };
    expect(opened('/customer-detail', params)).toEqual(params);
  });

  it('are those of the path when none were packed, and only the packed ones otherwise', () => {
    expect(opened('/network/users?from=/network/account')).toEqual({ from: '/network/account' });
    expect(opened('/network/users?from=/network/account', { id: 7 })).toEqual({ id: 7 });
  });

  it('are those of the path when the packed text is broken or nothing could be packed', () => {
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
])('a way back from %j leads to %s', (from, route) => {
  expect(backRoute(from, '/default')).toBe(route);
});
