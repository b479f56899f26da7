import { apiFetch } from '@/core/backend/apiClient';
import { isSuccess, readEnvelope } from '@/core/backend/envelope';
import { jsonList } from '@/core/storage/jsonEntry';
import type { Lead } from '@/records/base/leadTypes';
import { clearNetLeadsCache } from '@/records/base/networkListCache';
import { decryptWaiting, encryptWaiting, preparePiiKey } from '@/records/base/piiCrypto';
import { type Body, type PendingOp, pendingQueue } from '@/records/queue';

import { noteWritten } from './store/answered';
import { markOutcallDirty } from './store/changeMark';

const LEADS = '/api/v1/leads';

const KEY = 'pending_lead_ops';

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
  key: KEY,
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

const stored = jsonList<PendingLeadOp>(KEY, { unreadableIsEmpty: true });
const stays = ({ payload }: PendingLeadOp) => staysOnPhone(payload);

/** Those that stay on this phone, whoever is signed in, as they are stored: of an encrypted one the ids can be read. */
export const readKeptLeads = async ({ isStrict = false } = {}): Promise<PendingLeadOp[]> =>
  (await (isStrict ? stored.readStrict() : stored.read())).filter(stays);

/** The work may answer the very list it was given. */
export async function changeKeptLeads(
  work: (kept: PendingLeadOp[]) => Promise<PendingLeadOp[]>,
): Promise<void> {
  await preparePiiKey();
  await stored.change(async (ops) => {
    const before = ops.filter(stays);
    const after = await work(before);
    return after === before ? ops : [...ops.filter((op) => !stays(op)), ...encryptWaiting(after)];
  });
}
