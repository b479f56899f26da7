import { afterEach, expect, it, vi } from 'vitest';

import { storedEntries } from '@/platform/keyValue/index.node';

import { sha256Hex, uuid } from './digest';

afterEach(() => {
  vi.unstubAllEnvs();
  vi.resetModules();
});

it.each([
  ['abc', 'ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad'],
  ['电力', 'ef242752b32ec6e00a359f3ea89021047ec1a01468fc1e754171606d59dc720c'],
])('computes the SHA-256 digest of %s', async (text, digest) => {
  expect(await sha256Hex(text)).toMatch(digest);
});

it('creates unique version 4 UUIDs', () => {
  expect(uuid()).toMatch(/^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/);
  expect(uuid()).not.toBe(uuid());
});

it('accepts no super-administrator password unless the build configures one', async () => {
  const { generatePasswordHash, isSuperAdmin, setSuperAdminPasswordHash, verifySuperAdminPassword } =
    await import('./superAdmin');
  expect(isSuperAdmin('')).toBe(false);
  expect(await verifySuperAdminPassword('')).toBe(false);
  await setSuperAdminPasswordHash(await generatePasswordHash('Kunlun2026', ''));
  expect(await verifySuperAdminPassword('Kunlun2026')).toBe(false);
});

it('checks the password against the stored hash, or else the one from the build', async () => {
  const salt = 'a-salt-of-twenty-eight-chars';
  vi.stubEnv('EXPO_PUBLIC_SUPER_ADMIN_PASSWORD_SALT', salt);
  vi.stubEnv('EXPO_PUBLIC_SUPER_ADMIN_PASSWORD_HASH', await sha256Hex(`${salt}:Kunlun2026`));
  vi.resetModules();
  const { generatePasswordHash, setSuperAdminPasswordHash, verifySuperAdminPassword } =
    await import('./superAdmin');
  expect(await verifySuperAdminPassword('Kunlun2026')).toBe(true);
  expect(await verifySuperAdminPassword('kunlun2026')).toBe(false);
  storedEntries.set('super_admin_password_hash', 'too short');
  expect(await verifySuperAdminPassword('Kunlun2026')).toBe(true);
  await setSuperAdminPasswordHash(await generatePasswordHash('Pamir2028x', salt));
  expect(await verifySuperAdminPassword('Kunlun2026')).toBe(false);
  expect(await verifySuperAdminPassword('Pamir2028x')).toBe(true);
});
