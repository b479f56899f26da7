import { apiFetch } from '@/core/apiClient';
import { isSuccess, readEnvelope } from '@/core/envelope';

import { markOutcallDirty } from '../leadStore/changeMark';
import type { Lead } from '../leadTypes';
import { clearNetLeadsCache } from '../networkListCache';
import { pendingQueue } from './queue';
import type { Body } from './store';

const LEADS = '/api/v1/leads';

export const PENDING_LEADS_KEY = 'pending_lead_ops';

/** Its user has chosen that nobody else sees it. */
export const staysOnPhone = ({ visibility }: Body): boolean => visibility === 'self';

async function send(method: 'POST' | 'PUT', path: string, payload: Body): Promise<string | undefined> {
  const answer = await apiFetch(path, { method, body: JSON.stringify(payload) });
  const envelope = await readEnvelope<{ id?: string }>(answer);
  if (!isSuccess(answer, envelope, 'created')) throw new Error(envelope.msg || `HTTP ${answer.status}`);
  clearNetLeadsCache();
  // The list still shows it as waiting.
  markOutcallDirty();
  return envelope.data?.id;
}

export const pendingLeads = pendingQueue<Lead>({
  key: PENDING_LEADS_KEY,
  tag: 'pendingLeadSync',
  create: (payload) => send('POST', LEADS, payload),
  update: (id, payload) => send('PUT', `${LEADS}/${encodeURIComponent(id)}`, payload),
  staysHere: staysOnPhone,
});

export const {
  list: getPendingLeadOps,
  count: getPendingLeadCount,
  createViews: getPendingLeadCreateViews,
  push: pushPendingLeadOp,
  remove: removePendingLeadOp,
  flush: flushPendingLeadOps,
} = pendingLeads;
