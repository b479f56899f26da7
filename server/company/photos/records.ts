import { nameSql } from '../accounts/users';
import type { Company } from '../base/company';
import { changedFields, type FieldForms, type FieldSources, readFields } from '../base/fields';
import { type Condition, where } from '../base/store';
import { type Fields, numberOf } from '../base/values';

export const photoTables = `
  -- The id comes from the phone that took the photo. taken_at orders by the time in fields, which stays as sent.
  CREATE TABLE photo_records (
    id TEXT PRIMARY KEY,
    user_id TEXT NOT NULL REFERENCES users (id),
    fields TEXT NOT NULL,
    taken_at INTEGER NOT NULL,
    created_at INTEGER NOT NULL
  );
  CREATE INDEX photo_records_by_user ON photo_records (user_id);
`;

const photoFields: FieldSources = {
  fileUrl: ['fileUrl'],
  takenAt: ['timestamp', 'takenAt'],
  latitude: ['latitude'],
  longitude: ['longitude'],
  address: ['address'],
  customerId: ['customerId'],
  customerName: ['customerName'],
};
const forms: FieldForms = { latitude: numberOf, longitude: numberOf };

export const readPhotoFields = (body: Fields): Fields => readFields(body, photoFields, forms);

/** A photo record as sent to clients. */
interface Photo extends Fields {
  id: string;
  userId: string;
  uploaderName: string;
}

interface Row extends Photo {
  fields: string;
  created_at: number;
}

/** Returns photo records, newest first. The condition refers to the table as `p`. */
export const findPhotos = ({ db, time }: Company, condition: Condition, limit = -1): Photo[] =>
  db
    .all<Row>(
      `SELECT p.id, p.fields, p.user_id AS userId, ${nameSql('a')} AS uploaderName, p.created_at
       FROM photo_records p JOIN users a ON a.id = p.user_id
       WHERE ${condition.sql} ORDER BY p.taken_at DESC, p.id LIMIT ?`,
      ...condition.values,
      limit,
    )
    .map(({ fields, created_at, ...row }) => ({
      ...(JSON.parse(fields) as Fields),
      ...row,
      createdAt: time.iso(created_at),
    }));

/** Adds a photo record, or updates the existing one with this id. */
export function savePhoto({ db, time }: Company, id: string, userId: string, changes: Fields): void {
  const isKnown = db.count('photo_records', where('id = ?', id)) > 0;
  const fields = isKnown ? changedFields(db, 'photo_records', id, changes) : changes;
  const takenAt = typeof fields.takenAt === 'number' ? fields.takenAt : time.parse(fields.takenAt);
  if (isKnown) db.update('photo_records', id, { fields, ...(takenAt !== null && { taken_at: takenAt }) });
  else {
    const now = time.now();
    db.insert('photo_records', { id, user_id: userId, fields, taken_at: takenAt ?? now, created_at: now });
  }
}
