import { randomUUID } from 'node:crypto';

import type { User } from '../accounts/users';
import type { Company } from '../base/company';
import { allOf, type Condition, where } from '../base/store';
import { textOf } from '../base/values';
import type { Family } from '../http/family';
import { badInput, notFound } from '../http/refusal';
import { signedIn } from '../http/routes';
import { sendMessage } from '../messages/records';

interface Row {
  id: string;
  title: string;
  note: string | null;
  remind_at: string;
  status: string;
  triggered_at: number | null;
}

function findOwn({ db, time }: Company, user: User, condition?: Condition | false) {
  const { sql, values } = allOf(where('user_id = ?', user.id), condition);
  const rows = db.all<Row>(
    `SELECT id, title, note, remind_at, status, triggered_at FROM forget_reminders WHERE ${sql} ORDER BY due_at, id`,
    ...values,
  );
  return rows.map((row) => ({
    ...row,
    customer_name: null,
    triggered_at: row.triggered_at === null ? null : time.iso(row.triggered_at),
  }));
}

function openOwn(company: Company, user: User, id: string) {
  const [reminder] = findOwn(company, user, where('id = ?', id));
  if (!reminder) throw notFound('提醒不存在');
  return reminder;
}

/**
 * Creates the messages of due reminders. The service has no timer, so this happens when the owner next opens
 * the messages or reminders.
 */
export function triggerDueReminders(company: Company, user: User): void {
  const { db, time } = company;
  const isDue = where("status = 'pending' AND due_at <= ?", time.now());
  for (const { id, title, note } of findOwn(company, user, isDue)) {
    db.transaction(() => {
      db.update('forget_reminders', id, { status: 'triggered', triggered_at: time.now() });
      sendMessage(company, [user.id], {
        type: 'reminder',
        title: `遗忘提醒：${title}`,
        content: note ?? title,
      });
    });
  }
}

function end(company: Company, user: User, id: string, status: 'completed' | 'cancelled') {
  company.db.update('forget_reminders', openOwn(company, user, id).id, { status });
  return openOwn(company, user, id);
}

/** Private notes that the user receives as a message at a chosen time. */
export const forgetReminders: Family = {
  tables: `
    -- remind_at is the time as it was sent, due_at the same as a moment.
    CREATE TABLE forget_reminders (
      id TEXT PRIMARY KEY,
      user_id TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
      title TEXT NOT NULL,
      note TEXT,
      remind_at TEXT NOT NULL,
      due_at INTEGER NOT NULL,
      status TEXT NOT NULL DEFAULT 'pending',
      triggered_at INTEGER
    );
    CREATE INDEX forget_reminders_by_user ON forget_reminders (user_id, due_at);
  `,

  routes: [
    signedIn.get('/api/v1/forget-reminders', ({ company, user, query: { status = 'all' } }) => {
      triggerDueReminders(company, user);
      const all = findOwn(company, user);
      const having = (wanted: string) => all.filter((reminder) => reminder.status === wanted);
      return {
        records: status === 'all' ? all : having(status),
        stats: {
          pending: having('pending').length,
          triggered: having('triggered').length,
          completed: having('completed').length,
        },
      };
    }),

    signedIn.post('/api/v1/forget-reminders', ({ company, user, body }) => {
      const title = textOf(body.title);
      const dueAt = company.time.parse(body.remindAt);
      if (!title) throw badInput('请填写提醒内容');
      if (dueAt === null) throw badInput('提醒时间格式不正确');
      const id = randomUUID();
      company.db.insert('forget_reminders', {
        id,
        user_id: user.id,
        title,
        note: textOf(body.note),
        remind_at: body.remindAt,
        due_at: dueAt,
      });
      return openOwn(company, user, id);
    }),

    signedIn.put('/api/v1/forget-reminders/:id/complete', ({ company, user, params }) =>
      end(company, user, params.id, 'completed'),
    ),

    signedIn.put('/api/v1/forget-reminders/:id/cancel', ({ company, user, params }) =>
      end(company, user, params.id, 'cancelled'),
    ),

    signedIn.delete('/api/v1/forget-reminders/:id', ({ company, user, params }) => {
      company.db.run('DELETE FROM forget_reminders WHERE id = ?', openOwn(company, user, params.id).id);
    }),
  ],
};
