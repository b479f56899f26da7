import type { NetUser } from '@/core/session/netToken';
import { accountStatus, ownRoleLabel, type Role, roleLabel, STATUS_LABELS } from '@/core/session/roles';

import { type AdminUserItem, type Id, nameWithPhone, userPath, USERS } from '../backend/records';
import { sayInputProblem, send, sendIfConfirmed } from '../backend/request';

export const isOwnAccount = (viewer: NetUser | null, id: Id): boolean =>
  viewer !== null && String(viewer.id) === String(id);

/**
 * Returns the options for a role. When both kinds of administrators are offered, their labels tell them apart.
 */
export function roleOptions(roles: readonly Role[]): { value: string; label: string }[] {
  const labelOf = roles.includes('super_admin') && roles.includes('admin') ? ownRoleLabel : roleLabel;
  return roles.map((value) => ({ value, label: labelOf(value) }));
}

export interface NewUser {
  phone: string;
  password: string;
  realName: string;
  role: string;
}

export function newUserProblem({ phone, password }: NewUser): string | null {
  if (!/^1\d{10}$/.test(phone.trim())) return '请输入 11 位手机号';
  const isGood = password.length >= 8 && /[a-z]/i.test(password) && /\d/.test(password);
  return isGood ? null : '密码需至少 8 位且同时含字母和数字';
}

export async function createUser(user: NewUser): Promise<boolean> {
  const problem = newUserProblem(user);
  if (problem) {
    sayInputProblem(problem);
    return false;
  }
  const { phone, password, realName, role } = user;
  const body = { phone: phone.trim(), password, real_name: realName.trim(), role };
  return send({ method: 'POST', path: USERS, body, done: '用户已创建', failure: '创建失败' });
}

export const otherStatus = (user: AdminUserItem) =>
  accountStatus(user.status) === 'enabled' ? 'disabled' : 'enabled';

export function toggleStatus(user: AdminUserItem, viewer: NetUser | null, reload: () => unknown): void {
  if (isOwnAccount(viewer, user.id)) return sayInputProblem('不能操作自己的账号');
  const status = otherStatus(user);
  const action = STATUS_LABELS.choice[status];
  const person = nameWithPhone(user.phone, user.real_name, user.display_name);
  sendIfConfirmed(
    {
      title: `${action}账号`,
      message: `确定${action} ${person} 吗？`,
      action,
      danger: status === 'disabled',
    },
    {
      method: 'PATCH',
      path: userPath(user.id),
      body: { status },
      done: `${action}成功`,
      failure: '操作失败',
    },
    reload,
  );
}
