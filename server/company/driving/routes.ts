import { randomUUID } from 'node:crypto';

import { isAdministrator, mayDelete, ownedInScope, requirePermission, scopeOf } from '../accounts/scope';
import { nameOf, nameSql, type User } from '../accounts/users';
import type { Company } from '../base/company';
import { addressesOf, changedFields, type FieldForms, readFields, sameNames } from '../base/fields';
import { allOf, type Condition, where } from '../base/store';
import { bothSpellings, type Fields, flagOf, numberOf, textOf } from '../base/values';
import type { Family } from '../http/family';
import { listPage } from '../http/paging';
import { badInput, notFound } from '../http/refusal';
import { signedIn } from '../http/routes';
import { administrators, sendMessage } from '../messages/records';
import { type CostParameters, costsOf, defaultParameters, describeEdit } from './costs';

const recordFields = sameNames([
  'driverId',
  'driverName',
  'vehicleType',
  'mileage',
  'note',
  'photoUri',
  'photoLocalUri',
  'businessTrip',
  'highwayMileage',
  'destination',
  'tollFee',
  'tollPhotos',
]);
const forms: FieldForms = {
  vehicleType: (value) => (value === 'ev' || value === 'hybrid' ? value : 'fuel'),
  mileage: numberOf,
  businessTrip: flagOf,
  highwayMileage: numberOf,
  tollFee: numberOf,
  tollPhotos: addressesOf,
};

function parametersOf({ db }: Company): CostParameters {
  const row = db.one<{ fields: string }>('SELECT fields FROM driving_parameters');
  return { ...defaultParameters, ...(row && (JSON.parse(row.fields) as Partial<CostParameters>)) };
}

interface Driver {
  id: string;
  name: string;
  groupId: string | null;
}

/**
 * Returns the drivers of the caller's team. Callers who see everything get all drivers, those without a team
 * only their own.
 */
function findDrivers({ db }: Company, user: User, condition = where('1')): Driver[] {
  const seen = allOf(condition, ownedInScope(user, 'd.created_by', scopeOf(user) === 'all' ? 'all' : 'team'));
  return db.all<Driver>(
    `SELECT d.id, d.name, a.group_id AS groupId FROM drivers d JOIN users a ON a.id = d.created_by
     WHERE ${seen.sql} ORDER BY d.name, d.id`,
    ...seen.values,
  );
}

function openDriver(company: Company, user: User, id: string): Driver {
  const [driver] = findDrivers(company, user, where('d.id = ?', id));
  if (!driver) throw notFound('司机不存在');
  return driver;
}

function driverName(body: Fields): string {
  const name = textOf(body.name);
  if (!name) throw badInput('请填写司机姓名');
  return name;
}

interface Row {
  id: string;
  fields: string;
  record_date: string;
  created_by: string;
  created_at: number;
  updated_by: string | null;
  updated_at: number;
}

function toRecord({ time }: Company, row: Row) {
  const fields = JSON.parse(row.fields) as Fields;
  return {
    ...fields,
    tollPhotos: fields.tollPhotos ?? [],
    id: row.id,
    recordDate: row.record_date,
    createdBy: row.created_by,
    createdAt: time.iso(row.created_at),
    updatedBy: row.updated_by,
    updatedAt: time.iso(row.updated_at),
  };
}

function openRecord(company: Company, user: User, id: string) {
  const seen = allOf(where('r.id = ?', id), ownedInScope(user, 'r.created_by'));
  const row = company.db.one<Row>(`SELECT * FROM driving_records r WHERE ${seen.sql}`, ...seen.values);
  if (!row) throw notFound('记录不存在');
  return toRecord(company, row);
}

function dayOf({ time }: Company, sent: unknown): string {
  const ms = time.parse(sent);
  if (ms === null) throw badInput('日期格式不正确');
  return time.day(ms);
}

/** Adds the costs to the fields, calculated with the current parameters. */
const withCosts = (company: Company, fields: Fields): Fields => ({
  ...fields,
  ...costsOf(fields, parametersOf(company)),
});

interface Change {
  recordId: string;
  /** Owner of the record. Whoever can see the record can see its history, even after it was deleted. */
  owner: string;
  action: 'create' | 'edit' | 'delete';
  by: string;
  changes: string;
  before?: Fields;
  after?: Fields;
}

const noteChange = ({ db, time }: Company, change: Change, at = time.now()) =>
  db.insert('driving_history', {
    record_id: change.recordId,
    owner_id: change.owner,
    action: change.action,
    changed_by: change.by,
    changes: change.changes,
    before_values: change.before,
    after_values: change.after,
    changed_at: at,
  });

export function addDrivingRecord(
  company: Company,
  userId: string,
  body: Fields,
  at = company.time.now(),
): string {
  const { db } = company;
  const id = randomUUID();
  const blank = { vehicleType: 'fuel', mileage: 0, businessTrip: false };
  db.transaction(() => {
    db.insert('driving_records', {
      id,
      fields: withCosts(company, { ...blank, ...readFields(body, recordFields, forms) }),
      record_date: dayOf(company, body.recordDate),
      created_by: userId,
      created_at: at,
      updated_at: at,
    });
    noteChange(
      company,
      { recordId: id, owner: userId, by: userId, action: 'create', changes: '创建记录' },
      at,
    );
  });
  return id;
}

/** Deletes a record for good; its history keeps what it said. */
export function deleteDrivingRecord(company: Company, id: string, by: string): void {
  const row = company.db.one<Row>('SELECT * FROM driving_records WHERE id = ?', id);
  if (!row) return;
  company.db.transaction(() => {
    company.db.run('DELETE FROM driving_records WHERE id = ?', id);
    const change = {
      recordId: id,
      owner: row.created_by,
      by,
      changes: '删除记录',
      before: toRecord(company, row),
    };
    noteChange(company, { ...change, action: 'delete' });
  });
}

/** Files a deletion for an administrator to confirm. Asking again changes nothing. */
function askForDeletion(company: Company, user: User, record: { id: string; recordDate: string }): void {
  const isNew = where('id = ? AND deletion_asked_by IS NULL', record.id);
  if (!company.db.count('driving_records', isNew)) return;
  company.db.update('driving_records', record.id, { deletion_asked_by: user.id });
  sendMessage(company, administrators(company), {
    type: 'approval',
    title: '油费记录删除申请',
    content: `${nameOf(user)} 申请删除 ${record.recordDate} 的油费记录，请在后台处理。`,
  });
}

function listHistory(company: Company, query: Partial<Record<string, string>>, seen: Condition) {
  interface HistoryRow {
    recordId: string;
    action: string;
    user: string;
    changes: string;
    before_values: string | null;
    after_values: string | null;
    changed_at: number;
  }
  const { rows, total } = listPage<HistoryRow>(company.db, query, {
    select: `h.record_id AS recordId, h.action, ${nameSql('a')} AS user, h.changes, h.before_values, h.after_values,
             h.changed_at`,
    from: 'driving_history h JOIN users a ON a.id = h.changed_by',
    where: seen,
    order: 'h.changed_at DESC, h.id DESC',
  });
  const values = (text: string | null) => text && (JSON.parse(text) as Fields);
  const list = rows.map(({ before_values, after_values, changed_at, ...entry }) => ({
    ...entry,
    timestamp: company.time.iso(changed_at),
    before: values(before_values),
    after: values(after_values),
  }));
  return { list, total };
}

/** Trips with their costs, the drivers, and the parameters of the cost calculation. */
export const drivingCosts: Family = {
  tables: `
    CREATE TABLE driving_parameters (id INTEGER PRIMARY KEY CHECK (id = 1), fields TEXT NOT NULL);
    CREATE TABLE drivers (
      id TEXT PRIMARY KEY,
      name TEXT NOT NULL,
      created_by TEXT NOT NULL REFERENCES users (id)
    );
    CREATE TABLE driving_records (
      id TEXT PRIMARY KEY,
      fields TEXT NOT NULL,
      record_date TEXT NOT NULL,
      created_by TEXT NOT NULL REFERENCES users (id),
      created_at INTEGER NOT NULL,
      updated_by TEXT REFERENCES users (id),
      updated_at INTEGER NOT NULL,
      deletion_asked_by TEXT REFERENCES users (id)
    );
    CREATE INDEX driving_records_by_day ON driving_records (record_date);
    CREATE TABLE driving_history (
      id INTEGER PRIMARY KEY,
      record_id TEXT NOT NULL,
      owner_id TEXT NOT NULL REFERENCES users (id),
      action TEXT NOT NULL,
      changed_by TEXT NOT NULL REFERENCES users (id),
      changes TEXT NOT NULL,
      before_values TEXT,
      after_values TEXT,
      changed_at INTEGER NOT NULL
    );
  `,

  routes: [
    signedIn.get('/api/v1/fuel-cost/settings', ({ company }) => bothSpellings(parametersOf(company))),

    signedIn.put('/api/v1/fuel-cost/settings', ({ company, user, body }) => {
      requirePermission(isAdministrator(user), '只有管理员可以修改油费设置');
      const parameters: Fields = parametersOf(company);
      for (const key of Object.keys(defaultParameters)) {
        if (body[key] === undefined) continue;
        const value = numberOf(body[key]);
        if (value === null || value < 0) throw badInput('油费设置必须是不小于 0 的数字');
        parameters[key] = value;
      }
      company.db.run('INSERT OR REPLACE INTO driving_parameters (id, fields) VALUES (1, ?)', parameters);
      return bothSpellings(parameters);
    }),

    signedIn.get('/api/v1/fuel-cost/drivers', ({ company, user }) => findDrivers(company, user)),

    signedIn.post('/api/v1/fuel-cost/drivers', ({ company, user, body }) => {
      const id = randomUUID();
      company.db.insert('drivers', { id, name: driverName(body), created_by: user.id });
      return openDriver(company, user, id);
    }),

    signedIn.put('/api/v1/fuel-cost/drivers/:id', ({ company, user, params, body }) => {
      const { id } = openDriver(company, user, params.id);
      company.db.update('drivers', id, { name: driverName(body) });
      return openDriver(company, user, id);
    }),

    signedIn.delete('/api/v1/fuel-cost/drivers/:id', ({ company, user, params }) => {
      const { id } = openDriver(company, user, params.id);
      const isOwn = company.db.count('drivers', where('id = ? AND created_by = ?', id, user.id)) > 0;
      requirePermission(isOwn || mayDelete(user));
      company.db.run('DELETE FROM drivers WHERE id = ?', id);
    }),

    signedIn.get('/api/v1/fuel-cost/records', ({ company, user, query }) => {
      const { rows, total } = listPage<Row>(company.db, query, {
        from: 'driving_records r',
        where: allOf(
          ownedInScope(user, 'r.created_by'),
          query.start_date ? where('r.record_date >= ?', query.start_date) : null,
          query.end_date ? where('r.record_date <= ?', query.end_date) : null,
        ),
        order: 'r.record_date DESC, r.created_at DESC, r.id',
      });
      return { records: rows.map((row) => bothSpellings(toRecord(company, row))), total };
    }),

    signedIn.post('/api/v1/fuel-cost/records', ({ company, user, body }) => {
      const id = addDrivingRecord(company, user.id, body);
      return bothSpellings(openRecord(company, user, id));
    }),

    signedIn.put('/api/v1/fuel-cost/records/:id', ({ company, user, params, body }) => {
      const { db, time } = company;
      const old = openRecord(company, user, params.id);
      db.transaction(() => {
        const changes = readFields(body, recordFields, forms);
        db.update('driving_records', old.id, {
          fields: withCosts(company, changedFields(db, 'driving_records', old.id, changes)),
          ...(body.recordDate !== undefined && { record_date: dayOf(company, body.recordDate) }),
          updated_by: user.id,
          updated_at: time.now(),
        });
        const edit = describeEdit(old, openRecord(company, user, old.id));
        noteChange(company, { recordId: old.id, owner: old.createdBy, by: user.id, action: 'edit', ...edit });
      });
      return bothSpellings(openRecord(company, user, old.id));
    }),

    signedIn.delete('/api/v1/fuel-cost/records/:id', ({ company, user, params }) => {
      const record = openRecord(company, user, params.id);
      requirePermission(record.createdBy === user.id || mayDelete(user));
      if (company.settings.get('fuel_delete_approval') && !isAdministrator(user)) {
        askForDeletion(company, user, record);
        return { pendingApproval: true };
      }
      deleteDrivingRecord(company, record.id, user.id);
      return null;
    }),

    signedIn.get('/api/v1/fuel-cost/history', ({ company, user, query }) =>
      listHistory(company, query, ownedInScope(user, 'h.owner_id')),
    ),
  ],
};
