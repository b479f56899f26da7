import type { Company } from '../base/company';
import { type Condition, where } from '../base/store';
import { bothSpellings, type Fields } from '../base/values';

export const ROLES = ['super_admin', 'admin', 'team_owner', 'team_admin', 'user'] as const;
export type Role = (typeof ROLES)[number];
export type ViewScope = 'self' | 'group' | 'own_group' | 'team' | 'all';

/** An account as others may see it. The phone number is the id. */
export interface User {
  id: string;
  phone: string;
  displayName: string | null;
  realName: string | null;
  role: Role;
  status: 'enabled' | 'disabled';
  viewScope: ViewScope;
  canExport: boolean;
  canDelete: boolean;
  teamId: string | null;
  teamName: string | null;
  groupId: string | null;
  groupName: string | null;
  mustChangePassword: boolean;
}

export const isPhone = (value: unknown): value is string =>
  typeof value === 'string' && /^1[3-9]\d{9}$/.test(value);

const NAME_MIN = 2;
const NAME_MAX = 32;
export const isPersonName = (name: string | null): name is string =>
  name !== null && name.length >= NAME_MIN && name.length <= NAME_MAX;

export const nameOf = (user: Pick<User, 'realName' | 'displayName' | 'phone'>): string =>
  user.realName ?? user.displayName ?? user.phone;

/** Returns `nameOf` as SQL. `alias` is the name of the users table in the query. */
export const nameSql = (alias: string) => `coalesce(${alias}.real_name, ${alias}.display_name, ${alias}.id)`;

/** Sorts Chinese names by pronunciation. */
export const { compare: compareNames } = new Intl.Collator('zh-CN');

/** Returns the matching users, sorted by name. Conditions refer to the users table as `u`. */
export function findUsers(company: Company, condition: Condition): User[] {
  const rows = company.db.all<User>(
    `SELECT u.id, u.id AS phone, u.display_name AS displayName, u.real_name AS realName, u.role, u.status,
            u.view_scope AS viewScope, u.can_export AS canExport, u.can_delete AS canDelete,
            u.team_id AS teamId, t.name AS teamName, u.group_id AS groupId, g.name AS groupName,
            u.must_change_password AS mustChangePassword
     FROM users u LEFT JOIN teams t ON t.id = u.team_id LEFT JOIN team_groups g ON g.id = u.group_id
     WHERE ${condition.sql} ORDER BY u.id`,
    ...condition.values,
  );
  return rows
    .map((row) => ({
      ...row,
      canExport: !!row.canExport,
      canDelete: !!row.canDelete,
      mustChangePassword: !!row.mustChangePassword,
    }))
    .sort((a, b) => compareNames(nameOf(a), nameOf(b)));
}

export const findUser = (company: Company, id: string): User | null =>
  findUsers(company, where('u.id = ?', id))[0] ?? null;

/** Returns a user as sent to clients, with every field in camel case and snake case. */
export const userRecord = (user: User): Fields => ({
  ...bothSpellings({ ...user }),
  nickname: user.displayName,
});
