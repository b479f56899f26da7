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

/** One lead's follow-ups over the three places that hold them: the phone's list, its older table, the backend. */

/** Some of the oldest have no id. */
function identified(record: LeadFollowup): LeadFollowup {
  const { id, customer_id, created_at, content, notes } = record;
  return { ...record, id: String(id || [customer_id, created_at, content ?? notes].join('_')) };
}

const momentOf = ({ created_at, follow_up_date }: LeadFollowup) => timeOf(created_at || follow_up_date) || 0;

export interface LeadFollowups {
  /** Each once, newest first. */
  followups: LeadFollowup[];
  /** False while the backend has not answered: then they are those of the phone, and what it has answered before. */
  isWhole: boolean;
}

/** Fails when there are none to show and the backend does not tell whether it has any. */
export async function loadLeadFollowups(leadId: string, reading?: FollowupReading): Promise<LeadFollowups> {
  const { cached, rows, marks } = await readVisibleFollowups(leadId);
  const found = new Map<string, LeadFollowup>();
  for (const record of [...rows, ...cached].map(identified)) {
    const first = found.get(record.id);
    // Of two with one id the row is shown. The other knows the backend's copy, which a deletion has to reach.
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
  for (const { id } of marks.map(identified)) found.delete(id);
  const followups = [...found.values()].sort((a, b) => momentOf(b) - momentOf(a));
  return { followups, isWhole: onBackend.isWhole };
}

/** Others tell of a tag or status that was chosen. */
const isNote = ({ content, visit_type, type }: LeadFollowup): boolean =>
  Boolean(content) && !['标签', '状态'].includes(normalizeFollowupType(visit_type || type));

/** The lead's remark has the text of its last follow-up: with that it goes back to the newest of the `others`. */
export async function removeFollowup(
  followup: LeadFollowup,
  leadId: string,
  others: readonly LeadFollowup[],
): Promise<void> {
  await deleteLeadFollowup(followup, leadId);
  const { content, created_by_id } = followup;
  // The backend may keep a colleague's, which this phone merely hides.
  if (created_by_id && created_by_id !== (await readAuthor()).created_by_id) return;
  const lead = await getLocalOutcallCustomer(leadId).catch(() => null);
  if (!content || lead?.last_note !== content) return;
  const last_note = others.find(isNote)?.content ?? null;
  const remark = lead.remark === content ? last_note : undefined;
  // The follow-up is gone, whatever becomes of this.
  await updateLocalOutcallCustomer(leadId, { last_note, remark }).catch(() => undefined);
}

/** A row has two texts; both come along. */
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

/** In the form of the phone's list, wherever it stands; nothing for one that is deleted. */
export async function findLeadFollowup(leadId: string, id: string): Promise<LeadFollowup | undefined> {
  const { cached, rows, marks } = await readVisibleFollowups(leadId);
  const isIt = (record: { id: string }) => String(record.id) === id;
  const onPhone = cached.map(identified).find(isIt) ?? rows.filter(isIt).map(fromRow)[0];
  if (onPhone || marks.some(isIt) || (await getAppMode()) === 'offline') return onPhone;
  return (await readNetLeadFollowups(leadId)).followups.find(isIt);
}
