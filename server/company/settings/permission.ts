import { isAdministrator, requirePermission } from '../accounts/scope';
import type { User } from '../accounts/users';
import type { Company } from '../base/company';
import type { SettingKey } from './records';

interface Permission {
  allowed: boolean;
  reason: string;
  msg: string;
}

/** Returns whether a user may import or export such data. The global switch applies to administrators, too. */
export function permission(
  { settings }: Company,
  user: User,
  action: 'import' | 'export',
  kind: SettingKey,
): Permission {
  const denied = (reason: string, msg: string) => ({ allowed: false, reason, msg });
  if (!settings.get(`${action}_enabled`)) {
    return denied('global_off', action === 'export' ? '导出功能已关闭' : '导入功能已关闭');
  }
  if (!isAdministrator(user)) {
    if (!settings.get(kind)) return denied('entity_off', '管理员未开放该类数据');
    if (action === 'export' && !user.canExport) return denied('no_export_perm', '该账号没有导出权限');
  }
  return { allowed: true, reason: 'ok', msg: '' };
}

/** Throws without permission. Routes that import or export data call it, in case the app didn't ask before. */
export function requireTransferPermission(...asked: Parameters<typeof permission>): void {
  const { allowed, msg } = permission(...asked);
  requirePermission(allowed, msg);
}
