import { apiFetch } from '@/core/backend/apiClient';
import { listOf, readEnvelope } from '@/core/backend/envelope';
import { trimmedText } from '@/records/base/fields';
import type { LeadFollowup } from '@/records/base/leadTypes';
import { acceptedData, sent, sentPatiently } from '@/records/base/requests';
import { isPendingId, presentId } from '@/records/queue';
import { fromServerFollowupType } from '@/records/vocabulary/followupTypes';

import { leadPath } from '../store/onBackend';
import { type NetLeadFollowup, withoutWaiting } from './waiting';

/** The backend's calls for the follow-ups of a lead. */

const followupsPath = (leadId: string, rest = '') => leadPath(leadId, `/followups${rest}`);
const followupPath = (leadId: string, id: string) => followupsPath(leadId, `/${encodeURIComponent(id)}`);

/** As the backend answers them; empty when it refuses. */
export async function listNetFollowups(leadId: string): Promise<NetLeadFollowup[]> {
  const { code, data } = await readEnvelope(await apiFetch(followupsPath(leadId)));
  return code === 200 ? listOf<NetLeadFollowup>(data) : [];
}

/** Those that the phone does not show as waiting. Empty when the backend refuses; without network the call fails. */
export async function fetchNetLeadFollowups(given: string): Promise<LeadFollowup[]> {
  const leadId = presentId(trimmedText(given));
  if (!leadId || isPendingId(leadId)) return [];
  const list = await withoutWaiting(leadId, await listNetFollowups(leadId));
  return list.map((net) => toFollowup(net, given));
}

function toFollowup(net: NetLeadFollowup, leadId: string): LeadFollowup {
  const text = (...names: string[]) => {
    const name = names.find((field) => net[field]);
    return name ? String(net[name]) : '';
  };
  const type = fromServerFollowupType(net.type);
  return {
    id: `srv_${text('id')}`,
    server_id: text('id'),
    customer_id: text('leadId') || leadId,
    content: text('content'),
    type,
    visit_type: type,
    call_status: text('visitResult'),
    next_action: text('nextVisitDate'),
    location_address: text('locationAddress'),
    created_by: text('createdByName', 'createdBy'),
    created_at: text('createdAt'),
    _from_server: true,
  };
}

type Body = Readonly<Record<string, unknown>>;

/** Answers the id of the new one. A refusal is an error, also for the others. */
export async function addNetFollowup(leadId: string, body: Body): Promise<string | undefined> {
  const answer = await apiFetch(followupsPath(leadId), sentPatiently('POST', body));
  const data = await acceptedData<{ id?: unknown }>(answer, '添加跟进记录失败', 'created');
  return trimmedText(data?.id) || undefined;
}

export async function updateNetFollowup(leadId: string, id: string, body: Body): Promise<void> {
  await acceptedData(
    await apiFetch(followupPath(leadId, id), sentPatiently('PUT', body)),
    '更新跟进记录失败',
  );
}

export async function deleteNetFollowup(leadId: string, id: string): Promise<void> {
  await acceptedData(await apiFetch(followupPath(leadId, id), sent('DELETE')), '删除跟进记录失败');
}
