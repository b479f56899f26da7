import { SUPER_ADMIN } from '@/config';
import { keyValue } from '@/platform/keyValue';

import { sha256Hex } from './digest';

/** The super administrator of the offline edition, who only exists when the build contains one. */
export const SUPER_ADMIN_USERNAME = SUPER_ADMIN.username;

/** The functions for the password below are offered to screens; none calls them. */
const HASH_KEY = 'super_admin_password_hash';
const HASH_LENGTH = 64;

/** Tells whether this is the super administrator's phone number. An empty one never is. */
export const isSuperAdmin = (phone: string): boolean => phone !== '' && phone === SUPER_ADMIN_USERNAME;

/** Returns the stored hash, or that of the build. */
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
