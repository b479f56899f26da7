import { mapScopeOf, peopleInScope, type Scope, scopeOf, widest } from '../accounts/scope';
import { nameOf, type User, userRecord } from '../accounts/users';
import type { Company } from '../base/company';
import { type Condition, where } from '../base/store';
import type { Family } from '../http/family';
import { signedIn } from '../http/routes';

/** Returns the condition for groups that lie entirely within a scope. */
function groupsIn(user: User, scope: Scope): Condition {
  if (scope === 'all') return where('1');
  if (scope === 'team') return where('team_id = ?', user.teamId);
  return scope === 'own_group' ? where('id = ?', user.groupId) : where('0');
}

/** Returns the scope of a filter's groups, which can be wider on maps and in the floating filter. */
function filterScope(company: Company, user: User, query: Partial<Record<string, string>>): Scope {
  const floating = query.ff === '1' ? company.settings.get('floating_filter_scope') : 'self';
  const map = query.map ? mapScopeOf(company, user, query.map === 'lead' ? 'lead' : 'customer') : 'self';
  return widest(scopeOf(user), floating, map);
}

interface Group {
  id: string;
  name: string;
  teamId: string;
}

export const filters: Family = {
  routes: [
    signedIn.get('/api/v1/filter/groups', ({ company, user, query }) => {
      const condition = groupsIn(user, filterScope(company, user, query));
      return company.db
        .all<Group>(
          `SELECT id, name, team_id AS teamId FROM team_groups WHERE ${condition.sql} ORDER BY rowid`,
          ...condition.values,
        )
        .map((group) => ({ ...group, team_id: group.teamId }));
    }),

    signedIn.get('/api/v1/filter/group-names', ({ company }) =>
      company.db.all('SELECT id, name FROM team_groups ORDER BY rowid'),
    ),

    signedIn.get('/api/v1/filter/team-members', ({ company, user }) => {
      const scope = widest(mapScopeOf(company, user, 'customer'), mapScopeOf(company, user, 'lead'));
      return peopleInScope(company, user, scope).map((person) => ({
        ...userRecord(person),
        user_id: person.id,
        name: nameOf(person),
      }));
    }),
  ],
};
