import { makeId } from '@/core/lib/ids';
import { currentAccount, OFFLINE } from '@/core/session/account';
import { insertRows } from '@/core/storage/database';
import type { SqlRunner } from '@/platform/sqlite/types';
import { timesAfterChange } from '@/records/base/fieldTimes';
import type { Lead } from '@/records/base/leadTypes';
import { isPendingId } from '@/records/queue';

import { removeCachedLeads } from '../leadCache';
import { LEAD_PART } from '../pendingQueue';
import { markingChange } from './changeMark';
import {
  changePrivateLeads,
  fieldsOf,
  hasId,
  type PrivateLead,
  readPrivateLeads,
  rowIdOf,
} from './privateLeads';
import { changedColumns, type LeadFields, leadRow, withTwins } from './rows';
import { changeLeadTables, inLeadTables } from './tables';

const now = () => new Date().toISOString();

/** Returns the latest change first. */
export async function readLeadsOnPhone(): Promise<Lead[]> {
  const rows = await inLeadTables((database) =>
    database.all<Lead>('SELECT * FROM outcall_customers ORDER BY updated_at DESC'),
  );
  // Marks private leads: otherwise, restoring a backup would send them to the backend.
  const privateIds = new Set((await readPrivateLeads().catch(() => [])).map(rowIdOf));
  return privateIds.size === 0
    ? rows
    : rows.map((row) => (privateIds.has(row.id) ? { ...row, visibility: 'self' } : row));
}

export const findLeadOnPhone = (id: string): Promise<Lead | null> =>
  inLeadTables(
    async (database) =>
      (await database.all<Lead>('SELECT * FROM outcall_customers WHERE id = ?', [id]))[0] ?? null,
  );

/** Builds the queue entry of a private lead. An existing one keeps its ids. */
function toPrivateLead(
  lead: LeadFields,
  rowId: string,
  account: string | undefined,
  known?: PrivateLead,
): PrivateLead {
  const given = String(lead.id ?? '');
  const id = known?.id ?? (isPendingId(given) ? given : makeId('pending_lead', 5));
  const time = now();
  const view = { ...withTwins(lead), id, created_at: lead.created_at || time, updated_at: time } as Lead;
  const part = { kind: LEAD_PART, key: id, data: { ...lead, id: rowId } };
  return { account, time, ...known, id, key: id, parts: [part], view, tries: 0 };
}

/** Inserts leads, or replaces the rows with the same id. `alone` removes all other rows. */
export async function putLeadsOnPhone(leads: readonly LeadFields[], { alone = false } = {}): Promise<void> {
  const present = await currentAccount();
  // A private lead made offline also appears in the network edition, for every account.
  const account = present === OFFLINE ? undefined : present;
  await changeLeadTables((runner) =>
    changePrivateLeads(async (before) => {
      const knownAs = new Map(before.flatMap((lead) => [lead.id, rowIdOf(lead)].map((id) => [id, lead])));
      const privateLeads = new Map(alone ? [] : before.map((lead) => [lead.id, lead]));
      const rows = leads.map((lead) => {
        const known = knownAs.get(String(lead.id));
        const row = leadRow(known ? { ...lead, id: rowIdOf(known) } : lead);
        if (lead.visibility === 'self' || (known && !lead.visibility)) {
          const entry = toPrivateLead({ ...lead, visibility: 'self' }, row.id, account, known);
          privateLeads.set(entry.id, entry);
        } else if (known) privateLeads.delete(known.id);
        return row;
      });
      if (alone) await runner.run('DELETE FROM outcall_customers');
      await insertRows(runner, 'outcall_customers', rows, 'INSERT OR REPLACE');
      return before.length === 0 && privateLeads.size === 0 ? before : [...privateLeads.values()];
    }),
  );
}

async function updateRow(runner: SqlRunner, id: string, changes: LeadFields): Promise<void> {
  const changed = changedColumns(changes);
  const [before] = await runner.all<Lead>(
    'SELECT field_times, updated_at FROM outcall_customers WHERE id = ?',
    [id],
  );
  if (!before) return;
  const field_times = JSON.stringify(timesAfterChange(before, Object.keys(changed)));
  const values = { ...changed, field_times, updated_at: now() };
  const set = Object.keys(values).map((column) => `${column} = ?`);
  await runner.run(`UPDATE outcall_customers SET ${set.join(', ')} WHERE id = ?`, [
    ...Object.values(values),
    id,
  ]);
}

/** Does nothing when the id is unknown. */
export const updateLeadOnPhone = (id: string, changes: LeadFields): Promise<void> =>
  changeLeadTables((runner) =>
    changePrivateLeads(async (before) => {
      const known = before.find(hasId(id));
      await updateRow(runner, known ? rowIdOf(known) : id, changes);
      if (!known) return before;
      const given = withTwins(changes);
      const data = { ...fieldsOf(known), ...given, id: rowIdOf(known) };
      const changed: PrivateLead = {
        ...known,
        parts: [{ kind: LEAD_PART, key: known.id, data }],
        view: { ...known.view, ...given, id: known.id, updated_at: now() },
      };
      return before.map((lead) => (lead === known ? changed : lead));
    }),
  );

/** Deletes leads together with their follow-ups. */
export async function removeLeadsOnPhone(ids: readonly string[]): Promise<void> {
  if (ids.length === 0) return;
  await changeLeadTables((runner) =>
    changePrivateLeads(async (before) => {
      const named = new Set(ids);
      const going = before.filter((lead) => named.has(lead.id) || named.has(rowIdOf(lead)));
      for (const lead of going) named.add(lead.id).add(rowIdOf(lead));
      // Passed as a single value, because SQLite limits the number of parameters.
      const all = JSON.stringify([...named]);
      const among = 'IN (SELECT value FROM json_each(?))';
      await runner.run(`DELETE FROM outcall_followup_records WHERE customer_id ${among}`, [all]);
      await runner.run(`DELETE FROM outcall_customers WHERE id ${among}`, [all]);
      await removeCachedLeads([...named]);
      return going.length === 0 ? before : before.filter((lead) => !going.includes(lead));
    }),
  );
}

/** Deletes all leads and follow-ups on this phone. Changes still waiting for the backend stay. */
export const clearLeadsOnPhone = (): Promise<void> =>
  markingChange(() =>
    changeLeadTables((runner) =>
      changePrivateLeads(async (before) => {
        await runner.run('DELETE FROM outcall_followup_records');
        await runner.run('DELETE FROM outcall_customers');
        await removeCachedLeads();
        return before.length === 0 ? before : [];
      }),
    ),
  );
