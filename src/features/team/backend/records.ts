import { roleLabel } from '@/core/session/roles';

/** The backend's records of users, teams and groups, and their paths. */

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

/**
 * Returns a name with its phone number: 王磊（13900000005）. An account without a name may have its number as the
 * name.
 */
export function nameWithPhone(phone: string, ...names: (string | null | undefined)[]): string {
  const name = names.map((one) => one?.trim()).find((one) => one && one !== phone);
  return name ? `${name}（${phone}）` : phone;
}

/** Template tag for paths. Percent-encodes the values, so that they can't change where the path leads. */
export const address = (parts: TemplateStringsArray, ...values: Id[]): string =>
  parts.reduce((text, part, index) => text + encodeURIComponent(values[index - 1]!) + part);

/** Returns a link's parameter if it is a single string, otherwise an empty one. */
export const textParam = (param: unknown): string => (typeof param === 'string' ? param : '');

/**
 * Returns an id from a link's parameter. "." and ".." are refused: encoding doesn't change them, and they would
 * lead up the path.
 */
export const idParam = (param: unknown): string => (param === '.' || param === '..' ? '' : textParam(param));

export const ME = '/api/v1/user/me';
export const USERS = '/api/v1/admin/users';
export const TEAMS = '/api/v1/teams';

export const userPath = (id: Id) => address`/api/v1/admin/users/${id}`;
export const teamPath = (id: Id) => address`/api/v1/teams/${id}`;
export const groupsPath = (teamId: Id) => `${teamPath(teamId)}/groups`;
export const groupPath = (teamId: Id, id: Id) => groupsPath(teamId) + address`/${id}`;
