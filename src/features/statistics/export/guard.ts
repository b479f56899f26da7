import { apiFetch } from '@/core/backend/apiClient';
import { readEnvelope } from '@/core/backend/envelope';
import { checkDataioPermission, explainExportDenial } from '@/core/exchange/dataioPermission';
import { getAppModeOr } from '@/core/session/connectionMode';
import { showAlert } from '@/ui/dialogs';

/** Asks the backend whether statistics may be exported. Returns null when it doesn't say. */
export async function askExportSwitch(): Promise<boolean | null> {
  try {
    const answer = await apiFetch('/api/v1/settings/visit-stats-export');
    const { data } = await readEnvelope<{ enabled?: unknown } | null>(answer);
    return answer.ok && typeof data?.enabled === 'boolean' ? data.enabled : null;
  } catch {
    return null;
  }
}

/**
 * Returns whether a spreadsheet or picture may be exported, which is always so offline. If not, tells the user
 * why.
 */
export async function guardStatsExport(): Promise<boolean> {
  if ((await getAppModeOr('network')) === 'offline') return true;
  if ((await askExportSwitch()) === false) {
    showAlert('导出已关闭', '后台已关闭「客户拜访统计 → 导出数据」，请联系管理员开启');
    return false;
  }
  const { allowed, reason, msg } = await checkDataioPermission('customers', 'export');
  if (!allowed) {
    const { title, body } = explainExportDenial(reason, msg);
    showAlert(title, body);
  }
  return allowed;
}
