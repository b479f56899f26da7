import { getAppMode } from '@/core/session/connectionMode';
import type { LeadFollowup, LeadFollowupRow } from '@/records/base/leadTypes';
import { timeOf } from '@/records/base/times';
import {
  deleteLeadFollowup,
  type FollowupReading,
  getLocalOutcallCustomer,
  readNetLeadFollowups,
  serverIdOf,
  updateLocalOutcallCustomer,
} from '@/records/leads';
import { normalizeFollowupType } from '@/records/vocabulary/followupTypes';

import { readAuthor } from '../history/author';
import { readVisibleFollowups } from '../history/visibleFollowups';

/** Combines a lead's follow-ups from the phone's list, its older table and the backend. */

const momentOf = ({ created_at, follow_up_date }: LeadFollowup) => timeOf(created_at || follow_up_date) || 0;

export interface LeadFollowups {
  /** Newest first, without duplicates. */
  followups: LeadFollowup[];
  /** False when the backend hasn't answered: these are then the phone's own follow-ups and cached ones. */
  isWhole: boolean;
}

/** Loads a lead's follow-ups. Fails if there are none to show and the backend doesn't answer. */
export async function loadLeadFollowups(leadId: string, reading?: FollowupReading): Promise<LeadFollowups> {
  const { cached, rows, marks } = await readVisibleFollowups(leadId);
  const known: LeadFollowup[] = [...rows, ...cached];
  const found = new Map<string, LeadFollowup>();
  for (const record of known) {
    const first = found.get(record.id);
    // If a follow-up is in both, the older table's row is shown, with the other's `server_id`, so that a
    // deletion reaches the backend's copy.
    found.set(record.id, first ? { ...first, server_id: first.server_id || record.server_id } : record);
  }
  const onBackend =
    (await getAppMode()) === 'network'
      ? await readNetLeadFollowups(leadId, { ...reading, hasOwn: found.size > 0 })
      : { followups: [], isWhole: true };
  const onPhone = new Set([...cached, ...marks].map(serverIdOf));
  for (const copy of onBackend.followups) {
    if (serverIdOf(copy) && !onPhone.has(serverIdOf(copy))) found.set(copy.id, copy);
  }
  for (const { id } of marks) found.delete(id);
  const followups = [...found.values()].sort((a, b) => momentOf(b) - momentOf(a));
  return { followups, isWhole: onBackend.isWhole };
}

/** Returns whether a follow-up is a text by the user. Others record a change of tags or status. */
const isNote = ({ content, visit_type, type }: LeadFollowup): boolean =>
  Boolean(content) && !['标签', '状态'].includes(normalizeFollowupType(visit_type || type));

/** Deletes a follow-up. If the lead's note has the same text, it is reset to that of the newest of `others`. */
export async function removeFollowup(
  followup: LeadFollowup,
  leadId: string,
  others: readonly LeadFollowup[],
): Promise<void> {
  await deleteLeadFollowup(followup, leadId);
  const { content, created_by_id } = followup;
  // The backend may keep a colleague's follow-up, which is then only hidden here: the lead's note stays.
  if (created_by_id && created_by_id !== (await readAuthor()).created_by_id) return;
  const lead = await getLocalOutcallCustomer(leadId).catch(() => null);
  if (!content || lead?.last_note !== content) return;
  const last_note = others.find(isNote)?.content ?? null;
  const remark = lead.remark === content ? last_note : undefined;
  // The follow-up is deleted, even if this fails.
  await updateLocalOutcallCustomer(leadId, { last_note, remark }).catch(() => undefined);
}

/** Converts a row of the older table, and joins its two texts. */
function fromRow({
  id,
  customer_id,
  content,
  notes,
  next_action,
  next_contact_time,
  ...row
}: LeadFollowupRow): LeadFollowup {
  return {
    id,
    customer_id,
    content: [...new Set([content, notes].filter(Boolean))].join('\n'),
    visit_type: row.followup_type || row.contact_type,
    call_status: row.contact_status,
    next_action,
    next_contact_time,
    created_at: row.contact_time || row.created_at,
    created_by: row.created_by,
  };
}

/**
 * Finds a follow-up in any of the three places, and returns it in the format of the phone's list; undefined if
 * it is deleted.
 */
export async function findLeadFollowup(leadId: string, id: string): Promise<LeadFollowup | undefined> {
  const { cached, rows, marks } = await readVisibleFollowups(leadId);
  const isIt = (record: { id: string }) => record.id === id;
  const onPhone = cached.find(isIt) ?? rows.filter(isIt).map(fromRow)[0];
  if (onPhone || marks.some(isIt) || (await getAppMode()) === 'offline') return onPhone;
  return (await readNetLeadFollowups(leadId)).followups.find(isIt);
}
