import { randomUUID } from 'node:crypto';

import { stripped } from '../accounts/restricted';
import { mapScopeOf, mayDelete, requirePermission } from '../accounts/scope';
import { nameSql, type User } from '../accounts/users';
import type { Company } from '../base/company';
import { changedFields, filledOnly, readFields, sameNames, withDefaults } from '../base/fields';
import { countBy } from '../base/personCounts';
import { allOf, type Condition, oneOf, where } from '../base/store';
import { type Fields, textOf, textsOf } from '../base/values';
import type { Family } from '../http/family';
import { notFound } from '../http/refusal';
import { signedIn } from '../http/routes';
import {
  changeLead,
  findLeads,
  getVisibleLead,
  leadDefaults,
  leadsInScope,
  leadTables,
  listLeads,
  readLeadFields,
  seesLead,
} from './records';

const followupFields = sameNames([
  'type',
  'title',
  'content',
  'visitResult',
  'marketStatus',
  'nextVisitDate',
  'locationAddress',
]);
/** Types of follow-ups that involve talking to the customer. */
const CONTACTS: unknown[] = ['phone', 'wechat', 'visit'];

interface Followup extends Fields {
  id: string;
  createdBy: string;
}

function findFollowups({ db, time }: Company, condition: Condition): Followup[] {
  const rows = db.all<Followup & { fields: string; created_at: number }>(
    `SELECT f.id, f.lead_id AS leadId, f.fields, f.created_by AS createdBy, ${nameSql('a')} AS createdByName, f.created_at
     FROM lead_followups f JOIN users a ON a.id = f.created_by
     WHERE ${condition.sql} ORDER BY f.created_at DESC, f.rowid DESC`,
    ...condition.values,
  );
  return rows.map(({ fields, created_at, ...row }) => ({
    ...(JSON.parse(fields) as Fields),
    ...row,
    createdAt: time.iso(created_at),
  }));
}

function openFollowup(company: Company, user: User, leadId: string, id: string): Followup {
  getVisibleLead(company, user, leadId);
  const [followup] = findFollowups(company, where('f.id = ? AND f.lead_id = ?', id, leadId));
  if (!followup) throw notFound('跟进记录不存在');
  return followup;
}

/**
 * Finds the existing lead that a create request refers to: one created earlier with the same id from the phone,
 * for example because the response was lost, or one restored from a backup.
 */
function knownLead(company: Company, user: User, sentId: string | null): string | null {
  if (!sentId) return null;
  const made = where('l.client_id = ? AND l.owner_id = ?', sentId, user.id);
  const ours = allOf(where('l.id = ?', sentId), leadsInScope(user));
  return (findLeads(company, made)[0] ?? findLeads(company, ours)[0])?.id ?? null;
}

/** Returns the owner's name sent with a lead, unless a user has it. Imported lists contain other names. */
function foreignOwner({ db }: Company, rawBody: Fields): string | null {
  const name = textOf(rawBody.ownerName ?? rawBody.owner_name);
  const isOurs = name && db.count('users u', where('? IN (u.real_name, u.display_name, u.id)', name)) > 0;
  return isOurs ? null : name;
}

export const leads: Family = {
  tables: leadTables,

  countsByPerson: {
    leadCount: countBy('SELECT owner_id AS person, count(*) AS n FROM leads GROUP BY owner_id'),
    followupCount: countBy(
      'SELECT created_by AS person, count(*) AS n FROM lead_followups GROUP BY created_by',
    ),
  },

  routes: [
    signedIn.get('/api/v1/leads', ({ company, user, query }) => {
      const scope = query.map ? mapScopeOf(company, user, 'lead') : undefined;
      const { list, total } = listLeads(
        company,
        query,
        allOf(
          leadsInScope(user, scope),
          query.status ? where('l.customer_status = ?', query.status) : null,
          query.entryStatus ? where('l.entry_status = ?', query.entryStatus) : null,
          query.region ? where('l.region = ?', query.region) : null,
        ),
      );
      return { list: list.map((lead) => (seesLead(user, lead) ? lead : stripped(lead))), total };
    }),

    signedIn.get('/api/v1/leads/:id', ({ company, user, params, query }) => {
      const scope = query.map ? mapScopeOf(company, user, 'lead') : undefined;
      const lead = getVisibleLead(company, user, params.id, leadsInScope(user, scope));
      return seesLead(user, lead) ? lead : stripped(lead);
    }),

    signedIn.post('/api/v1/leads', ({ company, user, rawBody }) => {
      const { db, time } = company;
      const sentId = textOf(rawBody.id);
      const fields = readLeadFields(rawBody);
      const known = knownLead(company, user, sentId);
      const id = known ?? randomUUID();
      if (known) changeLead(company, known, fields);
      else {
        db.insert('leads', {
          id,
          client_id: sentId,
          owner_id: user.id,
          owner_name: foreignOwner(company, rawBody),
          fields: withDefaults(fields, leadDefaults),
          created_at: time.now(),
          updated_at: time.now(),
        });
      }
      return getVisibleLead(company, user, id);
    }),

    signedIn.put('/api/v1/leads/:id', ({ company, user, params, rawBody }) => {
      const { id } = getVisibleLead(company, user, params.id);
      changeLead(company, id, readLeadFields(rawBody));
      return getVisibleLead(company, user, id);
    }),

    signedIn.delete('/api/v1/leads/:id', ({ company, user, params }) => {
      const { id } = getVisibleLead(company, user, params.id);
      requirePermission(mayDelete(user));
      company.db.run('DELETE FROM leads WHERE id = ?', id);
    }),

    signedIn.post('/api/v1/leads/batch-delete', ({ company, user, body }) => {
      requirePermission(mayDelete(user));
      const seen = allOf(oneOf('l.id', textsOf(body.ids)), leadsInScope(user));
      const ids = company.db
        .all<{ id: string }>(`DELETE FROM leads AS l WHERE ${seen.sql} RETURNING id`, ...seen.values)
        .map(({ id }) => id);
      return { ids };
    }),

    signedIn.get('/api/v1/leads/:id/followups', ({ company, user, params }) => {
      const { id } = getVisibleLead(company, user, params.id);
      return findFollowups(company, where('f.lead_id = ?', id));
    }),

    signedIn.post('/api/v1/leads/:id/followups', ({ company, user, params, body }) => {
      const { db, time } = company;
      const lead = getVisibleLead(company, user, params.id);
      const id = randomUUID();
      const fields = { type: 'note', ...filledOnly(readFields(body, followupFields)) };
      db.transaction(() => {
        db.insert('lead_followups', {
          id,
          lead_id: lead.id,
          fields,
          created_by: user.id,
          created_at: time.now(),
        });
        changeLead(company, lead.id, CONTACTS.includes(fields.type) ? { lastContactTime: time.iso() } : {});
      });
      return openFollowup(company, user, lead.id, id);
    }),

    signedIn.put('/api/v1/leads/:id/followups/:followupId', ({ company, user, params, body }) => {
      const { id } = openFollowup(company, user, params.id, params.followupId);
      const fields = changedFields(company.db, 'lead_followups', id, readFields(body, followupFields));
      company.db.update('lead_followups', id, { fields });
      return openFollowup(company, user, params.id, id);
    }),

    signedIn.delete('/api/v1/leads/:id/followups/:followupId', ({ company, user, params }) => {
      const followup = openFollowup(company, user, params.id, params.followupId);
      requirePermission(followup.createdBy === user.id || mayDelete(user));
      company.db.run('DELETE FROM lead_followups WHERE id = ?', followup.id);
    }),
  ],
};
