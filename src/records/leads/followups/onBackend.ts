import { apiFetch } from '@/core/backend/apiClient';
import { listOf } from '@/core/backend/envelope';
import { trimmedText } from '@/records/base/fields';
import type { LeadFollowup } from '@/records/base/leadTypes';
import { answerOrLast, changeAnswers, lastAnswer } from '@/records/base/answers/lastAnswers';
import { forgetAnswers } from '@/records/base/answers/lateAnswers';
import { acceptedData, isRefusal, sent, sentPatiently } from '@/records/base/requests';
import { isPendingId, presentId } from '@/records/queue';
import { fromServerFollowupType } from '@/records/vocabulary/followupTypes';

import { leadPath } from '../store/onBackend';
import { type NetLeadFollowup, withoutWaiting } from './waiting';

/** The backend's calls for the follow-ups of a lead. */

const followupsPath = (leadId: string, rest = '') => leadPath(leadId, `/followups${rest}`);
const followupPath = (leadId: string, id: string) => followupsPath(leadId, `/${encodeURIComponent(id)}`);

const question = (leadId: string) => `leads followups ${leadId}`;

/** As the backend answers them. */
export const listNetFollowups = async (leadId: string): Promise<NetLeadFollowup[]> =>
  listOf(await acceptedData(await apiFetch(followupsPath(leadId)), '跟进记录加载失败'));

const noneIfRefused = (error: unknown): NetLeadFollowup[] => {
  if (!isRefusal(error)) throw error;
  return [];
};

/** Nobody is asked `now`; who `waits` gets the answer, however long it takes. */
export interface FollowupReading {
  now?: boolean;
  waits?: boolean;
}

/**
 * For screens: those that the phone does not show as waiting. `isWhole` is false while the backend has not answered: then
 * they are as it has answered before. Fails when only its answer can tell, unless the phone `hasOwn`.
 */
export async function readNetLeadFollowups(
  given: string,
  { hasOwn = false, now = false, waits = false }: FollowupReading & { hasOwn?: boolean } = {},
): Promise<{ followups: LeadFollowup[]; isWhole: boolean }> {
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

/** Answers the id of the new one. A refusal is an error, also for the others. */
export async function addNetFollowup(leadId: string, body: Body): Promise<string | undefined> {
  const answer = await apiFetch(followupsPath(leadId), sentPatiently('POST', body));
  const data = await acceptedData<{ id?: unknown }>(answer, '添加跟进记录失败', 'created');
  forgetAnswers(question(leadId));
  return trimmedText(data?.id) || undefined;
}

export async function updateNetFollowup(leadId: string, id: string, body: Body): Promise<void> {
  await acceptedData(
    await apiFetch(followupPath(leadId, id), sentPatiently('PUT', body)),
    '更新跟进记录失败',
  );
  forgetAnswers(question(leadId));
}

export async function deleteNetFollowup(leadId: string, id: string): Promise<void> {
  await acceptedData(await apiFetch(followupPath(leadId, id), sent('DELETE')), '删除跟进记录失败');
  changeAnswers<NetLeadFollowup[]>(question(leadId), (list) => list.filter((net) => String(net.id) !== id));
}
