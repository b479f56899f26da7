import { randomUUID } from 'node:crypto';

import { mayDelete, requirePermission } from '../accounts/scope';
import { nameSql, type User } from '../accounts/users';
import type { Company } from '../base/company';
import { addressesOf, changedFields, type FieldForms, readFields, sameNames } from '../base/fields';
import { countBy } from '../base/personCounts';
import { allOf, type Condition, oneOf, where } from '../base/store';
import { DAY } from '../base/time';
import { type Fields, numberOf, textsOf } from '../base/values';
import type { Family } from '../http/family';
import { limitOf, offsetOf, pageOf } from '../http/paging';
import { badInput, notFound } from '../http/refusal';
import { signedIn } from '../http/routes';
import { customersInScope, getEditableCustomer, noteVisit, readableCustomers } from './records';

const entryFields = sameNames([
  'type',
  'title',
  'content',
  'mediaUrls',
  'visitResult',
  'marketStatus',
  'nextVisitDate',
  'locationLatitude',
  'locationLongitude',
  'locationAddress',
]);
const forms: FieldForms = { mediaUrls: addressesOf, locationLatitude: numberOf, locationLongitude: numberOf };

interface Row {
  id: string;
  customerId: string;
  customerName: string | null;
  fields: string;
  createdBy: string;
  createdByName: string;
  visited_at: number;
  updated_at: number;
}

const FROM =
  'customer_timeline v JOIN customers c ON c.id = v.customer_id JOIN users a ON a.id = v.created_by';

/** Returns timeline entries, newest visit first. Conditions refer to the entry as `v`, its customer as `c`. */
function findEntries({ db, time }: Company, condition: Condition, limit = -1, offset = 0): Fields[] {
  const rows = db.all<Row>(
    `SELECT v.id, v.customer_id AS customerId, coalesce(c.shop_sign, c.company_name) AS customerName, v.fields,
            v.created_by AS createdBy, ${nameSql('a')} AS createdByName, v.visited_at, v.updated_at
     FROM ${FROM} WHERE ${condition.sql} ORDER BY v.visited_at DESC, v.id LIMIT ? OFFSET ?`,
    ...condition.values,
    limit,
    offset,
  );
  return rows.map(({ fields, visited_at, updated_at, ...row }) => {
    const typed = JSON.parse(fields) as Fields;
    return {
      ...typed,
      mediaUrls: typed.mediaUrls ?? [],
      ...row,
      // The app reads the day of the visit from this field.
      createdAt: time.iso(visited_at),
      updatedAt: time.iso(updated_at),
    };
  });
}

function openEntry(company: Company, user: User, id: string): Fields {
  const [entry] = findEntries(company, allOf(where('v.id = ?', id), readableCustomers(company, user)));
  if (!entry) throw notFound('跟进记录不存在');
  return entry;
}

/** Returns the time of a visit, or null if none was sent. A date alone gets the current time of day. */
function visitTime({ time }: Company, sent: unknown): number | null {
  if (sent === undefined || sent === null || sent === '') return null;
  const visited = time.parse(sent);
  if (visited === null) throw badInput('拜访日期格式不正确');
  const isBareDay = String(sent).trim().length === 10;
  return isBareDay ? time.parse(time.day(visited) + time.iso().slice(10)) : visited;
}

/** Returns the condition for visits between two days, both inclusive and optional. */
function visitedBetween({ time }: Company, start: unknown, end: unknown): Condition {
  const midnight = (sent: unknown) => {
    const ms = time.parse(sent);
    return ms === null ? null : time.parse(time.day(ms))!;
  };
  const [from, to] = [midnight(start), midnight(end)];
  return allOf(
    from !== null && where('v.visited_at >= ?', from),
    to !== null && where('v.visited_at < ?', to + DAY),
  );
}

/** Visits and other contacts with customers, visible to everyone who can see the customer. */
export const customerTimeline: Family = {
  successCode: 0,

  tables: `
    CREATE TABLE customer_timeline (
      id TEXT PRIMARY KEY,
      customer_id TEXT NOT NULL REFERENCES customers (id),
      fields TEXT NOT NULL,
      created_by TEXT NOT NULL REFERENCES users (id),
      visited_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL
    );
    CREATE INDEX timeline_by_customer ON customer_timeline (customer_id, visited_at);
    CREATE INDEX timeline_by_visit ON customer_timeline (visited_at);
  `,

  countsByPerson: {
    followupCount: countBy(
      `SELECT v.created_by AS person, count(*) AS n FROM customer_timeline v JOIN customers c ON c.id = v.customer_id
       WHERE c.deleted_at IS NULL GROUP BY v.created_by`,
    ),
  },

  routes: [
    signedIn.get('/api/v1/customer-timeline', ({ company, user, query }) => {
      const ofType = query.type ? where("v.fields ->> 'type' = ?", query.type) : null;
      if (query.customer_id) {
        const ofCustomer = where('v.customer_id = ?', query.customer_id);
        const seen = allOf(ofCustomer, ofType, readableCustomers(company, user));
        return findEntries(company, seen, limitOf(query.limit), offsetOf(query.offset));
      }
      const seen = allOf(ofType, customersInScope(company, user));
      const { limit, offset } = pageOf(query);
      return { list: findEntries(company, seen, limit, offset), total: company.db.count(FROM, seen) };
    }),

    signedIn.post('/api/v1/customer-timeline', ({ company, user, body }) => {
      const { db, time } = company;
      const customer = getEditableCustomer(company, user, body.customerId);
      const id = randomUUID();
      db.transaction(() => {
        db.insert('customer_timeline', {
          id,
          customer_id: customer.id,
          fields: readFields(body, entryFields, forms),
          created_by: user.id,
          visited_at: visitTime(company, body.visitDate) ?? time.now(),
          updated_at: time.now(),
        });
        noteVisit(company, customer.id);
      });
      return openEntry(company, user, id);
    }),

    signedIn.post('/api/v1/customer-timeline/batch-by-customers', ({ company, user, body }) =>
      findEntries(
        company,
        allOf(
          oneOf('v.customer_id', textsOf(body.customerIds)),
          visitedBetween(company, body.start, body.end),
          readableCustomers(company, user),
        ),
      ),
    ),

    signedIn.put('/api/v1/customer-timeline/:id', ({ company, user, params, body }) => {
      const { db, time } = company;
      getEditableCustomer(company, user, openEntry(company, user, params.id).customerId);
      const row = db.one<Row>('SELECT visited_at FROM customer_timeline WHERE id = ?', params.id)!;
      const visited = visitTime(company, body.visitDate);
      const isOtherDay = visited !== null && time.day(visited) !== time.day(row.visited_at);
      const moveTo = body.customerId ? getEditableCustomer(company, user, body.customerId).id : null;
      db.transaction(() => {
        db.update('customer_timeline', params.id, {
          fields: changedFields(db, 'customer_timeline', params.id, readFields(body, entryFields, forms)),
          ...(isOtherDay && { visited_at: visited }),
          ...(moveTo && { customer_id: moveTo }),
          updated_at: time.now(),
        });
        if (moveTo) noteVisit(company, moveTo);
      });
      return openEntry(company, user, params.id);
    }),

    signedIn.delete('/api/v1/customer-timeline/:id', ({ company, user, params }) => {
      const entry = openEntry(company, user, params.id);
      getEditableCustomer(company, user, entry.customerId);
      requirePermission(entry.createdBy === user.id || mayDelete(user));
      company.db.run('DELETE FROM customer_timeline WHERE id = ?', params.id);
    }),
  ],
};
