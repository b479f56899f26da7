import type { Lead, LeadFollowup } from '@/records/base/leadTypes';
import { generateFollowupId, saveCachedFollowup, updateLocalOutcallCustomer } from '@/records/leads';

import { leadName } from '../rules/nameAndStatus';
import { readAuthor } from './author';

/** The history entry for a change to a lead. */
export interface ChangeNote {
  type: '标签' | '备注' | '状态';
  content: string;
  /** The new tags, if the tags were changed. */
  tag?: string;
}

/** Adds a change to the lead's history, on this phone only, and updates the time of its last contact. */
export async function recordChange(
  lead: Lead,
  note: ChangeNote,
  onStored: (record: LeadFollowup) => void,
): Promise<void> {
  const record: LeadFollowup = {
    id: generateFollowupId(),
    customer_id: String(lead.id),
    customer_name: leadName(lead),
    ...note,
    created_at: new Date().toISOString(),
    ...(await readAuthor()),
  };
  await saveCachedFollowup(record);
  onStored(record);
  await updateLocalOutcallCustomer(lead.id, { last_contact_time: record.created_at }).catch(() => undefined);
}
