import { expect, it } from 'vitest';

import { setForceChangePassword } from '@/core/session/forcePassword';
import { type NetUser, saveNetSession } from '@/core/session/netToken';

import { networkDetour } from './networkGuard';

const user = (role: string, realName: string | null): NetUser => ({
  id: '13900000005',
  phone: '13900000005',
  nickname: '王磊',
  role,
  realName,
});

it.each<[string, NetUser | null, boolean, string, string | null]>([
  ['a complete account', user('user', '王磊'), false, '/network', null],
  ['an account without stored user', null, false, '/network', null],
  ['a missing name', user('user', null), false, '/network', '/network/realname'],
  ['a missing name on its own screen', user('user', ''), false, '/network/realname', null],
  ['a missing name while changing the password', user('user', null), false, '/network/change-password', null],
  ['an administrator without name', user('admin', null), false, '/network', null],
  ['a password to change', user('user', null), true, '/network/realname', '/network/change-password'],
  ['a password being changed', user('user', '王磊'), true, '/network/change-password', null],
])('chooses the right screen for %s', async (_case, stored, mustChange, path, detour) => {
  await saveNetSession('access', 'refresh', stored);
  await setForceChangePassword(mustChange);
  expect(await networkDetour(path)).toBe(detour);
});

it('redirects to the sign-in when nobody is signed in, whatever else is stored', async () => {
  await setForceChangePassword(true);
  expect(await networkDetour('/network/change-password')).toBe('/network-login');
});
