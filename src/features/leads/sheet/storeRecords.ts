import { makeId } from '@/core/lib/ids';
import { trimmedText } from '@/records/base/fields';
import type { Lead } from '@/records/base/leadTypes';
import { resolveOperatorName } from '@/records/base/operatorNames';
import {
  addLocalOutcallCustomers,
  readLocalOutcallCustomers,
  updateLocalOutcallCustomers,
} from '@/records/leads';

import { normName, leadName } from '../rules/nameAndStatus';
import type { LeadImportRecord } from './reader';

export type Visibility = 'self' | 'group';

/**
 * Fields that an import doesn't change in a lead with the same name. Notes, tags and statuses are the
 * salesperson's own work.
 */
const LEFT_ALONE: readonly string[] = [
  'customer_name',
  'company_name',
  'last_note',
  'follow_up_tag',
  'visit_type',
  'customer_status',
  'entry_status',
  'market_status',
  'price_mode',
  'source',
  'owner_user_id',
  'created_at',
  'updated_at',
] satisfies (keyof LeadImportRecord)[];

const gapsFilled = (lead: Lead, record: LeadImportRecord): Partial<Lead> =>
  Object.fromEntries(
    Object.entries(record).filter(
      ([field, value]) => !LEFT_ALONE.includes(field) && trimmedText(value) && !trimmedText(lead[field]),
    ),
  );

function newLead({
  company_name: _name,
  source: _source,
  owner_user_id: _owner,
  ...record
}: LeadImportRecord) {
  return { ...record, id: makeId('outcall', 7), name: record.customer_name };
}

/**
 * Creates the leads whose names are new, and fills in empty fields of the others. If the existing leads can't
 * be read, fails before writing anything.
 */
export async function storeRecords(records: readonly LeadImportRecord[], visibility: Visibility) {
  const created_by = await resolveOperatorName();
  const existing = new Map<string, Lead>();
  for (const lead of await readLocalOutcallCustomers()) {
    const key = normName(leadName(lead));
    if (key && !existing.has(key)) existing.set(key, lead);
  }

  const added: Partial<Lead>[] = [];
  const fills = new Map<string, Partial<Lead>>();
  let filled = 0;
  for (const record of records) {
    const lead = existing.get(normName(record.customer_name));
    const patch = lead ? gapsFilled(lead, record) : {};
    if (!lead) added.push({ ...newLead(record), created_by, visibility });
    else if (Object.keys(patch).length > 0) {
      // If two rows name the same lead, the values of the first one take precedence.
      fills.set(lead.id, { ...patch, ...fills.get(lead.id) });
      filled += 1;
    }
  }
  await addLocalOutcallCustomers(added);
  const saved = await updateLocalOutcallCustomers(fills);
  const refused = [...saved.values()].find(({ refusal }) => refusal);
  if (refused) throw refused.refusal!;
  return { added: added.length, filled, unchanged: records.length - added.length - filled };
}
