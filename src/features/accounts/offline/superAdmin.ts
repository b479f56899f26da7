import { SUPER_ADMIN } from '@/config';
import { keyValue } from '@/platform/keyValue';

import { sha256Hex } from './digest';

/** The offline edition's super-administrator, who exists only where the build names one. */
export const SUPER_ADMIN_USERNAME = SUPER_ADMIN.username;

/** The password and all that handles it are offered to a sign-in of its own; there is none. */
const HASH_KEY = 'super_admin_password_hash';
const HASH_LENGTH = 64;

/** An empty phone is nobody's, also where the build names nobody. */
export const isSuperAdmin = (phone: string): boolean => phone !== '' && phone === SUPER_ADMIN_USERNAME;

/** The stored hash, else that of the build. */
export async function getSuperAdminPasswordHash(): Promise<string> {
  const stored = await keyValue.get(HASH_KEY).catch(() => null);
  return stored?.length === HASH_LENGTH ? stored : SUPER_ADMIN.passwordHash;
}

export const setSuperAdminPasswordHash = (hash: string): Promise<void> => keyValue.set(HASH_KEY, hash);

export const generatePasswordHash = (password: string, salt: string): Promise<string> =>
  sha256Hex(`${salt}:${password}`);

export async function verifySuperAdminPassword(password: string): Promise<boolean> {
  if (!SUPER_ADMIN.passwordSalt) return false;
  return (
    (await generatePasswordHash(password, SUPER_ADMIN.passwordSalt)) === (await getSuperAdminPasswordHash())
  );
}
