import { apiFetch } from '@/core/backend/apiClient';
import { listOf } from '@/core/backend/envelope';
import { trimmedText } from '@/records/base/fields';
import type { LeadFollowup } from '@/records/base/leadTypes';
import { answerOrLast, changeAnswers, lastAnswer } from '@/records/base/answers/lastAnswers';
import { forgetAnswers } from '@/records/base/answers/lateAnswers';
import { acceptedData, isRefusal, patientRequestOptions, requestOptions } from '@/records/base/requests';
import { isPendingId, presentId, recordIdsRead } from '@/records/queue';
import { fromServerFollowupType } from '@/records/vocabulary/followupTypes';

import { leadPath } from '../store/onBackend';
import { type NetLeadFollowup, withoutWaiting } from './waiting';

/** Backend requests for the follow-ups of a lead. */

const followupsPath = (leadId: string, rest = '') => leadPath(leadId, `/followups${rest}`);
const followupPath = (leadId: string, id: string) => followupsPath(leadId, `/${encodeURIComponent(id)}`);

const question = (leadId: string) => `leads followups ${leadId}`;

/** Returns the follow-ups in the backend's format. */
export const listNetFollowups = async (leadId: string): Promise<NetLeadFollowup[]> =>
  listOf(await acceptedData(await apiFetch(followupsPath(leadId)), '跟进记录加载失败'));

const noneIfRefused = (error: unknown): NetLeadFollowup[] => {
  if (!isRefusal(error)) throw error;
  return [];
};

/**
 * `now` returns the last known answer without a request; `waits` waits for the backend however long it takes.
 */
export interface FollowupReading {
  now?: boolean;
  waits?: boolean;
}

/**
 * Reads follow-ups for display, without those that the phone shows as waiting. `isWhole` is false when the
 * backend hasn't answered and the result is its last known answer. Throws when there is no such answer either,
 * unless the phone `hasOwn` follow-ups to show.
 */
export async function readNetLeadFollowups(
  given: string,
  { hasOwn = false, now = false, waits = false }: FollowupReading & { hasOwn?: boolean } = {},
): Promise<{ followups: LeadFollowup[]; isWhole: boolean }> {
  await recordIdsRead();
  const leadId = presentId(trimmedText(given));
  if (!leadId || isPendingId(leadId)) return { followups: [], isWhole: true };
  const ask = () => listNetFollowups(leadId).catch(noneIfRefused);
  const otherwise = () => (hasOwn ? [] : null);
  const { value, isAnswered } = now
    ? { value: lastAnswer<NetLeadFollowup[]>(question(leadId)) ?? [], isAnswered: false }
    : await answerOrLast(question(leadId), ask, { otherwise, waits });
  const list = await withoutWaiting(leadId, value);
  return { followups: list.map((net) => toFollowup(net, given)), isWhole: isAnswered };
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
    created_by_id: text('createdBy'),
    created_at: text('createdAt'),
    _from_server: true,
  };
}

type Body = Readonly<Record<string, unknown>>;

/** Returns the id of the new follow-up. This and the two functions below throw when the backend refuses. */
export async function addNetFollowup(leadId: string, body: Body): Promise<string | undefined> {
  const answer = await apiFetch(followupsPath(leadId), patientRequestOptions('POST', body));
  const data = await acceptedData<{ id?: unknown }>(answer, '添加跟进记录失败', 'created');
  forgetAnswers(question(leadId));
  return trimmedText(data?.id) || undefined;
}

export async function updateNetFollowup(leadId: string, id: string, body: Body): Promise<void> {
  await acceptedData(
    await apiFetch(followupPath(leadId, id), patientRequestOptions('PUT', body)),
    '更新跟进记录失败',
  );
  forgetAnswers(question(leadId));
}

export async function deleteNetFollowup(leadId: string, id: string): Promise<void> {
  await acceptedData(await apiFetch(followupPath(leadId, id), requestOptions('DELETE')), '删除跟进记录失败');
  changeAnswers<NetLeadFollowup[]>(question(leadId), (list) => list.filter((net) => String(net.id) !== id));
}
