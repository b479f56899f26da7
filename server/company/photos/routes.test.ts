import { unzipSync, zipSync } from 'fflate';
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';

import { startCompany, type TestCompany } from '../../testing';
import { where } from '../base/store';
import { deleteCustomers } from '../customers/records';
import { people } from '../seed/people';

let company: TestCompany;
let wangLei: ReturnType<TestCompany['as']>;
beforeAll(async () => {
  company = await startCompany({ now: '2026-03-06T10:00:00+08:00' });
  wangLei = company.as(people.wangLei);
});
afterAll(() => company.stop());
beforeEach(() => {
  deleteCustomers(company, where('1'));
  company.db.run('DELETE FROM photo_records');
  company.db.run('DELETE FROM driving_records');
});

type Fields = Record<string, unknown>;
const API = '/api/v1/photo-records';

/** Returns an image that differs from others in its last byte. */
const image = (mark: number) => Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a, mark]);

function formOf(field: string, files: Record<string, Uint8Array>) {
  const form = new FormData();
  for (const [name, bytes] of Object.entries(files))
    form.append(field, new Blob([new Uint8Array(bytes)]), name);
  return form;
}
const upload = async (mark: number): Promise<string> =>
  (await wangLei.post('/api/v1/upload/image', formOf('file', { 'a.jpg': image(mark) }))).data.url;

it('posting a photo record again updates only the fields sent', async () => {
  const meta = { id: 'photo_1', timestamp: '2026-03-05T08:00:00.000Z', address: '人民路', latitude: 39.4 };
  await wangLei.post(API, meta);
  const fileUrl = await upload(1);
  await wangLei.post(API, { id: 'photo_1', fileUrl, customerId: 'c1', customerName: '天山超市' });
  const { data } = await wangLei.post(API, { id: 'photo_1', customerId: null, customerName: null });
  expect(data).toMatchObject({
    id: 'photo_1',
    fileUrl,
    takenAt: '2026-03-05T08:00:00.000Z',
    address: '人民路',
    customerId: null,
    userId: people.wangLei,
    uploaderName: '王磊',
  });
  expect((await wangLei.get(API)).data).toEqual([data]);
  expect((await wangLei.post(API, { id: 'photo_2', fileUrl: 'https://example.com/a.jpg' })).status).toBe(400);
});

it('lets colleagues who can see a photo change only its customer', async () => {
  await wangLei.post(API, { id: 'photo_1', address: '人民路' });
  const change = { id: 'photo_1', address: '别处', customerId: 'c1' };
  expect((await company.as(people.sunTao).post(API, change)).status).toBe(403);
  expect((await company.as(people.chenGang).post(API, change)).data).toMatchObject({
    address: '人民路',
    customerId: 'c1',
    userId: people.wangLei,
  });
  expect((await company.as(people.chenGang).delete(`${API}/photo_1`)).status).toBe(403);
  expect((await wangLei.delete(`${API}/photo_1`)).status).toBe(200);
  expect((await wangLei.delete(`${API}/photo_1`)).status).toBe(404);
});

it('refuses images while uploads are switched off', async () => {
  company.setSetting('upload_enabled', false);
  expect((await wangLei.post('/api/v1/upload/image', formOf('file', { a: image(1) }))).status).toBe(403);
  company.setSetting('upload_enabled', true);
});

it('exports every photo once with its references, and restores only missing ones', async () => {
  const [sign, site, visit, toll, loose] = await Promise.all([1, 2, 3, 4, 5].map(upload));
  const customer = { shopSignName: '天山超市', shopSignImage: sign, sitePhotos: [company.url + site] };
  const { id: customerId } = (await wangLei.post('/api/v1/customers', customer)).data;
  await wangLei.post('/api/v1/customer-timeline', { customerId, mediaUrls: [visit, site, 'file:///a.jpg'] });
  await wangLei.post('/api/v1/fuel-cost/records', { record_date: '2026-03-05', toll_photos: [toll] });
  await wangLei.post(API, { id: 'photo_1', fileUrl: loose, address: '人民路' });

  const { data } = await wangLei.get('/api/v1/sync/photos/manifest');
  expect(data.localCount).toBe(5);
  expect(data.entries.map(({ field, customerName }: Fields) => [field, customerName])).toEqual([
    ['shop_sign_image', '天山超市'],
    ['site_photos', '天山超市'],
    ['visit_image', '天山超市'],
    ['visit_image', '天山超市'],
    ['fuel_photo', null],
    [undefined, undefined],
  ]);
  expect((await company.as(people.sunTao).get('/api/v1/sync/photos/manifest')).data.localCount).toBe(0);

  const archive = await fetch(`${company.url}/api/v1/sync/photos/export`, {
    headers: { Authorization: `Bearer ${company.signIn(people.wangLei).token}` },
  });
  const bytes = new Uint8Array(await archive.arrayBuffer());
  const names = Object.keys(unzipSync(bytes));
  expect(names).toHaveLength(6);
  expect(names.at(-1)).toBe('photos_manifest.json');

  const restore = async () =>
    (await wangLei.post('/api/v1/sync/photos/import', formOf('files', { 'a.zip': bytes }))).data;
  expect(await restore()).toEqual({ uploaded: 0, relinked: 0 });
  for (const table of ['photo_records', 'customer_timeline', 'driving_records'])
    company.db.run(`DELETE FROM ${table}`);
  company.db.run(`UPDATE customers SET fields = json_remove(fields, '$.shopSignImage', '$.sitePhotos')`);
  await wangLei.post(API, { id: 'photo_1', address: '人民路' });
  expect(await restore()).toEqual({ uploaded: 5, relinked: 4 });
  expect(await restore()).toEqual({ uploaded: 0, relinked: 0 });
  const records = (await wangLei.get(API)).data;
  expect(records).toHaveLength(5);
  expect(records.filter((record: Fields) => record.customerId === customerId)).toHaveLength(3);
  expect(records.find(({ id }: Fields) => id === 'photo_1')).toMatchObject({
    address: '人民路',
    fileUrl: expect.stringMatching(/^\/uploads\//),
  });
});

it('imports single images, and from an archive only the images in its photo folder', async () => {
  const archive = zipSync({
    'photos/../../evil.png': image(1),
    'photos/notes.txt': Buffer.from('text'),
    'other/b.png': image(2),
    'photos_manifest.json': Buffer.from('not JSON'),
  });
  const form = formOf('files', { 'a.zip': archive, 'b.png': image(3) });
  expect((await wangLei.post('/api/v1/sync/photos/import', form)).data).toEqual({ uploaded: 2, relinked: 0 });
  const urls = (await wangLei.get(API)).data.map(({ fileUrl }: Fields) => fileUrl);
  expect(urls).toHaveLength(2);
  for (const url of urls) expect(url).toMatch(/^\/uploads\/2026\/03\/[0-9a-f-]{36}\.png$/);

  const broken = formOf('files', { 'a.zip': archive.slice(0, 60) });
  expect((await wangLei.post('/api/v1/sync/photos/import', broken)).status).toBe(400);
});
