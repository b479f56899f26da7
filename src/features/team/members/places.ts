import {
  type AdminUserItem,
  groupPath,
  groupsPath,
  memberLine,
  nameOf,
  type TeamMember,
  teamPath,
  TEAMS,
  USERS,
} from '../backend/records';

/** The user list may return these fields in camel case or snake case. */
export type Candidate = TeamMember &
  Pick<AdminUserItem, 'display_name' | 'team_name'> & { teamName?: string | null };

/** A team or group, with everything in which their member screens differ. */
export interface Place {
  id: string;
  /** Null when an id is missing; nothing is requested then. */
  membersPath: string | null;
  /** List in which the name of the team or group is found. */
  siblingsPath: string;
  candidatesPath: string;
  /** Whether candidates come in pages. Without `data` a plain list is empty, but a page is an error. */
  hasPagedCandidates: boolean;
  /** Whether the user's role is requested after the members are shown, instead of together with them. */
  asksRoleLast: boolean;
  nameOf(person: Candidate): string;
  candidateLine(person: Candidate): string;
  searchedIn(person: Candidate): (string | null | undefined)[];
  removal(person: string): { title: string; message: string; action: string };
  texts: Record<'title' | 'picker' | 'noCandidates' | 'nonePicked' | 'added' | 'removed', string>;
}

const nicknameOf = (person: Candidate) => person.displayName || person.display_name;

export const teamPlace = (id: string): Place => ({
  id,
  membersPath: id ? `${teamPath(id)}/members` : null,
  siblingsPath: TEAMS,
  candidatesPath: USERS,
  hasPagedCandidates: true,
  asksRoleLast: false,
  nameOf: (person) => nicknameOf(person) || person.phone,
  candidateLine(person) {
    const team = person.teamName || person.team_name;
    return memberLine(person) + (team ? ` · 已属：${team}` : '');
  },
  searchedIn: (person) => [person.phone, nicknameOf(person)],
  removal: (person) => ({ title: '移除成员', message: `将 ${person} 移出团队？`, action: '移除' }),
  texts: {
    title: '团队成员',
    picker: '添加成员',
    noCandidates: '加载用户失败',
    nonePicked: '请选择要添加的成员',
    added: '已添加成员',
    removed: '已移除',
  },
});

export const groupPlace = (teamId: string, id: string): Place => ({
  id,
  membersPath: teamId && id ? `${groupPath(teamId, id)}/members` : null,
  siblingsPath: groupsPath(teamId),
  candidatesPath: `${teamPath(teamId)}/members`,
  hasPagedCandidates: false,
  asksRoleLast: true,
  nameOf,
  candidateLine: memberLine,
  searchedIn: (person) => [person.phone, person.displayName, person.realName],
  removal: (person) => ({ title: '移出小组', message: `将 ${person} 移出本小组？`, action: '移出' }),
  texts: {
    title: '小组成员',
    picker: '添加成员（团队内）',
    noCandidates: '加载成员失败',
    nonePicked: '请选择要加入的成员',
    added: '已加入小组',
    removed: '已移出',
  },
});
