import { randomUUID } from 'node:crypto';

import { inScope, isAdministrator, requirePermission, type Scope, scopeOf } from '../accounts/scope';
import { nameSql, type User } from '../accounts/users';
import type { Company } from '../base/company';
import {
  addressesOf,
  changedFields,
  type FieldForms,
  type FieldSources,
  readFields,
  sameNames,
  withDefaults,
} from '../base/fields';
import { allOf, anyOf, type Condition, where } from '../base/store';
import { DAY } from '../base/time';
import { type Fields, flagOf, numberOf, textOf } from '../base/values';
import { listPage } from '../http/paging';
import { notFound } from '../http/refusal';

export const customerTables = `
  -- fields: what people typed, as JSON. Columns from shop_sign on are taken from it, for searching.
  CREATE TABLE customers (
    id TEXT PRIMARY KEY,
    fields TEXT NOT NULL,
    owner_id TEXT REFERENCES users (id),
    -- Only of a customer without owner; otherwise the owner's count.
    team_id TEXT REFERENCES teams (id) ON DELETE SET NULL,
    group_id TEXT REFERENCES team_groups (id) ON DELETE SET NULL,
    in_pool INTEGER NOT NULL DEFAULT 0,
    returned_at INTEGER,
    -- Set from the claim until the first visit: while it is, the customer may go back to the pool.
    claimed_at INTEGER,
    created_by TEXT NOT NULL REFERENCES users (id),
    created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL,
    edited_by TEXT REFERENCES users (id),
    edited_at INTEGER,
    deleted_at INTEGER,
    shop_sign TEXT,
    company_name TEXT,
    phone_digits TEXT,
    legal_phone_digits TEXT,
    searched TEXT NOT NULL,
    status TEXT,
    region TEXT,
    business_type TEXT,
    renewal_status TEXT,
    contract_process TEXT,
    contract_expiry TEXT,
    renewal_date TEXT,
    lat REAL,
    lng REAL,
    is_draft INTEGER NOT NULL DEFAULT 0,
    CHECK (owner_id IS NULL OR (team_id IS NULL AND group_id IS NULL AND in_pool = 0))
  );
  CREATE INDEX customers_by_owner ON customers (owner_id);
  CREATE INDEX customers_by_update ON customers (updated_at);
  CREATE INDEX customers_by_shop_sign ON customers (shop_sign);
  CREATE INDEX customers_by_company ON customers (company_name);
  CREATE INDEX customers_by_phone ON customers (phone_digits);
  CREATE INDEX customers_by_legal_phone ON customers (legal_phone_digits);
  CREATE INDEX customers_claimed ON customers (claimed_at) WHERE claimed_at IS NOT NULL;
`;

export const customerFields: FieldSources = sameNames([
  'shopSignName',
  'name',
  'companyName',
  'contactName',
  'contactPhone',
  'address',
  'region',
  'customerStatus',
  'businessType',
  'visitType',
  'department',
  'wechat',
  'remark',
  'source',
  'usageKwhRaw',
  'usageTier',
  'monthlyVolume',
  'accountNumber',
  'lat',
  'lng',
  'legalPerson',
  'legalPersonPhone',
  'registeredName',
  'registeredCapital',
  'creditCode',
  'businessScope',
  'registeredAddress',
  'contractDate',
  'contractExpiryDate',
  'renewalDate',
  'renewalStatus',
  'contractProcess',
  'contractProcessDate',
  'contractPrice',
  'appointmentDate',
  'appointmentTime',
  'nextFollowupDate',
  'followUpDate',
  'followUpTime',
  'marketStatus',
  'competitorName',
  'competitorPrice',
  'competitorExpiryDate',
  'pricingMode',
  'sharpPeakPrice',
  'peakPrice',
  'flatPrice',
  'valleyPrice',
  'deepValleyPrice',
  'needsGreenPower',
  'greenPowerPercent',
  'sitePhotos',
  'shopSignImage',
  'isDraft',
]);

const forms: FieldForms = {
  lat: numberOf,
  lng: numberOf,
  needsGreenPower: flagOf,
  isDraft: flagOf,
  sitePhotos: addressesOf,
};

const defaults: Fields = { customerStatus: '待跟进' };

export const readCustomerFields = (body: Fields, sources = customerFields): Fields =>
  readFields(body, sources, forms);

export const digitsOf = (value: unknown): string => String(value ?? '').replace(/\D/g, '');

/** Returns the day at the start of a value as `YYYY-MM-DD`; slashes are accepted. */
function dayIn(value: unknown): string | null {
  const match = /^(\d{4})[-/](\d{1,2})[-/](\d{1,2})/.exec(String(value ?? ''));
  return match && [match[1], match[2]!.padStart(2, '0'), match[3]!.padStart(2, '0')].join('-');
}

/** Returns the `fields` column and the columns derived from it for searching. */
export function customerColumns(typed: Fields) {
  const fields = withDefaults(typed, defaults);
  return {
    fields,
    shop_sign: textOf(fields.shopSignName),
    company_name: textOf(fields.companyName),
    phone_digits: digitsOf(fields.contactPhone),
    legal_phone_digits: digitsOf(fields.legalPersonPhone),
    searched: [
      fields.shopSignName,
      fields.companyName,
      fields.contactName,
      fields.contactPhone,
      fields.address,
    ]
      .map((value) => textOf(value) ?? '')
      .join('\n'),
    status: textOf(fields.customerStatus),
    region: textOf(fields.region),
    business_type: textOf(fields.businessType),
    renewal_status: textOf(fields.renewalStatus),
    contract_process: textOf(fields.contractProcess),
    contract_expiry: dayIn(fields.contractExpiryDate),
    renewal_date: dayIn(fields.renewalDate),
    lat: fields.lat,
    lng: fields.lng,
    is_draft: fields.isDraft === true,
  };
}

/** A customer as sent to clients. */
export interface Customer extends Fields {
  id: string;
  ownerUserId: string | null;
  teamId: string | null;
  groupId: string | null;
  poolStatus: 'private' | 'public_sea';
}

interface Row {
  id: string;
  fields: string;
  ownerUserId: string | null;
  ownerName: string | null;
  createdByName: string;
  lastEditedBy: string | null;
  teamId: string | null;
  teamName: string | null;
  groupId: string | null;
  groupName: string | null;
  in_pool: number;
  returned_at: number | null;
  created_at: number;
  updated_at: number;
  edited_at: number | null;
}

const SELECT = `c.id, c.fields, c.owner_id AS ownerUserId, ${nameSql('o')} AS ownerName,
  ${nameSql('a')} AS createdByName, ${nameSql('e')} AS lastEditedBy,
  coalesce(o.team_id, c.team_id) AS teamId, t.name AS teamName,
  coalesce(o.group_id, c.group_id) AS groupId, g.name AS groupName,
  c.in_pool, c.returned_at, c.created_at, c.updated_at, c.edited_at`;

const FROM = `customers c
  LEFT JOIN users o ON o.id = c.owner_id
  LEFT JOIN users a ON a.id = c.created_by
  LEFT JOIN users e ON e.id = c.edited_by
  LEFT JOIN teams t ON t.id = coalesce(o.team_id, c.team_id)
  LEFT JOIN team_groups g ON g.id = coalesce(o.group_id, c.group_id)`;

function toCustomer({ time }: Company, row: Row): Customer {
  const { fields, in_pool, returned_at, created_at, updated_at, edited_at, ...joined } = row;
  return {
    ...(JSON.parse(fields) as Fields),
    ...joined,
    owner_phone: row.ownerUserId,
    userName: row.ownerUserId,
    // The app shows this value as is, so it has to be the name.
    createdBy: row.createdByName,
    createdAt: time.iso(created_at),
    updatedAt: time.iso(updated_at),
    lastEditedAt: edited_at && time.iso(edited_at),
    poolStatus: in_pool ? 'public_sea' : 'private',
    returnDate: returned_at && time.iso(returned_at),
  };
}

/** Sends claimed customers back to the pool that nobody visited in time. */
export function returnUnvisited({ db, time, settings }: Company): void {
  const protection = settings.get('public_sea_protect_days') * DAY;
  db.run(
    `UPDATE customers SET in_pool = 1, owner_id = NULL, returned_at = claimed_at + ?, claimed_at = NULL
     WHERE claimed_at <= ?`,
    protection,
    time.now() - protection,
  );
}

/**
 * Returns the condition for the customers in the caller's lists, maps and statistics: in scope, not deleted,
 * not in the pool. Conditions refer to the table as `c`. Every query for customers has to use this function or
 * `readableCustomers`, because they first return expired claims to the pool.
 */
export function customersInScope(company: Company, user: User, scope: Scope = scopeOf(user)): Condition {
  returnUnvisited(company);
  return allOf(where('c.deleted_at IS NULL AND c.in_pool = 0'), inScope(user, 'c', scope));
}

/** Returns the condition for the customers of the pool, which everyone can see. */
export function customersInPool(company: Company): Condition {
  returnUnvisited(company);
  return where('c.deleted_at IS NULL AND c.in_pool = 1');
}

/** Returns the condition for the customers that the caller may open: those in scope and those in the pool. */
export const readableCustomers = (company: Company, user: User): Condition =>
  anyOf(customersInScope(company, user), customersInPool(company));

export const findCustomers = (company: Company, condition: Condition, tail = ''): Customer[] =>
  company.db
    .all<Row>(`SELECT ${SELECT} FROM ${FROM} WHERE ${condition.sql} ${tail}`, ...condition.values)
    .map((row) => toCustomer(company, row));

export function listCustomers(
  company: Company,
  query: Partial<Record<string, string>>,
  condition: Condition,
  order = 'c.updated_at DESC, c.id',
): { customers: Customer[]; total: number } {
  const { rows, total } = listPage<Row>(company.db, query, {
    select: SELECT,
    from: FROM,
    where: condition,
    order,
  });
  return { customers: rows.map((row) => toCustomer(company, row)), total };
}

/** Returns the customer. Throws "not found" if the caller may not open it. */
export function getVisibleCustomer(
  company: Company,
  user: User,
  id: unknown,
  seen = readableCustomers(company, user),
): Customer {
  const [customer] = findCustomers(company, allOf(where('c.id = ?', id), seen));
  if (!customer) throw notFound('客户不存在');
  return customer;
}

/**
 * Returns whether the user may change a customer. Customers in the pool can only be changed by administrators
 * until someone claims them.
 */
export const mayChange = (user: User, { poolStatus }: Customer): boolean =>
  poolStatus !== 'public_sea' || isAdministrator(user);

/** Returns the customer. Throws if the caller may not see or change it. */
export function getEditableCustomer(company: Company, user: User, id: unknown): Customer {
  const customer = getVisibleCustomer(company, user, id);
  requirePermission(mayChange(user, customer));
  return customer;
}

interface Belonging {
  ownerId?: string | null;
  teamId?: string | null;
  groupId?: string | null;
}

/** Adds a customer and returns its id. Without an owner, it belongs to the given team or group. */
export function addCustomer(
  { db, time }: Company,
  fields: Fields,
  creatorId: string,
  belonging: Belonging,
): string {
  const id = randomUUID();
  db.insert('customers', {
    id,
    ...customerColumns(fields),
    owner_id: belonging.ownerId,
    team_id: belonging.teamId,
    group_id: belonging.groupId,
    created_by: creatorId,
    created_at: time.now(),
    updated_at: time.now(),
  });
  return id;
}

export const changeCustomer = (
  { db, time }: Company,
  id: string,
  changes: Fields,
  editorId: string,
): number =>
  db.update('customers', id, {
    ...customerColumns(changedFields(db, 'customers', id, changes)),
    edited_by: editorId,
    edited_at: time.now(),
    updated_at: time.now(),
  });

/** Gives a customer to a person, out of the pool if it was there. */
export const giveCustomer = ({ db }: Company, id: string, ownerId: string): number =>
  db.update('customers', id, {
    owner_id: ownerId,
    team_id: null,
    group_id: null,
    in_pool: false,
    returned_at: null,
    claimed_at: null,
  });

/** Claims a customer from the pool. Returns false if someone else was faster. */
export const claimCustomer = ({ db, time }: Company, id: string, ownerId: string): boolean =>
  db.run(
    `UPDATE customers SET in_pool = 0, returned_at = NULL, owner_id = ?, claimed_at = ?, updated_at = ?
     WHERE id = ? AND in_pool = 1 AND deleted_at IS NULL`,
    ownerId,
    time.now(),
    time.now(),
    id,
  ) > 0;

export const returnToPool = ({ db, time }: Company, id: string): number =>
  db.update('customers', id, {
    owner_id: null,
    team_id: null,
    group_id: null,
    in_pool: true,
    returned_at: time.now(),
    claimed_at: null,
    updated_at: time.now(),
  });

/** Records a visit: the customer moves up in the lists, and a claimed one no longer returns to the pool. */
export const noteVisit = ({ db, time }: Company, id: string): number =>
  db.update('customers', id, { claimed_at: null, updated_at: time.now() });

/** Marks customers as deleted, which hides them everywhere. The condition refers to the table as `c`. */
export const deleteCustomers = ({ db, time }: Company, which: Condition): number =>
  db.run(
    `UPDATE customers AS c SET deleted_at = ? WHERE c.deleted_at IS NULL AND (${which.sql})`,
    time.now(),
    ...which.values,
  );
