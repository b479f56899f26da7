import { randomUUID } from 'node:crypto';

import { findUser, type User } from '../accounts/users';
import type { Company } from '../base/company';

interface Place {
  teamId: string | null;
  groupId: string | null;
}

function changeType(before: User, after: User): string {
  if (before.teamId !== after.teamId) {
    if (!before.teamId) return 'join';
    return after.teamId ? 'team_change' : 'leave';
  }
  if (!before.groupId) return 'join';
  return after.groupId ? 'transfer' : 'leave';
}

/**
 * Moves a person to another team or group, or removes them. Always use this function, because it also updates
 * the history that the person can read. To move several people together, call it inside a transaction. Does
 * nothing if the person is already there.
 */
export function moveMember(
  company: Company,
  userId: string,
  to: Place,
  note?: string,
  at = company.time.now(),
): void {
  const { db } = company;
  const before = findUser(company, userId)!;
  if (before.teamId === to.teamId && before.groupId === to.groupId) return;
  db.transaction(() => {
    db.update('users', userId, { team_id: to.teamId, group_id: to.groupId });
    const after = findUser(company, userId)!;
    for (const teamId of new Set([before.teamId, to.teamId])) updateTeamOwner(company, teamId);
    const type = changeType(before, after);
    db.run('UPDATE group_history SET until_at = ? WHERE user_id = ? AND until_at IS NULL', at, userId);
    db.insert('group_history', {
      id: randomUUID(),
      user_id: userId,
      change_type: type,
      team_name: after.teamName,
      group_name: after.groupName,
      member_count: after.groupId && groupSize(company, after.groupId),
      note: note ?? (type === 'leave' ? `离开${before.groupName ?? before.teamName}` : null),
      from_at: at,
    });
  });
}

const groupSize = ({ db }: Company, groupId: string) =>
  db.one<{ n: number }>('SELECT count(*) AS n FROM users WHERE group_id = ?', groupId)!.n;

/** Appoints a new owner if the current one is no longer a member with the role of team owner. */
export function updateTeamOwner({ db }: Company, teamId: string | null): void {
  const owners = "SELECT id FROM users WHERE team_id = teams.id AND role = 'team_owner'";
  db.run(
    `UPDATE teams SET owner_user_id = (${owners} ORDER BY id LIMIT 1)
     WHERE id = ? AND coalesce(owner_user_id, '') NOT IN (${owners})`,
    teamId,
  );
}

/** Moves a person to a team, or removes them from theirs. Existing members keep their group. */
export function moveToTeam(company: Company, user: User, teamId: string | null): void {
  if (user.teamId !== teamId) moveMember(company, user.id, { teamId, groupId: null });
}
