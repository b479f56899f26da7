import type { Lead, LeadFollowup } from '@/records/base/leadTypes';
import { generateFollowupId, saveCachedFollowup, updateLocalOutcallCustomer } from '@/records/leads';

import { leadName } from '../rules/nameAndStatus';
import { readAuthor } from './author';

/** What a change of a lead leaves in its history. */
export interface ChangeNote {
  type: '标签' | '备注' | '状态';
  content: string;
  /** The new tags of a change of tags. */
  tag?: string;
}

/** Stores who changed what and when, on this phone only, and makes that the lead's last contact. */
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
