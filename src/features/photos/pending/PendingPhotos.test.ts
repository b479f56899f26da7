import { beforeEach, expect, it, vi } from 'vitest';

import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { companyForTests, signInOnPhone } from '@/core/testing';

import { notedAlerts, storedPhoto } from '../testing';
import { PendingPhotos } from './PendingPhotos';

const company = await companyForTests();
const UPLOAD = 'POST /api/v1/upload/image';

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  company.db.run('DELETE FROM photo_records');
  await signInOnPhone(company, '13900000005');
});

async function opened() {
  const { alert, said } = notedAlerts();
  const photos = new PendingPhotos(alert);
  await photos.load();
  return { photos, said, ids: () => photos.current().records.map(({ id }) => id) };
}

it("lists the user's own pending photos on this phone, and doesn't upload deleted ones", async () => {
  company.faults.refuse(UPLOAD);
  const older = await storedPhoto({ timestamp: '2026-03-01T02:00:00.000Z' });
  const newer = await storedPhoto({ timestamp: '2026-03-03T02:00:00.000Z' });
  company.faults.clear();
  const elsewhere = { timestamp: '2026-03-02T02:00:00.000Z', photoUri: 'file:///documents/photos/far.jpg' };
  for (const phone of ['13900000005', '13900000006'])
    await company.as(phone).post('/api/v1/photo-records', { id: `far ${phone}`, ...elsewhere });

  const { photos, said, ids } = await opened();
  expect(ids()).toEqual([newer.id, older.id]);
  ids().forEach((id) => photos.toggle(id));
  const ticked = ids();
  await photos.remove(older.id);
  expect([...photos.current().selected]).toEqual([newer.id]);
  await photos.upload(ticked);
  expect(said.at(-1)).toBe('补传完成: 已成功上传 1 张照片');
  expect([ids(), photos.current().selected.size]).toEqual([[], 0]);
});

it('nothing is sent once the backend has switched uploads off', async () => {
  company.faults.refuse(UPLOAD);
  await storedPhoto();
  const { photos, said, ids } = await opened();
  company.faults.clear();
  company.setSetting('upload_camera', false);
  resetMemoryCaches();
  await photos.upload(ids());
  expect(said).toEqual([expect.stringMatching(/^上传已关闭/)]);
  expect(photos.current()).toMatchObject({ isUploadAllowed: false, isBusy: false, records: { length: 1 } });
});
