import { isInScope } from '../accounts/restricted';
import { ownedInScope, type Scope, scopeOf } from '../accounts/scope';
import { nameSql, type User } from '../accounts/users';
import type { Company } from '../base/company';
import { changedFields, type FieldForms, type FieldSources, readFields, withDefaults } from '../base/fields';
import { allOf, anyOf, type Condition, where } from '../base/store';
import { bothSpellings, type Fields, numberOf } from '../base/values';
import { listPage } from '../http/paging';
import { notFound } from '../http/refusal';

export const leadTables = `
  -- client_id: what the phone called the lead when it made it.
  CREATE TABLE leads (
    id TEXT PRIMARY KEY,
    client_id TEXT,
    owner_id TEXT NOT NULL REFERENCES users (id),
    owner_name TEXT,
    fields TEXT NOT NULL,
    created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL,
    visibility TEXT AS (fields ->> 'visibility') STORED,
    customer_status TEXT AS (fields ->> 'customerStatus') STORED,
    entry_status TEXT AS (fields ->> 'entryStatus') STORED,
    region TEXT AS (fields ->> 'region') STORED,
    UNIQUE (owner_id, client_id)
  );
  CREATE INDEX leads_by_update ON leads (updated_at);

  CREATE TABLE lead_followups (
    id TEXT PRIMARY KEY,
    lead_id TEXT NOT NULL REFERENCES leads (id) ON DELETE CASCADE,
    fields TEXT NOT NULL,
    created_by TEXT NOT NULL REFERENCES users (id),
    created_at INTEGER NOT NULL
  );
  CREATE INDEX lead_followups_by_lead ON lead_followups (lead_id);
`;

const plain = [
  'contactPhone',
  'contactName',
  'customerStatus',
  'status',
  'lat',
  'lng',
  'remark',
  'address',
  'region',
  'legalPerson',
  'meterNumber',
  'electricityUsage',
  'usageRawKwh',
  'usageMonthlyKwh',
  'usagePeriod',
  'powerStation',
  'industryType',
  'priceMode',
  'fixedPrice',
  'peakPrice',
  'flatPrice',
  'valleyPrice',
  'followUpTag',
  'lastNote',
  'followupNotes',
  'lastContactTime',
  'nextContactTime',
  'appointmentDate',
  'visitType',
  'creditCode',
  'registeredCapital',
  'registeredAddress',
  'leadStatus',
  'source',
  'convertedTo',
  'convertedAt',
  'visibility',
];

/** Further names that request bodies use for some fields. */
const more: FieldSources = {
  contactPhone: ['phone'],
  contactName: ['contact_person', 'contactPerson'],
  lat: ['latitude'],
  lng: ['longitude'],
  remark: ['notes'],
};

/**
 * `customer_name` is the shop sign, but `customerName` is the company. That's why leads are read from the raw
 * body, and sent in camel case only.
 */
const leadFields: FieldSources = {
  shopSignName: ['shopSignName', 'shop_sign_name', 'name', 'customer_name'],
  customerName: ['customerName', 'company_name', 'companyName'],
  entryStatus: ['entryStatus', 'entry_status', 'marketStatus', 'market_status'],
  ...Object.fromEntries(
    plain.map((field) => [field, [...Object.keys(bothSpellings({ [field]: null })), ...(more[field] ?? [])]]),
  ),
};

const forms: FieldForms = {
  lat: numberOf,
  lng: numberOf,
  followUpTag: (value) => (Array.isArray(value) ? JSON.stringify(value) : value),
};

export const leadDefaults: Fields = {
  customerStatus: '待跟进',
  entryStatus: '未入市',
  status: '未联系',
  priceMode: '固定价',
};

export const readLeadFields = (rawBody: Fields): Fields => readFields(rawBody, leadFields, forms);

/** A lead as sent to clients. */
export interface Lead extends Fields {
  id: string;
  ownerUserId: string;
  groupId: string | null;
}

interface Row extends Lead {
  fields: string;
  created_at: number;
  updated_at: number;
}

const SELECT = `l.id, l.fields, l.owner_id AS ownerUserId, coalesce(l.owner_name, ${nameSql('o')}) AS ownerName,
  o.team_id AS teamId, t.name AS teamName, o.group_id AS groupId, g.name AS groupName, l.created_at, l.updated_at`;
const FROM = `leads l JOIN users o ON o.id = l.owner_id
  LEFT JOIN teams t ON t.id = o.team_id LEFT JOIN team_groups g ON g.id = o.group_id`;

function toLead({ time }: Company, { fields, created_at, updated_at, ...joined }: Row): Lead {
  const typed = JSON.parse(fields) as Fields;
  return {
    ...typed,
    marketStatus: typed.entryStatus,
    ...joined,
    createdBy: joined.ownerUserId,
    createdAt: time.iso(created_at),
    updatedAt: time.iso(updated_at),
  };
}

/**
 * Returns the condition for leads within a scope; the table's alias is `l`. A lead shared with the group is
 * visible to the owner's whole group, a private one only to its owner.
 */
export const leadsInScope = (user: User, scope: Scope = scopeOf(user)): Condition =>
  anyOf(
    where('l.owner_id = ?', user.id),
    allOf(where("l.visibility IS NOT 'self'"), ownedInScope(user, 'l.owner_id', scope)),
    allOf(where("l.visibility = 'group'"), ownedInScope(user, 'l.owner_id', 'own_group')),
  );

/** Applies the rule of `leadsInScope` to a lead that has already been read. */
export const seesLead = (user: User, lead: Lead): boolean =>
  lead.ownerUserId === user.id ||
  (lead.visibility !== 'self' && isInScope(user, lead)) ||
  (lead.visibility === 'group' && isInScope(user, lead, 'own_group'));

export const findLeads = (company: Company, condition: Condition): Lead[] =>
  company.db
    .all<Row>(`SELECT ${SELECT} FROM ${FROM} WHERE ${condition.sql}`, ...condition.values)
    .map((row) => toLead(company, row));

export function listLeads(company: Company, query: Partial<Record<string, string>>, condition: Condition) {
  const order = 'l.updated_at DESC, l.id';
  const { rows, total } = listPage<Row>(company.db, query, {
    select: SELECT,
    from: FROM,
    where: condition,
    order,
  });
  return { list: rows.map((row) => toLead(company, row)), total };
}

/** Returns the lead. Throws "not found" if the caller may not see it. */
export function getVisibleLead(company: Company, user: User, id: string, seen = leadsInScope(user)): Lead {
  const [lead] = findLeads(company, allOf(where('l.id = ?', id), seen));
  if (!lead) throw notFound('线索不存在');
  return lead;
}

export const changeLead = ({ db, time }: Company, id: string, changes: Fields): number =>
  db.update('leads', id, {
    fields: withDefaults(changedFields(db, 'leads', id, changes), leadDefaults),
    updated_at: time.now(),
  });
