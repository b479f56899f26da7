import { expect, it } from 'vitest';

import { storedEntries } from '@/platform/keyValue/index.node';
import { secureEntries } from '@/platform/secureStore/index.node';

import {
  clearNetSession,
  createSessionEndCheck,
  getNetRefreshToken,
  getNetSessionExpiry,
  getNetUser,
  isNetLoggedIn,
  isNetSessionExpired,
  saveNetSession,
  saveNetSessionExpiry,
} from './netToken';

const USER = { id: '1', phone: '139', nickname: '小王', role: 'user', realName: null };

it.each([
  [' 2020-01-01T00:00:00Z ', Date.UTC(2020, 0, 1), true],
  ['2120-01-01T00:00:00Z', Date.UTC(2120, 0, 1), false],
  ['bald', 0, false],
  ['  ', 0, false],
  [null, 0, false],
])("reads the session's expiry %j as %d, expired: %s", async (value, expiry, isExpired) => {
  storedEntries.set('net_session_expires_at', '2000-01-01T00:00:00Z');
  await saveNetSessionExpiry(value);
  expect([await getNetSessionExpiry(), await isNetSessionExpired()]).toEqual([expiry, isExpired]);
});

it('the session survives a new access token alone and an unreadable user record', async () => {
  await saveNetSession('one', 'refresh', USER);
  await saveNetSession('two', '', null);
  expect([await getNetRefreshToken(), await getNetUser()]).toEqual(['refresh', USER]);
  secureEntries.set('net_user_info', '{');
  expect([await getNetUser(), await isNetLoggedIn()]).toEqual([null, true]);
});

it('discards tokens that arrive after the session has ended', async () => {
  await saveNetSession('one', 'refresh', USER);
  const hasEnded = createSessionEndCheck();
  const clearing = clearNetSession();
  expect(await saveNetSession('late', 'late', USER, hasEnded)).toBe(false);
  await clearing;
  expect(secureEntries.size).toBe(0);
});
