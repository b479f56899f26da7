import { isAdministrator } from '@/core/session/roles';
import { lookUp } from '@/records/base/fields';

/** Whose records a map shows: the user's own group, chosen groups, chosen teams, or all that is loaded. */
export type MapScopeChoice = 'mygroup' | 'group' | 'team' | 'all';

/** The choices from narrow to wide. */
const CHOICES: readonly MapScopeChoice[] = ['mygroup', 'group', 'team', 'all'];

/** How wide each scope is. Includes the view scopes of users, and scopes stored by older versions. */
export const SCOPE_REQUIRED_LEVEL: Readonly<Record<string, number>> = {
  self: 1,
  groupUser: 2,
  user: 2,
  group: 2,
  own_group: 2,
  mygroup: 2,
  team: 3,
  all: 4,
};

/** Levels of the caps that the backend's settings put on a map. */
export const LEVEL_OF_CAP: Readonly<Record<string, number>> = { own_group: 2, team: 3, all: 4 };

const WIDEST_LEVEL = 4;
const levelOfScope = (scope: string) => lookUp(SCOPE_REQUIRED_LEVEL, scope) ?? WIDEST_LEVEL;
const levelOfCap = (cap: string | null | undefined) => lookUp(LEVEL_OF_CAP, cap ?? '') ?? WIDEST_LEVEL;

export const isWithinCap = (scope: string, cap: string): boolean => levelOfScope(scope) <= levelOfCap(cap);

interface ScopedUser {
  role?: string;
  viewScope?: string;
}

/** Returns whose records the user may see in general, whatever the map. */
export function mapEffectiveScope({ role, viewScope }: ScopedUser): 'self' | 'own_group' | 'team' | 'all' {
  if (isAdministrator(role)) return 'all';
  if (role === 'team_admin') return 'team';
  if (viewScope === 'group' || viewScope === 'own_group') return 'own_group';
  return viewScope === 'team' || viewScope === 'all' ? viewScope : 'self';
}

/**
 * Returns the scopes that the user can choose, from narrow to wide. The cap opens scopes to everyone; users who
 * may see more keep that.
 */
export function allowedMapScopesFor(user: ScopedUser, cap?: string | null): MapScopeChoice[] {
  const level = Math.max(levelOfScope(mapEffectiveScope(user)), levelOfCap(cap));
  return CHOICES.filter((scope) => levelOfScope(scope) <= level);
}
