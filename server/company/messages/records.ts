import { randomUUID } from 'node:crypto';

import type { Company } from '../base/company';

export interface NewMessage {
  type: 'system' | 'appointment' | 'contract' | 'reminder' | 'approval' | 'followup';
  title: string;
  content: string;
  customerId?: string | null;
}

/** Sends a message to each of the people; `everybody` makes one broadcast. */
export function sendMessage(
  { db, time }: Company,
  to: readonly string[] | 'everybody',
  message: NewMessage,
): void {
  db.transaction(() => {
    for (const userId of to === 'everybody' ? [null] : to) {
      db.insert('messages', {
        id: randomUUID(),
        user_id: userId,
        type: message.type,
        title: message.title,
        content: message.content,
        customer_id: message.customerId,
        created_at: time.now(),
      });
    }
  });
}

/** Returns the phone numbers of all enabled administrators. */
export const administrators = ({ db }: Company): string[] =>
  db
    .all<{ id: string }>("SELECT id FROM users WHERE role IN ('super_admin', 'admin') AND status = 'enabled'")
    .map(({ id }) => id);
