import { randomUUID } from 'node:crypto';

import { mayDelete, ownedInScope, requirePermission } from '../accounts/scope';
import { nameSql, type User } from '../accounts/users';
import type { Company } from '../base/company';
import { changedFields, type FieldSources, readFields } from '../base/fields';
import { allOf, type Condition, where } from '../base/store';
import { DAY, type ServiceTime } from '../base/time';
import { type Fields, textOf } from '../base/values';
import { getVisibleCustomer } from '../customers/records';
import type { Family } from '../http/family';
import { badInput, notFound } from '../http/refusal';
import { signedIn } from '../http/routes';

const typedFields: FieldSources = {
  content: ['content'],
  note: ['note'],
  calendar_event_id: ['calendarEventId'],
  calendar_sync_status: ['calendarSyncStatus'],
};

/** Returns the time as `2026-03-06 09:30`, or the day alone when no time was chosen. */
function momentOf(time: ServiceTime, sent: unknown): string {
  const ms = time.parse(sent);
  if (ms === null) throw badInput('预约时间格式不正确');
  return String(sent).trim().length === 10 ? time.day(ms) : time.minute(ms);
}

function statusOf(sent: unknown): string {
  if (sent !== 'pending' && sent !== 'completed') throw badInput('未知的预约状态');
  return sent;
}

const DATE = 'substr(r.reminder_time, 1, 10)';
const expired = (today: string) => where(`${DATE} < ?`, today);

function inPeriod(time: ServiceTime, period: string | undefined): Condition | null {
  const today = time.day();
  const dayAfter = (days: number) => time.day(time.now() + days * DAY);
  const [year, month, day] = today.split('-').map(Number);
  const within = (from: string, until: string) => where(`${DATE} >= ? AND ${DATE} < ?`, from, until);
  switch (period) {
    case 'today':
      return within(today, dayAfter(1));
    case 'tomorrow':
      return within(dayAfter(1), dayAfter(2));
    case 'week':
      return within(today, dayAfter(7));
    case 'month':
      return within(today, new Date(Date.UTC(year!, month!, day)).toISOString().slice(0, 10));
    case 'expired':
      return expired(today);
    default:
      return null;
  }
}

function withStatus(time: ServiceTime, status: string | undefined): Condition | null {
  if (!status || status === 'all') return null;
  if (status === 'expired') return allOf(where("r.status <> 'completed'"), expired(time.day()));
  return where('r.status = ?', status);
}

interface Row extends Fields {
  id: string;
  reminder_time: string;
  created_by: string;
  fields: string;
  created_at: number;
  updated_at: number;
}

function findReminders({ db, time }: Company, condition: Condition) {
  const rows = db.all<Row>(
    `SELECT r.id, r.reminder_time, r.customer_id, coalesce(c.shop_sign, c.company_name) AS customer_name,
            c.fields ->> 'contactName' AS contact_name, c.fields ->> 'contactPhone' AS phone,
            c.fields ->> 'address' AS address, r.fields, r.status, r.created_by, ${nameSql('a')} AS created_by_name,
            r.created_at, r.updated_at
     FROM reminders r JOIN users a ON a.id = r.created_by
     LEFT JOIN customers c ON c.id = r.customer_id AND c.deleted_at IS NULL
     WHERE ${condition.sql} ORDER BY r.reminder_time, r.id`,
    ...condition.values,
  );
  return rows.map(({ fields, ...row }) => {
    const [date, clock] = row.reminder_time.split(' ');
    return {
      ...(JSON.parse(fields) as Fields),
      ...row,
      appointment_date: date,
      appointment_time: clock ?? null,
      owner_name: row.created_by_name,
      created_at: time.iso(row.created_at),
      updated_at: time.iso(row.updated_at),
    };
  });
}

function openReminder(company: Company, user: User, id: string) {
  const seen = allOf(where('r.id = ?', id), ownedInScope(user, 'r.created_by'));
  const [reminder] = findReminders(company, seen);
  if (!reminder) throw notFound('预约不存在');
  return reminder;
}

/** Appointments with customers, sent with the customer's current details. */
export const reminders: Family = {
  tables: `
    CREATE TABLE reminders (
      id TEXT PRIMARY KEY,
      reminder_time TEXT NOT NULL,
      customer_id TEXT REFERENCES customers (id),
      fields TEXT NOT NULL,
      status TEXT NOT NULL DEFAULT 'pending',
      created_by TEXT NOT NULL REFERENCES users (id),
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL
    );
    CREATE INDEX reminders_by_creator ON reminders (created_by);
  `,

  routes: [
    signedIn.get('/api/v1/reminders', ({ company, user, query }) => {
      const { time } = company;
      const asked = allOf(inPeriod(time, query.period), withStatus(time, query.status));
      const list = findReminders(company, allOf(asked, ownedInScope(user, 'r.created_by')));
      return { reminders: list, total: list.length };
    }),

    signedIn.post('/api/v1/reminders', ({ company, user, body }) => {
      const { db, time } = company;
      const id = randomUUID();
      const customerId = textOf(body.customerId);
      db.insert('reminders', {
        id,
        reminder_time: momentOf(time, body.reminderTime),
        customer_id: customerId && getVisibleCustomer(company, user, customerId).id,
        fields: readFields(body, typedFields),
        created_by: user.id,
        created_at: time.now(),
        updated_at: time.now(),
      });
      return openReminder(company, user, id);
    }),

    signedIn.put('/api/v1/reminders/:id', ({ company, user, params, body }) => {
      const { db, time } = company;
      const { id } = openReminder(company, user, params.id);
      db.update('reminders', id, {
        fields: changedFields(db, 'reminders', id, readFields(body, typedFields)),
        ...(body.reminderTime !== undefined && { reminder_time: momentOf(time, body.reminderTime) }),
        ...(body.status !== undefined && { status: statusOf(body.status) }),
        updated_at: time.now(),
      });
      return openReminder(company, user, id);
    }),

    signedIn.delete('/api/v1/reminders/:id', ({ company, user, params }) => {
      const reminder = openReminder(company, user, params.id);
      requirePermission(reminder.created_by === user.id || mayDelete(user));
      company.db.run('DELETE FROM reminders WHERE id = ?', reminder.id);
    }),
  ],
};
