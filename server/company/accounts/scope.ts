import type { Company } from '../base/company';
import { allOf, type Condition, where } from '../base/store';
import { forbidden } from '../http/refusal';
import { findUsers, type User } from './users';

/** How far a caller sees, from narrow to wide. */
const SCOPES = ['self', 'own_group', 'team', 'all'] as const;
export type Scope = (typeof SCOPES)[number];

export const widest = (...scopes: Scope[]): Scope =>
  SCOPES[Math.max(...scopes.map((scope) => SCOPES.indexOf(scope)))]!;
const narrowest = (...scopes: Scope[]): Scope =>
  SCOPES[Math.min(...scopes.map((scope) => SCOPES.indexOf(scope)))]!;

export const isAdministrator = (user: User) => user.role === 'super_admin' || user.role === 'admin';
export const isTeamManager = (user: User) => user.role === 'team_owner' || user.role === 'team_admin';

/** What the caller sees: the role decides, for ordinary users the account's own setting. */
export function scopeOf(user: User): Scope {
  if (isAdministrator(user)) return 'all';
  if (isTeamManager(user)) return 'team';
  return user.viewScope === 'group' ? 'own_group' : user.viewScope;
}

/** How far a map shows records, stripped ones included. The setting of one map never widens the common one. */
export function mapScopeOf(company: Company, user: User, map: 'customer' | 'lead'): Scope {
  const cap = narrowest(company.settings.get('map_scope'), company.settings.get(`map_${map}`));
  return widest(scopeOf(user), cap);
}

/**
 * Records within a scope. A record belongs to the team and group its owner is in now; only a record without owner has
 * a team and group of its own. `alias` is the table's name in the query; it has `owner_id`, `team_id` and `group_id`.
 * For tables whose records always have an owner, use `ownedInScope`.
 */
export function inScope(user: User, alias: string, scope = scopeOf(user)): Condition {
  const owned = ownedInScope(user, `${alias}.owner_id`, scope);
  const [id, column] = scope === 'team' ? [user.teamId, 'team_id'] : [user.groupId, 'group_id'];
  if (scope === 'all' || scope === 'self' || !id) return owned;
  return where(`${owned.sql} OR (${alias}.owner_id IS NULL AND ${alias}.${column} = ?)`, ...owned.values, id);
}

/** Records whose owner (author, uploader, creator) is within a scope. `column` holds a phone number. */
export function ownedInScope(user: User, column: string, scope = scopeOf(user)): Condition {
  if (scope === 'all') return where('1');
  const [id, membership] = scope === 'team' ? [user.teamId, 'team_id'] : [user.groupId, 'group_id'];
  if (scope === 'self' || !id) return where(`${column} = ?`, user.id);
  return where(`${column} = ? OR ${column} IN (SELECT id FROM users WHERE ${membership} = ?)`, user.id, id);
}

/** The people whose records the caller sees, the caller included. Accounts waiting for review have none. */
export const peopleInScope = (company: Company, user: User, scope = scopeOf(user)): User[] =>
  findUsers(company, allOf(ownedInScope(user, 'u.id', scope), where('u.pending_review = 0')));

export const seesPerson = (company: Company, user: User, phone: string, scope = scopeOf(user)): boolean =>
  company.db.count('users u', allOf(ownedInScope(user, 'u.id', scope), where('u.id = ?', phone))) > 0;

/** Deleting needs the flag or an administrator; authors delete their own entries without asking here. */
export const mayDelete = (user: User) => user.canDelete || isAdministrator(user);

/** Administrators, and the owner and administrators of that very team. */
export const managesTeam = (user: User, teamId: string | null) =>
  isAdministrator(user) || (isTeamManager(user) && teamId !== null && user.teamId === teamId);

export function demand(allowed: boolean, text?: string): asserts allowed {
  if (!allowed) throw forbidden(text);
}
