import { apiFetch } from '@/core/backend/apiClient';
import { isSuccess, readEnvelope } from '@/core/backend/envelope';
import type { Lead } from '@/records/base/leadTypes';
import { clearNetLeadsCache } from '@/records/base/networkListCache';
import { decryptWaiting, encryptWaiting, preparePiiKey } from '@/records/base/piiCrypto';
import { type Body, type PendingOp, pendingQueue } from '@/records/queue';

import { noteWritten } from './store/answered';
import { markOutcallDirty } from './store/changeMark';

const LEADS = '/api/v1/leads';

export const PENDING_LEADS_KEY = 'pending_lead_ops';

export type PendingLeadOp = PendingOp<Lead>;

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
  prepare: preparePiiKey,
  seal: encryptWaiting,
  open: decryptWaiting,
  create: (payload) => send('POST', LEADS, payload),
  async update(id, payload) {
    await send('PUT', `${LEADS}/${encodeURIComponent(id)}`, payload);
    noteWritten(id, payload);
  },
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
