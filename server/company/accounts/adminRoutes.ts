import type { Company } from '../base/company';
import { allOf, anyOf, type Condition, contains, where } from '../base/store';
import { type Fields, flagOf, textOf } from '../base/values';
import type { Family } from '../http/family';
import { pageOf } from '../http/paging';
import { badInput, conflict, notFound } from '../http/refusal';
import { signedIn } from '../http/routes';
import { moveToTeam, updateTeamOwner } from '../teams/membership';
import { teamOf } from '../teams/records';
import { createAccount } from './accounts';
import { passwordIn, phoneIn, realNameIn } from './input';
import { isAdministrator, isTeamManager, managesTeam, requirePermission } from './scope';
import { findUser, findUsers, type Role, ROLES, type User, userRecord, type ViewScope } from './users';

const VIEW_SCOPES: readonly ViewScope[] = ['self', 'group', 'own_group', 'team', 'all'];
const STATUSES: readonly User['status'][] = ['enabled', 'disabled'];
const LONGEST_NICKNAME = 32;

/**
 * Returns the condition for the accounts that the caller may list: administrators see all, team managers those
 * of their own team and of no team.
 */
function listedFor(user: User): Condition {
  requirePermission(isAdministrator(user) || isTeamManager(user));
  return isAdministrator(user) ? where('1') : where('u.team_id = ? OR u.team_id IS NULL', user.teamId);
}

function listedUser(company: Company, caller: User, id: string): User {
  const [found] = findUsers(company, allOf(listedFor(caller), where('u.id = ?', id)));
  if (!found) throw notFound('用户不存在');
  return found;
}

function mayCreate(caller: User, role: Role): boolean {
  if (role === 'admin') return caller.role === 'super_admin';
  return (role === 'user' || role === 'team_admin') && managesTeam(caller, caller.teamId);
}

function choiceIn<Value>(choices: readonly Value[], value: unknown, name: string): Value {
  if (!choices.includes(value as Value)) throw badInput(`${name}不正确`);
  return value as Value;
}

function nicknameIn(value: unknown): string | null {
  const name = textOf(value);
  if (name && name.length > LONGEST_NICKNAME) throw badInput(`昵称最多 ${LONGEST_NICKNAME} 个字`);
  return name;
}

const READERS = {
  role: (value) => choiceIn(ROLES, value, '角色'),
  viewScope: (value) => choiceIn(VIEW_SCOPES, value, '可见范围'),
  status: (value) => choiceIn(STATUSES, value, '账号状态'),
  canExport: (value) => choiceIn([true, false], flagOf(value), '导出权限'),
  canDelete: (value) => choiceIn([true, false], flagOf(value), '删除权限'),
  teamId: textOf,
  displayName: nicknameIn,
} satisfies { [Field in keyof User]?: (value: unknown) => User[Field] };

type Changes = Partial<Pick<User, keyof typeof READERS>>;

/** Returns the fields that differ from the account's. One of the app's screens always sends all fields. */
function changesIn(body: Fields, account: User): Changes {
  const differing = Object.entries(READERS)
    .filter(([field]) => body[field] !== undefined && body[field] !== account[field as keyof User])
    .map(([field, read]) => [field, read(body[field])] as const)
    .filter(([field, value]) => value !== account[field as keyof User]);
  return Object.fromEntries(differing);
}

function mayChange(caller: User, account: User, changes: Changes): boolean {
  if (caller.role === 'super_admin') return true;
  if (caller.role === 'admin') {
    return account.role !== 'super_admin' && changes.role !== 'super_admin' && changes.role !== 'team_owner';
  }
  const isStatusAlone = Object.keys(changes).every((field) => field === 'status');
  return isStatusAlone && account.role === 'user' && managesTeam(caller, account.teamId);
}

function changeAccount(company: Company, account: User, changes: Changes): void {
  const { db } = company;
  const next = { ...account, ...changes };
  if (changes.teamId) teamOf(company, changes.teamId);
  db.transaction(() => {
    db.update('users', account.id, {
      role: next.role,
      view_scope: next.viewScope,
      status: next.status,
      can_export: next.canExport,
      can_delete: next.canDelete,
      display_name: next.displayName,
      ...(next.status === 'enabled' && { pending_review: false }),
    });
    moveToTeam(company, account, next.teamId);
    updateTeamOwner(company, next.teamId);
    const isInCharge = where("role = 'super_admin' AND status = 'enabled'");
    if (account.role === 'super_admin' && db.count('users', isInCharge) === 0) {
      throw conflict('至少保留一名启用的超级管理员');
    }
  });
}

export const userAdministration: Family = {
  routes: [
    signedIn.get('/api/v1/admin/users', ({ company, user, query }) => {
      const keyword = textOf(query.keyword);
      const names = ['u.id', 'u.display_name', 'u.real_name'];
      const found = findUsers(
        company,
        allOf(
          listedFor(user),
          keyword && anyOf(...names.map((column) => contains(column, keyword))),
          query.role && where('u.role = ?', query.role),
          query.status && where('u.status = ?', query.status),
        ),
      );
      const { offset, limit } = pageOf(query);
      return { list: found.slice(offset, offset + limit).map(userRecord), total: found.length };
    }),

    signedIn.post('/api/v1/admin/users', async ({ company, user, body }) => {
      const role = choiceIn(ROLES, body.role ?? 'user', '角色');
      requirePermission(mayCreate(user, role));
      const phone = phoneIn(body);
      const realName = realNameIn(body);
      const password = passwordIn(body.password, phone);
      await createAccount(company, { phone, password, realName, displayName: realName, role });
      // Reads the manager's team again, which may have been deleted while the password was hashed.
      if (isTeamManager(user)) {
        moveToTeam(company, findUser(company, phone)!, findUser(company, user.id)!.teamId);
      }
      return userRecord(findUser(company, phone)!);
    }),

    signedIn.get('/api/v1/admin/users/:id', ({ company, user, params: { id } }) =>
      userRecord(id === user.id ? user : listedUser(company, user, id)),
    ),

    signedIn.patch('/api/v1/admin/users/:id', ({ company, user, body, params: { id } }) => {
      requirePermission(id !== user.id, '不能修改自己的权限');
      const account = listedUser(company, user, id);
      const changes = changesIn(body, account);
      requirePermission(mayChange(user, account, changes));
      changeAccount(company, account, changes);
      return userRecord(findUser(company, id)!);
    }),
  ],
};
