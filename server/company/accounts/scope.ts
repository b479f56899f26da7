import type { Company } from '../base/company';
import { allOf, type Condition, where } from '../base/store';
import { forbidden } from '../http/refusal';
import { findUsers, type User } from './users';

/** Whose records a user can see, from narrowest to widest. */
const SCOPES = ['self', 'own_group', 'team', 'all'] as const;
export type Scope = (typeof SCOPES)[number];

export const widest = (...scopes: Scope[]): Scope =>
  SCOPES[Math.max(...scopes.map((scope) => SCOPES.indexOf(scope)))]!;
const narrowest = (...scopes: Scope[]): Scope =>
  SCOPES[Math.min(...scopes.map((scope) => SCOPES.indexOf(scope)))]!;

export const isAdministrator = (user: User) => user.role === 'super_admin' || user.role === 'admin';
export const isTeamManager = (user: User) => user.role === 'team_owner' || user.role === 'team_admin';

/** Returns whose records the user can see: by role, for ordinary users by the account's setting. */
export function scopeOf(user: User): Scope {
  if (isAdministrator(user)) return 'all';
  if (isTeamManager(user)) return 'team';
  return user.viewScope === 'group' ? 'own_group' : user.viewScope;
}

/**
 * Returns whose records a map shows, including those that it shows without contact details. The setting of a
 * single map can only narrow the common one.
 */
export function mapScopeOf(company: Company, user: User, map: 'customer' | 'lead'): Scope {
  const cap = narrowest(company.settings.get('map_scope'), company.settings.get(`map_${map}`));
  return widest(scopeOf(user), cap);
}

/**
 * Returns the condition for records within a scope. A record belongs to its owner's current team and group;
 * only a record without an owner has its own. `alias` is the table's name in the query; the table needs
 * `owner_id`, `team_id` and `group_id`. Use `ownedInScope` for tables whose records always have an owner.
 */
export function inScope(user: User, alias: string, scope = scopeOf(user)): Condition {
  const owned = ownedInScope(user, `${alias}.owner_id`, scope);
  const [id, column] = scope === 'team' ? [user.teamId, 'team_id'] : [user.groupId, 'group_id'];
  if (scope === 'all' || scope === 'self' || !id) return owned;
  return where(`${owned.sql} OR (${alias}.owner_id IS NULL AND ${alias}.${column} = ?)`, ...owned.values, id);
}

/** Returns the condition for records whose owner or author is in scope. `column` holds their phone number. */
export function ownedInScope(user: User, column: string, scope = scopeOf(user)): Condition {
  if (scope === 'all') return where('1');
  const [id, membership] = scope === 'team' ? [user.teamId, 'team_id'] : [user.groupId, 'group_id'];
  if (scope === 'self' || !id) return where(`${column} = ?`, user.id);
  return where(`${column} = ? OR ${column} IN (SELECT id FROM users WHERE ${membership} = ?)`, user.id, id);
}

/** Returns the people whose records the user can see, including the user, but no accounts awaiting review. */
export const peopleInScope = (company: Company, user: User, scope = scopeOf(user)): User[] =>
  findUsers(company, allOf(ownedInScope(user, 'u.id', scope), where('u.pending_review = 0')));

export const seesPerson = (company: Company, user: User, phone: string, scope = scopeOf(user)): boolean =>
  company.db.count('users u', allOf(ownedInScope(user, 'u.id', scope), where('u.id = ?', phone))) > 0;

/** Returns whether the user may delete records. Routes let authors delete their own entries without this. */
export const mayDelete = (user: User) => user.canDelete || isAdministrator(user);

/** Returns whether the user is an administrator, or the owner or an administrator of this team. */
export const managesTeam = (user: User, teamId: string | null) =>
  isAdministrator(user) || (isTeamManager(user) && teamId !== null && user.teamId === teamId);

export function requirePermission(allowed: boolean, text?: string): asserts allowed {
  if (!allowed) throw forbidden(text);
}
