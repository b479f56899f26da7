import { roleLabel } from '@/core/session/roles';

/** What the backend keeps of people, teams and groups, and where. */

export type Id = string | number;

export interface Group {
  id: Id;
  name: string;
  description?: string | null;
  memberCount: number;
}

export interface Team extends Group {
  ownerName?: string | null;
}

export interface TeamMember {
  id: Id;
  phone: string;
  displayName?: string | null;
  realName?: string | null;
  role: string;
  groupId?: Id | null;
}

export interface Membership {
  team_id?: Id | null;
  team_name?: string | null;
  group_id?: Id | null;
  group_name?: string | null;
}

export interface AdminUserItem extends Membership {
  id: Id;
  phone: string;
  real_name?: string | null;
  display_name?: string | null;
  role: string;
  view_scope?: string;
  can_export?: boolean;
  can_delete?: boolean;
  status?: string;
}

export const nameOf = (member: TeamMember): string => member.displayName || member.realName || member.phone;
export const memberLine = ({ phone, role }: TeamMember): string => `${phone} · ${roleLabel(role)}`;

/** Who is meant: 王磊（13900000005）. An account without a name may have its number in its place. */
export function withNumber(phone: string, ...names: (string | null | undefined)[]): string {
  const name = names.map((one) => one?.trim()).find((one) => one && one !== phone);
  return name ? `${name}（${phone}）` : phone;
}

/** A template whose values cannot change where it leads: they are percent-encoded. */
export const address = (parts: TemplateStringsArray, ...values: Id[]): string =>
  parts.reduce((text, part, index) => text + encodeURIComponent(values[index - 1]!) + part);

/** A parameter of a link that is a single text; else the empty one. */
export const textIn = (param: unknown): string => (typeof param === 'string' ? param : '');

/** Dots survive the encoding, and would lead up the path. */
export const idIn = (param: unknown): string => (param === '.' || param === '..' ? '' : textIn(param));

export const ME = '/api/v1/user/me';
export const USERS = '/api/v1/admin/users';
export const TEAMS = '/api/v1/teams';

export const userPath = (id: Id) => address`/api/v1/admin/users/${id}`;
export const teamPath = (id: Id) => address`/api/v1/teams/${id}`;
export const groupsPath = (teamId: Id) => `${teamPath(teamId)}/groups`;
export const groupPath = (teamId: Id, id: Id) => groupsPath(teamId) + address`/${id}`;
