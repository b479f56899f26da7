/** Roles, view scopes and account states, and what each role may do. The backend judges every request again. */

export type Role = 'super_admin' | 'admin' | 'team_admin' | 'team_owner' | 'user';

/** From the highest; the role filter offers them in this order. */
export const ROLE_RANK: Record<Role, number> = {
  super_admin: 4,
  admin: 3,
  team_admin: 2,
  team_owner: 2,
  user: 1,
};

export const ROLE_LABELS: Record<Role, string> = {
  super_admin: '管理员',
  admin: '管理员',
  team_owner: '团队负责人',
  team_admin: '团队管理员',
  user: '普通用户',
};

export const MEMBER_EDITOR_ROLES: readonly Role[] = ['super_admin', 'admin', 'team_owner'];

const oneOf = (roles: readonly Role[]) => (role: unknown) => roles.includes(role as Role);

export const isSuperAdministrator = oneOf(['super_admin']);
/** Returns true for roles that may see and do everything in the company. */
export const isAdministrator = oneOf(['super_admin', 'admin']);
export const mayEditMembers = oneOf(MEMBER_EDITOR_ROLES);
/** Returns true for roles that may see the permissions of accounts, and enable or disable them. */
export const mayManageUsers = oneOf(['super_admin', 'admin', 'team_admin']);
export const mayReviewRequests = oneOf(['super_admin', 'admin', 'team_owner', 'team_admin']);

const ROLES = Object.keys(ROLE_RANK) as Role[];

/** Returns the roles that rank no higher than this one; an unknown one ranks lowest. */
export function rolesUpTo(role: unknown): Role[] {
  const rank = oneOf(ROLES)(role) ? ROLE_RANK[role as Role] : ROLE_RANK.user;
  return ROLES.filter((other) => ROLE_RANK[other] <= rank);
}

/** Returns a function that looks up labels. Unknown values stay as they are; absent ones count as `missing`. */
export const labelsFrom =
  (table: Readonly<Record<string, string>>, missing = '') =>
  (given?: string | null): string => {
    const value = given || missing;
    return Object.hasOwn(table, value) ? table[value]! : value;
  };

export const roleLabel = labelsFrom(ROLE_LABELS);
export const scopeLabel = labelsFrom({ self: '本人', group: '本组', team: '团队', all: '全部' }, 'self');

/** Labels as shown to the account's own user. */
export const ownRoleLabel = labelsFrom({ ...ROLE_LABELS, super_admin: '超级管理员' }, 'user');
export const ownScopeLabel = labelsFrom(
  { self: '仅自己', group: '本小组', own_group: '本小组', team: '本团队', all: '全部数据' },
  'self',
);

type AccountStatus = 'enabled' | 'disabled';

export const STATUS_LABELS: Record<'own' | 'list' | 'choice', Record<AccountStatus, string>> = {
  own: { enabled: '正常', disabled: '已禁用' },
  list: { enabled: '启用中', disabled: '已禁用' },
  choice: { enabled: '启用', disabled: '禁用' },
};

/** Any unknown status counts as disabled. */
export const accountStatus = (status: unknown): AccountStatus => (status === 'enabled' ? status : 'disabled');
