import { demand, isAdministrator } from '../accounts/scope';
import { findUsers, nameSql, type User, userRecord } from '../accounts/users';
import type { Company } from '../base/company';
import { where } from '../base/store';
import type { Family } from '../http/family';
import { notFound } from '../http/refusal';
import { signedIn } from '../http/routes';

const TEAM = `
  SELECT t.id, t.name, t.description, t.owner_user_id AS ownerUserId, ${nameSql('o')} AS ownerName,
         (SELECT count(*) FROM users u WHERE u.team_id = t.id) AS memberCount
  FROM teams t LEFT JOIN users o ON o.id = t.owner_user_id`;

const GROUP = `
  SELECT g.id, g.team_id AS teamId, g.name, g.description,
         (SELECT count(*) FROM users u WHERE u.group_id = g.id) AS memberCount
  FROM team_groups g`;

/** Members look into their own team, administrators into every one. */
function demandInsight({ db }: Company, user: User, teamId: string): void {
  if (!db.one('SELECT 1 FROM teams WHERE id = ?', teamId)) throw notFound('团队不存在');
  demand(user.teamId === teamId || isAdministrator(user));
}

export const teams: Family = {
  routes: [
    signedIn.get('/api/v1/teams', ({ company }) => company.db.all(`${TEAM} ORDER BY t.rowid`)),

    signedIn.get('/api/v1/teams/:teamId/members', ({ company, user, params: { teamId } }) => {
      demandInsight(company, user, teamId);
      return findUsers(company, where('u.team_id = ?', teamId)).map(userRecord);
    }),

    signedIn.get('/api/v1/teams/:teamId/groups', ({ company, user, params: { teamId } }) => {
      demandInsight(company, user, teamId);
      return company.db.all(`${GROUP} WHERE g.team_id = ? ORDER BY g.rowid`, teamId);
    }),

    signedIn.get(
      '/api/v1/teams/:teamId/groups/:groupId/members',
      ({ company, user, params: { teamId, groupId } }) => {
        demandInsight(company, user, teamId);
        if (!company.db.one('SELECT 1 FROM team_groups WHERE id = ? AND team_id = ?', groupId, teamId)) {
          throw notFound('小组不存在');
        }
        return findUsers(company, where('u.group_id = ?', groupId)).map(userRecord);
      },
    ),
  ],
};
