import { randomUUID } from 'node:crypto';

import { isAdministrator, requirePermission } from '../accounts/scope';
import { findUsers, type User, userRecord } from '../accounts/users';
import type { Company } from '../base/company';
import { oneOf, where } from '../base/store';
import { type Fields, textOf, textsOf } from '../base/values';
import type { Family } from '../http/family';
import { badInput, conflict, notFound } from '../http/refusal';
import { signedIn } from '../http/routes';
import { rejectPending } from './joinRoutes';
import { moveMember, moveToTeam } from './membership';
import { allTeams, groupOf, groupsOf, teamOf } from './records';

const TEAM = '/api/v1/teams/:teamId';
const GROUP = `${TEAM}/groups/:groupId` as const;

/** Allows members to view their own team, and administrators to view any. */
function requireTeamAccess(company: Company, user: User, teamId: string): void {
  teamOf(company, teamId);
  requirePermission(user.teamId === teamId || isAdministrator(user));
}

/** Allows administrators and the team's owner to change its members and groups. */
function requireTeamOwner(company: Company, user: User, teamId: string): void {
  teamOf(company, teamId);
  requirePermission(isAdministrator(user) || (user.role === 'team_owner' && user.teamId === teamId));
}

/** Returns the name. Throws if it is empty or already taken. */
function nameIn(value: unknown, others: readonly { name: string }[]): string {
  const name = textOf(value);
  if (!name) throw badInput('请输入名称');
  if (others.some((other) => other.name === name)) throw conflict('名称已存在');
  return name;
}

/** Returns all listed users. Throws if one of them doesn't exist. */
function usersIn(company: Company, body: Fields): User[] {
  const ids = [...new Set(textsOf(body.userIds))];
  if (ids.length === 0) throw badInput('请选择成员');
  const users = findUsers(company, oneOf('u.id', ids));
  if (users.length < ids.length) throw notFound('用户不存在');
  return users;
}

const teamMembers = (company: Company, id: string) => findUsers(company, where('u.team_id = ?', id));
const groupMembers = (company: Company, id: string) => findUsers(company, where('u.group_id = ?', id));

function memberAmong(members: User[], id: string): User {
  const member = members.find((user) => user.id === id);
  if (!member) throw notFound('成员不存在');
  return member;
}

export const teams: Family = {
  routes: [
    signedIn.get('/api/v1/teams', ({ company }) => allTeams(company)),

    signedIn.post('/api/v1/teams', ({ company, user, body }) => {
      requirePermission(isAdministrator(user));
      const id = randomUUID();
      company.db.insert('teams', {
        id,
        name: nameIn(body.name, allTeams(company)),
        description: textOf(body.description),
        created_at: company.time.now(),
      });
      return teamOf(company, id);
    }),

    signedIn.delete(TEAM, ({ company, user, params: { teamId } }) => {
      requirePermission(isAdministrator(user));
      teamOf(company, teamId);
      company.db.transaction(() => {
        for (const member of teamMembers(company, teamId)) moveToTeam(company, member, null);
        rejectPending(company, where('r.team_id = ?', teamId), '团队已删除');
        company.db.run('DELETE FROM teams WHERE id = ?', teamId);
      });
    }),

    signedIn.get(`${TEAM}/members`, ({ company, user, params: { teamId } }) => {
      requireTeamAccess(company, user, teamId);
      return teamMembers(company, teamId).map(userRecord);
    }),

    signedIn.post(`${TEAM}/members`, ({ company, user, body, params: { teamId } }) => {
      requireTeamOwner(company, user, teamId);
      const added = usersIn(company, body);
      const takesFromOthers = added.some((one) => one.teamId !== null && one.teamId !== teamId);
      requirePermission(isAdministrator(user) || !takesFromOthers, '不能添加其他团队的成员');
      // A team sees its members' records, so only administrators may add an administrator.
      const takesAdministrator = added.some((one) => isAdministrator(one) && one.teamId !== teamId);
      requirePermission(isAdministrator(user) || !takesAdministrator, '不能添加管理员');
      company.db.transaction(() => added.forEach((one) => moveToTeam(company, one, teamId)));
    }),

    signedIn.delete(`${TEAM}/members/:userId`, ({ company, user, params: { teamId, userId } }) => {
      requireTeamOwner(company, user, teamId);
      moveToTeam(company, memberAmong(teamMembers(company, teamId), userId), null);
    }),

    signedIn.get(`${TEAM}/groups`, ({ company, user, params: { teamId } }) => {
      requireTeamAccess(company, user, teamId);
      return groupsOf(company, teamId);
    }),

    signedIn.post(`${TEAM}/groups`, ({ company, user, body, params: { teamId } }) => {
      requireTeamOwner(company, user, teamId);
      const id = randomUUID();
      company.db.insert('team_groups', {
        id,
        team_id: teamId,
        name: nameIn(body.name, groupsOf(company, teamId)),
        description: textOf(body.description),
        created_at: company.time.now(),
      });
      return groupOf(company, id);
    }),

    signedIn.patch(GROUP, ({ company, user, body, params: { teamId, groupId } }) => {
      requireTeamOwner(company, user, teamId);
      const { name, description } = { ...groupOf(company, groupId, teamId), ...body };
      const others = groupsOf(company, teamId).filter(({ id }) => id !== groupId);
      company.db.update('team_groups', groupId, {
        name: nameIn(name, others),
        description: textOf(description),
      });
      return groupOf(company, groupId);
    }),

    signedIn.delete(GROUP, ({ company, user, params: { teamId, groupId } }) => {
      requireTeamOwner(company, user, teamId);
      groupOf(company, groupId, teamId);
      company.db.transaction(() => {
        for (const { id } of groupMembers(company, groupId))
          moveMember(company, id, { teamId, groupId: null });
        rejectPending(company, where('r.group_id = ?', groupId), '小组已删除');
        company.db.run('DELETE FROM team_groups WHERE id = ?', groupId);
      });
    }),

    signedIn.get(`${GROUP}/members`, ({ company, user, params: { teamId, groupId } }) => {
      requireTeamAccess(company, user, teamId);
      groupOf(company, groupId, teamId);
      return groupMembers(company, groupId).map(userRecord);
    }),

    signedIn.post(`${GROUP}/members`, ({ company, user, body, params: { teamId, groupId } }) => {
      requireTeamOwner(company, user, teamId);
      groupOf(company, groupId, teamId);
      const added = usersIn(company, body);
      if (added.some((one) => one.teamId !== teamId)) throw badInput('只能添加本团队成员');
      company.db.transaction(() => added.forEach(({ id }) => moveMember(company, id, { teamId, groupId })));
    }),

    signedIn.delete(`${GROUP}/members/:userId`, ({ company, user, params: { teamId, groupId, userId } }) => {
      requireTeamOwner(company, user, teamId);
      groupOf(company, groupId, teamId);
      const { id } = memberAmong(groupMembers(company, groupId), userId);
      moveMember(company, id, { teamId, groupId: null });
    }),
  ],
};
