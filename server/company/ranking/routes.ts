import { ownedInScope, peopleInScope, type Scope, scopeOf } from '../accounts/scope';
import { nameOf, nameSql } from '../accounts/users';
import { allOf, type Condition, where } from '../base/store';
import { customersInScope } from '../customers/records';
import type { Family } from '../http/family';
import { badInput } from '../http/refusal';
import { signedIn } from '../http/routes';
import { boardsOf, DIMENSIONS, type Holder, type NewCustomers } from './boards';
import { boundsOf, periodOf } from './periods';

const SCOPE_LABELS: Record<Scope, string> = {
  self: '仅自己',
  own_group: '本小组',
  team: '本团队',
  all: '全部数据',
};

/** The queries name the person `u`, the group `g` and the team `t`. */
const HOLDER = `u.id AS userId, ${nameSql('u')} AS userName, g.id AS groupId, g.name AS groupName,
  t.id AS teamId, t.name AS teamName, count(*) AS count`;

const newCustomers = (condition: Condition) =>
  `SELECT ${HOLDER}, coalesce(c.status, '待跟进') AS status FROM customers c
   LEFT JOIN users u ON u.id = c.owner_id
   LEFT JOIN team_groups g ON g.id = coalesce(u.group_id, c.group_id)
   LEFT JOIN teams t ON t.id = coalesce(u.team_id, c.team_id, g.team_id)
   WHERE ${condition.sql} GROUP BY u.id, g.id, t.id, c.status`;

const newEntries = (condition: Condition) =>
  `SELECT ${HOLDER} FROM customer_timeline v
   JOIN customers c ON c.id = v.customer_id
   JOIN users u ON u.id = v.created_by
   LEFT JOIN team_groups g ON g.id = u.group_id
   LEFT JOIN teams t ON t.id = u.team_id
   WHERE ${condition.sql} GROUP BY u.id`;

/** Rankings of new customers by owner and of timeline entries by author, within the caller's scope. */
export const rankings: Family = {
  routes: [
    signedIn.get('/api/v1/ranking', ({ company, user, query }) => {
      const dim = query.dim || 'user';
      if (!Object.hasOwn(DIMENSIONS, dim)) throw badInput('未知的排名维度');
      const { label: dimLabel, naming } = DIMENSIONS[dim as keyof typeof DIMENSIONS];
      const period = periodOf(company.time, query);
      const bounds = boundsOf(company.time, period);
      const { team_id, group_id, user_id } = query;

      const counted = allOf(
        customersInScope(company, user),
        where('c.is_draft = 0'),
        team_id && where('t.id = ?', team_id),
        group_id && where('g.id = ?', group_id),
        user_id && where('u.id = ?', user_id),
      );
      const created = allOf(counted, where('c.created_at >= ? AND c.created_at < ?', ...bounds));
      const written = allOf(
        counted,
        where('v.visited_at >= ? AND v.visited_at < ?', ...bounds),
        // Entries by authors outside the caller's scope only count when nothing is filtered.
        (team_id || group_id || user_id) && ownedInScope(user, 'u.id'),
      );

      const scope = scopeOf(user);
      return {
        period: { ...period, dim, dimLabel },
        viewScope: { scope, label: SCOPE_LABELS[scope], teamId: user.teamId },
        ...boardsOf(
          company.db.all<NewCustomers>(newCustomers(created), ...created.values),
          company.db.all<Holder>(newEntries(written), ...written.values),
          naming,
        ),
      };
    }),

    signedIn.get('/api/v1/ranking/members', ({ company, user }) =>
      peopleInScope(company, user).map((person) => ({
        id: person.id,
        name: nameOf(person),
        phone: person.phone,
        team: person.teamName ?? '',
        group: person.groupName ?? '',
      })),
    ),
  ],
};
