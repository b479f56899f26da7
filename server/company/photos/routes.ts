import { mayDelete, ownedInScope, requirePermission, seesPerson } from '../accounts/scope';
import { allOf, where } from '../base/store';
import { textOf } from '../base/values';
import { IMAGES } from '../files/files';
import type { Family } from '../http/family';
import { limitOf } from '../http/paging';
import { badInput, notFound } from '../http/refusal';
import { FileAnswer, signedIn } from '../http/routes';
import { requireTransferPermission } from '../settings/permission';
import { archiveContent, archiveEntries, importPhotos } from './archive';
import { findPhotos, photoTables, readPhotoFields, savePhoto } from './records';
import { writeZip } from './zip';

const MOST_PHOTOS = 1000;

/** Photos taken with the app's camera: the files and their records. */
export const photos: Family = {
  tables: photoTables,

  routes: [
    signedIn.post('/api/v1/upload/image', async ({ company, receive }) => {
      requirePermission(company.settings.get('upload_enabled'), '管理员已关闭上传');
      const [file] = (await receive({ accept: IMAGES })).files;
      if (!file) throw badInput('请选择图片');
      return { url: company.files.save(file.bytes, file.kind).url };
    }),

    signedIn.get('/api/v1/photo-records', ({ company, user, query }) =>
      findPhotos(company, ownedInScope(user, 'p.user_id'), limitOf(query.limit, MOST_PHOTOS)),
    ),

    signedIn.post('/api/v1/photo-records', ({ company, user, body }) => {
      const id = textOf(body.id);
      if (!id) throw badInput('缺少照片编号');
      let fields = readPhotoFields(body);
      const [present] = findPhotos(company, where('p.id = ?', id));
      if (present && present.userId !== user.id) {
        requirePermission(seesPerson(company, user, present.userId));
        const { customerId, customerName } = fields;
        fields = {
          ...(customerId !== undefined && { customerId }),
          ...(customerName !== undefined && { customerName }),
        };
      }
      if (fields.fileUrl && !company.files.has(String(fields.fileUrl))) throw badInput('照片地址无效');
      savePhoto(company, id, user.id, fields);
      return findPhotos(company, where('p.id = ?', id))[0];
    }),

    signedIn.delete('/api/v1/photo-records/:id', ({ company, user, params }) => {
      const [photo] = findPhotos(
        company,
        allOf(where('p.id = ?', params.id), ownedInScope(user, 'p.user_id')),
      );
      if (!photo) throw notFound('照片不存在');
      requirePermission(photo.userId === user.id || mayDelete(user));
      company.db.run('DELETE FROM photo_records WHERE id = ?', photo.id);
    }),

    signedIn.get('/api/v1/sync/photos/manifest', ({ company, user }) => {
      const entries = archiveEntries(company, user);
      return { localCount: new Set(entries.map(({ zipName }) => zipName)).size, entries };
    }),

    signedIn.get('/api/v1/sync/photos/export', ({ company, user }) => {
      requireTransferPermission(company, user, 'export', 'export_customers');
      const content = archiveContent(company, archiveEntries(company, user));
      return new FileAnswer({ 'Content-Type': 'application/zip' }, writeZip(content));
    }),

    signedIn.post('/api/v1/sync/photos/import', async ({ company, user, receive }) => {
      const { files } = await receive({ accept: [...IMAGES, 'zip'] });
      if (!files.length) throw badInput('请选择照片或照片备份');
      return importPhotos(company, user, files);
    }),
  ],
};
