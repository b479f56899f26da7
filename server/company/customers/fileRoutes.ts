import { randomUUID } from 'node:crypto';

import { mayDelete, requirePermission } from '../accounts/scope';
import type { User } from '../accounts/users';
import type { Company } from '../base/company';
import { allOf, type Condition, oneOf, where } from '../base/store';
import { textOf } from '../base/values';
import { IMAGES_AND_PDF } from '../files/files';
import type { Family } from '../http/family';
import { badInput, notFound } from '../http/refusal';
import { signedIn } from '../http/routes';
import type { SettingKey } from '../settings/records';
import { getEditableCustomer, readableCustomers } from './records';

/** Kinds of files, each with the setting that lets people upload it. */
const KINDS = {
  bill: 'upload_bill',
  contract: 'upload_contract',
  photo: 'upload_site_photo',
} as const satisfies Record<string, SettingKey>;
type Kind = keyof typeof KINDS;

interface Row {
  id: string;
  customerId: string;
  kind: Kind;
  fileName: string;
  fileUrl: string;
  fileType: 'image' | 'pdf';
  fileSize: number;
  created_at: number;
}

const findFiles = (company: Company, user: User, condition: Condition) => {
  const seen = allOf(condition, readableCustomers(company, user));
  return company.db
    .all<Row>(
      `SELECT f.id, f.customer_id AS customerId, f.kind, f.file_name AS fileName, f.file_url AS fileUrl,
              f.file_type AS fileType, f.file_size AS fileSize, f.created_at
       FROM customer_files f JOIN customers c ON c.id = f.customer_id
       WHERE ${seen.sql} ORDER BY f.created_at, f.rowid`,
      ...seen.values,
    )
    .map(({ created_at, ...file }) => ({ ...file, createdAt: company.time.iso(created_at) }));
};

/** Electricity bills, contracts and site photos of customers, visible to everyone who can see the customer. */
export const customerFiles: Family = {
  tables: `
    CREATE TABLE customer_files (
      id TEXT PRIMARY KEY,
      customer_id TEXT NOT NULL REFERENCES customers (id),
      kind TEXT NOT NULL,
      file_name TEXT NOT NULL,
      file_url TEXT NOT NULL,
      file_type TEXT NOT NULL,
      file_size INTEGER NOT NULL,
      created_by TEXT NOT NULL REFERENCES users (id),
      created_at INTEGER NOT NULL
    );
    CREATE INDEX customer_files_by_customer ON customer_files (customer_id);
  `,

  routes: [
    signedIn.get('/api/v1/customer-files', ({ company, user, query }) =>
      findFiles(
        company,
        user,
        allOf(
          where('f.customer_id = ?', query.customerId),
          query.kind ? where('f.kind = ?', query.kind) : null,
        ),
      ),
    ),

    signedIn.post('/api/v1/customer-files', async ({ company, user, receive }) => {
      const { db, time, settings } = company;
      const { fields, files } = await receive({ accept: IMAGES_AND_PDF });
      const kind = textOf(fields.kind) as Kind | null;
      if (!kind || !Object.hasOwn(KINDS, kind)) throw badInput('未知的附件类型');
      requirePermission(settings.get('upload_enabled') && settings.get(KINDS[kind]), '管理员已关闭上传');
      const customer = getEditableCustomer(company, user, textOf(fields.customerId));
      if (!files.length) throw badInput('请选择文件');

      const stored = files.map((file) => company.files.save(file.bytes, file.kind));
      const ids = stored.map(() => randomUUID());
      db.transaction(() =>
        stored.forEach((file, index) =>
          db.insert('customer_files', {
            id: ids[index],
            customer_id: customer.id,
            kind,
            file_name: files[index]!.name || `${kind}.${file.kind}`,
            file_url: file.url,
            file_type: file.kind === 'pdf' ? 'pdf' : 'image',
            file_size: file.size,
            created_by: user.id,
            created_at: time.now(),
          }),
        ),
      );
      return findFiles(company, user, oneOf('f.id', ids));
    }),

    // Keeps the stored file, since the customer's record may also refer to a site photo.
    signedIn.delete('/api/v1/customer-files/:id', ({ company, user, params }) => {
      const [file] = findFiles(company, user, where('f.id = ?', params.id));
      if (!file) throw notFound('附件不存在');
      getEditableCustomer(company, user, file.customerId);
      const isOwnPhoto = where("id = ? AND kind = 'photo' AND created_by = ?", file.id, user.id);
      requirePermission(mayDelete(user) || company.db.count('customer_files', isOwnPhoto) > 0);
      company.db.run('DELETE FROM customer_files WHERE id = ?', file.id);
    }),
  ],
};
