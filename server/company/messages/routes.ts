import type { User } from '../accounts/users';
import type { Company } from '../base/company';
import { allOf, type Condition, oneOf, where } from '../base/store';
import { bothSpellings, type Fields, textsOf } from '../base/values';
import type { Family } from '../http/family';
import { pageOf } from '../http/paging';
import { notFound } from '../http/refusal';
import { signedIn } from '../http/routes';
import { triggerDueReminders } from '../reminders/forgetRoutes';

interface Row extends Fields {
  id: string;
  user_id: string | null;
  is_read: number;
  created_at: number;
}

/** The user's own messages and the broadcasts, except those that the user has deleted. */
const INBOX = `(
  SELECT m.*, m.rowid AS arrival, coalesce(k.read, 0) AS is_read
  FROM (SELECT ? AS id) reader JOIN messages m ON m.user_id = reader.id OR m.user_id IS NULL
  LEFT JOIN message_marks k ON k.message_id = m.id AND k.user_id = reader.id
  WHERE NOT coalesce(k.deleted, 0))`;

function findMessages(
  { db, time }: Company,
  user: User,
  { sql, values }: Condition,
  { limit, offset } = { limit: -1, offset: 0 },
) {
  const rows = db.all<Row>(
    `SELECT id, type, title, content, is_read, created_at, customer_id, user_id
     FROM ${INBOX} WHERE ${sql} ORDER BY created_at DESC, arrival DESC LIMIT ? OFFSET ?`,
    ...[user.id, ...values, limit, offset],
  );
  return rows.map((row) => ({
    ...bothSpellings({
      ...row,
      is_read: row.is_read === 1,
      is_broadcast: row.user_id === null,
      created_at: time.iso(row.created_at),
    }),
    id: row.id,
  }));
}

function openMessage(company: Company, user: User, id: string) {
  const [message] = findMessages(company, user, where('id = ?', id));
  if (!message) throw notFound('消息不存在');
  return message;
}

function markMessages({ db }: Company, user: User, ids: string[], mark: 'read' | 'deleted'): void {
  const { sql, values } = oneOf('id', ids);
  db.run(
    `INSERT INTO message_marks (message_id, user_id, ${mark}) SELECT id, ?, 1 FROM ${INBOX} WHERE ${sql}
     ON CONFLICT DO UPDATE SET ${mark} = 1`,
    ...[user.id, user.id, ...values],
  );
}

export const messages: Family = {
  routes: [
    signedIn.get('/api/v1/messages', ({ company, user, query }) => {
      triggerDueReminders(company, user);
      const records = findMessages(company, user, allOf(), pageOf(query));
      const counts = company.db.one<{ total: number; unread: number }>(
        `SELECT count(*) AS total, count(*) FILTER (WHERE NOT is_read) AS unread FROM ${INBOX}`,
        user.id,
      );
      return { records, list: records, ...counts };
    }),

    signedIn.get('/api/v1/messages/:id', ({ company, user, params }) => {
      triggerDueReminders(company, user);
      return openMessage(company, user, params.id);
    }),

    signedIn.post('/api/v1/messages/read', ({ company, user, body }) =>
      markMessages(company, user, textsOf(body.ids), 'read'),
    ),

    signedIn.delete('/api/v1/messages/:id', ({ company, user, params }) =>
      markMessages(company, user, [openMessage(company, user, params.id).id], 'deleted'),
    ),
  ],
};
