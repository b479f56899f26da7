import { insertRows } from '@/core/storage/database';
import type { LeadFollowupRow } from '@/records/base/leadTypes';

import { changeLeadTables, inLeadTables } from './store/tables';

/** Follow-ups written by older versions, in a table of their own. Lists and statistics still read them. */

const rowsBy = (order: string, where = '', values: string[] = []): Promise<LeadFollowupRow[]> =>
  inLeadTables((database) =>
    database.all(`SELECT * FROM outcall_followup_records ${where} ORDER BY ${order} DESC`, values),
  );

export const getLocalFollowupRecords = (leadId: string): Promise<LeadFollowupRow[]> =>
  rowsBy('contact_time', 'WHERE customer_id = ?', [String(leadId)]);

export const getAllLocalFollowupRecords = (): Promise<LeadFollowupRow[]> => rowsBy('contact_time');

/** Throws when the table can't be read; for backups and merges. */
export const getAllOutcallFollowups = (): Promise<LeadFollowupRow[]> => rowsBy('created_at');

/** Does nothing when the id is unknown. */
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
