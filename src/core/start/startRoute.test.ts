import { describe, expect, it } from 'vitest';

import { saveNetSession } from '@/core/session/netToken';
import { keyValueFaults, storedEntries } from '@/platform/keyValue/index.node';

import { decideRoute } from './startRoute';

const AGREED = { agreed_offline: 'true', agreed_network: 'true' };

describe('the first screen after a start', () => {
  it.each([
    ['a fresh install', {}, false, '/startup-agreement'],
    [
      'an edition without consent',
      { app_mode: 'offline', agreed_network: 'true' },
      false,
      '/startup-agreement',
    ],
    ['an empty consent', { agreed_network: '' }, true, '/startup-agreement'],
    [
      'the offline edition, signed in',
      { ...AGREED, app_mode: 'offline', isLoggedIn: 'true' },
      false,
      '/(tabs)',
    ],
    [
      'the offline edition with an invalid sign-in flag',
      { ...AGREED, app_mode: 'offline', isLoggedIn: '1' },
      true,
      '/offline-login',
    ],
    ['the network edition, signed in', { ...AGREED, app_mode: 'Offline' }, true, '/network'],
    ['the network edition, signed out', { ...AGREED, isLoggedIn: 'true' }, false, '/network-login'],
  ])('is right for %s', async (_state, entries, hasSession, route) => {
    for (const [key, value] of Object.entries(entries)) storedEntries.set(key, value);
    if (hasSession) await saveNetSession('access');
    expect(await decideRoute()).toBe(route);
  });

  it.each([
    ['app_mode', '/network-login'],
    ['agreed_offline', '/startup-agreement'],
    ['isLoggedIn', '/offline-login'],
  ])("treats %s as missing when it can't be read", async (broken, route) => {
    for (const [key, value] of Object.entries({ ...AGREED, app_mode: 'offline', isLoggedIn: 'true' })) {
      storedEntries.set(key, value);
    }
    keyValueFaults.fail = (operation, key) => operation === 'get' && key === broken;
    expect(await decideRoute()).toBe(route);
  });
});
