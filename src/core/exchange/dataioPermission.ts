import { apiFetch } from '@/core/backend/apiClient';
import { readEnvelope } from '@/core/backend/envelope';

export interface DataioPermission {
  allowed: boolean;
  /** The reason for a refusal; empty when allowed. */
  msg: string;
  scope: string;
  reason: string;
}

interface Answer {
  allowed?: unknown;
  msg?: string;
  scope?: string;
  reason?: string;
}

/** Asks the backend whether the signed-in user may import or export; never fails. */
export async function checkDataioPermission(
  entity: 'customers' | 'leads',
  action: 'import' | 'export',
): Promise<DataioPermission> {
  const denied = (reason: string, msg: string): DataioPermission => ({
    allowed: false,
    msg,
    scope: 'self',
    reason,
  });
  try {
    const answer = await apiFetch('/api/v1/settings/check-dataio', {
      method: 'POST',
      body: JSON.stringify({ entity, action }),
    });
    const { msg, error, data } = await readEnvelope<Answer | null>(answer);
    if (!answer.ok) return denied('denied', msg || error || '权限校验未通过，请联系管理员');
    if (data?.allowed === true) return { allowed: true, msg: '', scope: data.scope || 'all', reason: 'ok' };
    if (data?.allowed === false) {
      return denied(data.reason || 'denied', data.msg || '管理员未开放该权限，请联系管理员开通');
    }
    return denied(data?.reason || 'unknown', data?.msg || msg || '权限校验未通过，请稍后重试');
  } catch {
    return denied('network', '权限校验失败，请检查网络');
  }
}

export interface ExportDenialText {
  title: string;
  body: string;
}

/** Returns a text that tells the user, and their administrator, which setting prevents the export. */
export function explainExportDenial(reason: string, msg = ''): ExportDenialText {
  switch (reason) {
    case 'no_export_perm':
      return {
        title: '这个账号没开通导出权限',
        body: [
          '「导出总开关」是允许的，但这个「账号本身」没有勾选导出权限。',
          '',
          '请管理员到后台「用户管理」→ 编辑该账号 → 把「导出权限」设为「允许」→ 保存。',
          '保存后「无需重新登录」，直接再点导出即可。',
        ].join('\n'),
      };
    case 'entity_off':
      return {
        title: '这类数据未开放导出',
        body: msg || '后台「数据管理 → 导入/导出权限」里，这类数据的「导出」被设为禁止，请打开后再试。',
      };
    case 'global_off':
      return {
        title: '导出功能已关闭',
        body: msg || '后台「数据管理 → 导出总开关」已关闭（此项连管理员一起拦）。',
      };
    default:
      return { title: '无导出权限', body: msg || '请联系管理员开通导出权限' };
  }
}
