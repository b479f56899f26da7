import { nameSql } from '../accounts/users';
import type { Company } from '../base/company';
import { notFound } from '../http/refusal';

interface Unit {
  id: string;
  name: string;
  description: string | null;
  memberCount: number;
}

export type Team = Unit & { ownerUserId: string | null; ownerName: string | null };
export type Group = Unit & { teamId: string };

const TEAM = `
  SELECT t.id, t.name, t.description, t.owner_user_id AS ownerUserId, ${nameSql('o')} AS ownerName,
         (SELECT count(*) FROM users u WHERE u.team_id = t.id) AS memberCount
  FROM teams t LEFT JOIN users o ON o.id = t.owner_user_id`;

const GROUP = `
  SELECT g.id, g.team_id AS teamId, g.name, g.description,
         (SELECT count(*) FROM users u WHERE u.group_id = g.id) AS memberCount
  FROM team_groups g`;

export const allTeams = ({ db }: Company) => db.all<Team>(`${TEAM} ORDER BY t.rowid`);

export const groupsOf = ({ db }: Company, teamId: string) =>
  db.all<Group>(`${GROUP} WHERE g.team_id = ? ORDER BY g.rowid`, teamId);

/** Returns the team. Throws "not found" for an unknown id. */
export function teamOf({ db }: Company, id: string | null): Team {
  const team = db.one<Team>(`${TEAM} WHERE t.id = ?`, id);
  if (!team) throw notFound('团队不存在');
  return team;
}

/** Returns the group. Throws "not found" for an unknown id, or if the group isn't in the given team. */
export function groupOf({ db }: Company, id: string | null, teamId?: string): Group {
  const group = db.one<Group>(`${GROUP} WHERE g.id = ?`, id);
  if (!group || (teamId !== undefined && group.teamId !== teamId)) throw notFound('小组不存在');
  return group;
}
