import type { Point } from '../../shared/geo';
import type { Company } from '../base/company';
import { conflict } from '../http/refusal';
import { hashPassword, REMEMBERED } from './passwords';
import type { Role } from './users';

/** Account data that is never sent to clients. */
export interface Secrets {
  passwordHashes: string[];
  pendingReview: boolean;
  tempPasswordUsed: boolean;
  boundDevice: string | null;
  allowedArea: (Point & { radiusKm: number }) | null;
}

export function secretsOf({ db }: Company, id: string): Secrets | null {
  const row = db.one<{ [Field in keyof Secrets]: string | number | null }>(
    `SELECT password_hashes AS passwordHashes, pending_review AS pendingReview,
            temp_password_used AS tempPasswordUsed, bound_device AS boundDevice, allowed_area AS allowedArea
     FROM users WHERE id = ?`,
    id,
  );
  if (!row) return null;
  return {
    passwordHashes: JSON.parse(row.passwordHashes as string),
    pendingReview: !!row.pendingReview,
    tempPasswordUsed: !!row.tempPasswordUsed,
    boundDevice: row.boundDevice as string | null,
    allowedArea: JSON.parse((row.allowedArea as string | null) ?? 'null'),
  };
}

interface NewAccount {
  phone: string;
  password: string;
  displayName: string | null;
  realName: string | null;
  role: Role;
  /** An account waiting for review can't sign in until an administrator enables it. */
  pendingReview?: boolean;
}

const taken = () => conflict('该手机号已注册');

const accountExists = ({ db }: Company, phone: string) => !!db.one('SELECT 1 FROM users WHERE id = ?', phone);

/** Makes an account whose password was checked with `passwordProblem`. */
export async function createAccount(company: Company, account: NewAccount): Promise<void> {
  if (accountExists(company, account.phone)) throw taken();
  const hash = await hashPassword(account.password);
  if (accountExists(company, account.phone)) throw taken();
  company.db.insert('users', {
    id: account.phone,
    display_name: account.displayName,
    real_name: account.realName,
    role: account.role,
    status: account.pendingReview ? 'disabled' : 'enabled',
    pending_review: account.pendingReview ?? false,
    password_hashes: [hash],
    created_at: company.time.now(),
  });
}

/** Replaces the password. A one-time password lets its owner in once, to choose a new one. */
export async function setPassword(company: Company, id: string, password: string, { oneTime = false } = {}) {
  const hash = await hashPassword(password);
  const { passwordHashes } = secretsOf(company, id)!;
  company.db.update('users', id, {
    password_hashes: [hash, ...passwordHashes].slice(0, REMEMBERED),
    must_change_password: oneTime,
    temp_password_used: false,
  });
}
