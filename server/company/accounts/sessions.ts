import { createHash, randomBytes, randomUUID } from 'node:crypto';

import type { Company } from '../base/company';
import { DAY, HOUR, SECOND } from '../base/time';
import { Refusal } from '../http/refusal';
import { findUser, type User } from './users';

export interface Session {
  id: string;
  userId: string;
  expiresAt: number;
  revoked: boolean;
}

interface NewSession {
  token: string;
  refreshToken: string;
  expiresAt: number;
}

const ACCESS_TTL = 2 * HOUR;
const SESSION_TTL = 30 * DAY;
/** Expired sessions are kept this long, so that a phone that was offline still learns why it was signed out. */
const MEMORY = 30 * DAY;

const lifetime = (seconds: string | undefined, otherwise: number) =>
  seconds ? Number(seconds) * SECOND : otherwise;
const newToken = () => randomBytes(32).toString('base64url');
const hashOf = (token: string) => createHash('sha256').update(token).digest('hex');

const sessionExpired = () => new Refusal(401, '登录已过期，请重新登录', 'TOKEN_EXPIRED');
const sessionRevoked = () => new Refusal(401, '账号已被强制下线', 'SESSION_REVOKED');
const accountDisabled = () => new Refusal(403, '账号已被禁用', 'ACCOUNT_DISABLED');
const underMaintenance = () => new Refusal(403, '系统维护中', 'MAINTENANCE');

function issueAccessToken({ db, time, env }: Company, sessionId: string): string {
  const token = newToken();
  const expiresAt = time.now() + lifetime(env.ACCESS_TTL, ACCESS_TTL);
  db.insert('access_tokens', { hash: hashOf(token), session_id: sessionId, expires_at: expiresAt });
  return token;
}

export function openSession(company: Company, userId: string): NewSession {
  const { db, time, env } = company;
  const now = time.now();
  const id = randomUUID();
  const refreshToken = newToken();
  const expiresAt = now + lifetime(env.SESSION_TTL, SESSION_TTL);
  return db.transaction(() => {
    db.run('DELETE FROM sessions WHERE expires_at < ?', now - MEMORY);
    db.insert('sessions', {
      id,
      user_id: userId,
      refresh_hash: hashOf(refreshToken),
      expires_at: expiresAt,
      created_at: now,
    });
    return { token: issueAccessToken(company, id), refreshToken, expiresAt };
  });
}

export function refuseUnderMaintenance(company: Company, role: string): void {
  if (company.settings.get('maintenance') && role !== 'super_admin') throw underMaintenance();
}

type Found = Session & { tokenExpiresAt: number };

/**
 * Validates a session. Other reasons take precedence over "expired": the app reacts to "expired" by renewing
 * the token and retrying, but tells the user when the session was revoked.
 */
function judged(company: Company, found: Found | undefined): { user: User; session: Session } {
  if (!found) throw sessionExpired();
  if (found.revoked) throw sessionRevoked();
  const user = findUser(company, found.userId)!;
  if (user.status !== 'enabled') throw accountDisabled();
  refuseUnderMaintenance(company, user.role);
  if (Math.min(found.tokenExpiresAt, found.expiresAt) <= company.time.now()) throw sessionExpired();
  return { user, session: found };
}

const SESSION = 's.id, s.user_id AS userId, s.expires_at AS expiresAt, s.revoked';

/** Returns the user and session of an access token. Throws a `Refusal` if the token is no longer valid. */
export function authenticate(company: Company, token: string | null) {
  const found = token
    ? company.db.one<Found>(
        `SELECT ${SESSION}, a.expires_at AS tokenExpiresAt
         FROM access_tokens a JOIN sessions s ON s.id = a.session_id WHERE a.hash = ?`,
        hashOf(token),
      )
    : undefined;
  return judged(company, found);
}

/** Issues a new access token. The refresh token and the end of the session don't change. */
export function renewSession(
  company: Company,
  refreshToken: string | null,
): { token: string; expiresAt: number } {
  const found = refreshToken
    ? company.db.one<Found>(
        `SELECT ${SESSION}, s.expires_at AS tokenExpiresAt FROM sessions s WHERE s.refresh_hash = ?`,
        hashOf(refreshToken),
      )
    : undefined;
  const { session } = judged(company, found);
  return { token: issueAccessToken(company, session.id), expiresAt: session.expiresAt };
}

export const revokeSession = (company: Company, id: string) =>
  company.db.run('UPDATE sessions SET revoked = 1 WHERE id = ?', id);

/** Revokes all sessions of an account except `keep`. */
export const revokeSessions = (company: Company, userId: string, keep = '') =>
  company.db.run('UPDATE sessions SET revoked = 1 WHERE user_id = ? AND id <> ?', userId, keep);
