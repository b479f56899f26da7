import { apiFetch } from '@/core/backend/apiClient';
import { listOf, readEnvelope } from '@/core/backend/envelope';
import { insertRows } from '@/core/storage/database';
import { trimmedText } from '@/records/base/fields';
import type { LeadFollowup, LeadFollowupRow } from '@/records/base/leadTypes';
import { sent } from '@/records/base/requests';
import { isPendingId, presentId } from '@/records/queue';
import { fromServerFollowupType, toServerFollowupType } from '@/records/vocabulary/followupTypes';

import { leadPath } from './store/onBackend';
import { changeLeadTables, inLeadTables } from './store/tables';

/**
 * Follow-ups of leads where they stand beside the phone's own list (`leadCache.ts`): on the backend, and in the table of
 * older versions, which lists and statistics still read.
 */

/** The backend's form of a follow-up. */
type NetLeadFollowup = Readonly<Record<string, unknown>>;

export interface FollowupCopy {
  /** Any spelling. */
  type?: string | null;
  title?: string;
  content?: string;
  /** The contact's result. */
  visitResult?: string;
  marketStatus?: string;
  nextVisitDate?: string;
}

/** Null when there is nothing to ask for: without an id, or as long as the lead waits to be made. */
function followupPath(leadId: string, followupId?: string): string | null {
  const lead = presentId(trimmedText(leadId));
  const followup = trimmedText(followupId);
  if (!lead || isPendingId(lead) || (followupId !== undefined && !followup)) return null;
  return leadPath(lead, `/followups${followup && `/${encodeURIComponent(followup)}`}`);
}

/** Empty when the backend refuses; without network the call fails. The same holds for the others. */
export async function fetchNetLeadFollowups(leadId: string): Promise<LeadFollowup[]> {
  const path = followupPath(leadId);
  if (!path) return [];
  const { code, data } = await readEnvelope(await apiFetch(path));
  return code === 200 ? listOf<NetLeadFollowup>(data).map((net) => toFollowup(net, leadId)) : [];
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

/** Answers the backend's id of the new follow-up, the empty text when it did not take it. */
export async function addNetLeadFollowup(leadId: string, copy: FollowupCopy): Promise<string> {
  const path = followupPath(leadId);
  if (!path) return '';
  const { type, title, content, ...rest } = copy;
  const body = {
    ...rest,
    type: toServerFollowupType(type),
    title: title || type || '跟进记录',
    content: content || '',
  };
  const { data } = await readEnvelope<{ id?: unknown }>(await apiFetch(path, sent('POST', body)));
  return trimmedText(data?.id);
}

/** Tells whether the backend has taken the change. */
export const updateNetLeadFollowup = (
  leadId: string,
  followupId: string,
  copy: FollowupCopy,
): Promise<boolean> =>
  isTaken(followupPath(leadId, followupId ?? ''), 'PUT', {
    ...copy,
    type: copy.type ? toServerFollowupType(copy.type) : undefined,
  });

export const deleteNetLeadFollowup = (leadId: string, followupId: string): Promise<boolean> =>
  isTaken(followupPath(leadId, followupId ?? ''), 'DELETE');

async function isTaken(path: string | null, method: string, body?: unknown): Promise<boolean> {
  if (!path) return false;
  return (await readEnvelope(await apiFetch(path, sent(method, body)))).code === 200;
}

const rowsBy = (order: string, where = '', values: string[] = []): Promise<LeadFollowupRow[]> =>
  inLeadTables((database) =>
    database.all(`SELECT * FROM outcall_followup_records ${where} ORDER BY ${order} DESC`, values),
  );

export const getLocalFollowupRecords = (leadId: string): Promise<LeadFollowupRow[]> =>
  rowsBy('contact_time', 'WHERE customer_id = ?', [String(leadId)]);

export const getAllLocalFollowupRecords = (): Promise<LeadFollowupRow[]> => rowsBy('contact_time');

/** Strictly, for backups and merges. */
export const getAllOutcallFollowups = (): Promise<LeadFollowupRow[]> => rowsBy('created_at');

/** An id without a row changes nothing. */
export async function deleteLocalFollowupRecord(id: string): Promise<void> {
  await inLeadTables((database) => database.run('DELETE FROM outcall_followup_records WHERE id = ?', [id]));
}

/** Replaces the whole table. */
export const saveOutcallFollowups = (followups: readonly LeadFollowupRow[]): Promise<void> => {
  const now = new Date().toISOString();
  const rows = followups.map((row) => ({
    id: row.id,
    customer_id: row.customer_id,
    contact_type: row.contact_type,
    followup_type: row.followup_type || null,
    contact_status: row.contact_status || null,
    contact_time: row.contact_time,
    content: row.content || null,
    notes: row.notes || null,
    next_action: row.next_action ?? null,
    next_contact_time: row.next_contact_time ?? null,
    created_at: row.created_at || now,
    created_by: row.created_by || null,
  }));
  return changeLeadTables(async (runner) => {
    await runner.run('DELETE FROM outcall_followup_records');
    await insertRows(runner, 'outcall_followup_records', rows, 'INSERT OR REPLACE');
  });
};
