import { randomBytes, scrypt, scryptSync, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';

import { checkPasswordLocal } from '../../../src/features/accounts/passwords/passwordRules';

const derive = promisify(scrypt) as (password: string, salt: Buffer, length: number) => Promise<Buffer>;

const SALT_BYTES = 16;
const KEY_BYTES = 32;
/** Number of recent passwords, including the current one, that can't be used again. */
export const REMEMBERED = 3;

/** Returns the error message for the first rule that a new password breaks, or null if it is valid. */
export const passwordProblem = (password: string, phone: string): string | null =>
  checkPasswordLocal(password, phone).msg || null;

const written = (salt: Buffer, key: Buffer) => `${salt.toString('hex')}:${key.toString('hex')}`;

export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(SALT_BYTES);
  return written(salt, await derive(password, salt, KEY_BYTES));
}

/** Hashes a password synchronously, for the seed data. */
export function hashPasswordNow(password: string): string {
  const salt = randomBytes(SALT_BYTES);
  return written(salt, scryptSync(password, salt, KEY_BYTES));
}

/**
 * Hash to compare with when there is no account, so that the answer takes as long as for a wrong password.
 */
const NOBODY = written(Buffer.alloc(SALT_BYTES), Buffer.alloc(KEY_BYTES));

export async function passwordMatches(password: string, hash = NOBODY): Promise<boolean> {
  const [salt, key] = hash.split(':').map((part) => Buffer.from(part, 'hex'));
  return timingSafeEqual(await derive(password, salt!, KEY_BYTES), key!);
}
