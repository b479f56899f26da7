import { apiFetch } from '@/core/backend/apiClient';
import { readEnvelope } from '@/core/backend/envelope';
import { getAppMode } from '@/core/session/connectionMode';

import { explainExportDenial, type ExportDenialText } from './dataioPermission';

interface ExportCheck {
  /** Title when the backend rejects the request. */
  refusedTitle: string;
  /** Title when the backend doesn't answer. */
  unreachedTitle?: string;
  kind?: 'jianyue';
}

type Answer = { allowed?: unknown; reason?: string; msg?: string } | null;

/** Returns the message for a user who may not export customers; null if they may, as always offline. */
export async function checkExport({
  refusedTitle,
  unreachedTitle = '导出失败',
  kind,
}: ExportCheck): Promise<ExportDenialText | null> {
  try {
    if ((await getAppMode()) !== 'network') return null;
    const answer = await apiFetch('/api/v1/stats/check-export', {
      method: 'POST',
      body: kind && JSON.stringify({ kind }),
    });
    const { msg, error, data } = await readEnvelope<Answer>(answer);
    if (!answer.ok) return { title: refusedTitle, body: msg || error || '请联系管理员开通导出权限' };
    return data?.allowed === false ? explainExportDenial(data.reason ?? '', data.msg) : null;
  } catch {
    return { title: unreachedTitle, body: '权限校验失败，请检查网络' };
  }
}
