import { beforeEach, expect, it, vi } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { companyForTests, eventually, signInOnPhone } from '@/core/testing';
import { encodeBase64 } from '@/platform/base64';
import { cacheFolder, readBytes, writeBytes } from '@/platform/fileSystem/index.node';
import { storedEntries } from '@/platform/keyValue/index.node';
import { readSitePhotos } from '@/records/base/sitePhotos';
import type { CustomerFile } from '@/records/base/types';
import { addLocalCustomer, flushPendingCustomerOps, pendingCustomers } from '@/records/customers';

import {
  changeCustomerFiles,
  deleteCustomerFile,
  fetchCustomerSitePhotos,
  getCustomerBills,
  getCustomerContracts,
  saveCustomerBills,
  saveCustomerContracts,
} from './customerFiles';
import './photoParts';
import { changeSitePhotos } from './sitePhotoChanges';
import { uploadSitePhotosToServer } from './sitePhotoUploads';

const company = await companyForTests();
const JPEG = new Uint8Array([
  0xff, 0xd8, 0xff, 0xe0, 0, 16, 0x4a, 0x46, 0x49, 0x46, 0, 1, 1, 0, 0, 1, 0, 1, 0, 0,
]);

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  await signInOnPhone(company, '13900000005');
});

async function picked(id: string): Promise<CustomerFile> {
  const file_uri = `${cacheFolder}${id}.jpg`;
  await writeBytes(file_uri, JPEG);
  return {
    id,
    customer_id: 'c',
    file_name: `${id}.jpg`,
    file_uri,
    file_type: 'image',
    file_size: JPEG.length,
    created_at: '2026-03-01T00:00:00.000Z',
  };
}

const customer = async () => (await addLocalCustomer({ shop_sign_name: '附件客户' })).id;
const setting = async (key: string, value: unknown) => {
  await company.as('13900000001').put('/settings', { key, value });
  resetMemoryCaches();
};
const uploads = () =>
  company.requests.filter(({ method, path }) => method === 'POST' && path.includes('customer-files'));

it('offline edition: keeps file lists on the phone and copies picked files from the cache', async () => {
  await setAppMode('offline');
  const before = company.requests.length;
  await saveCustomerBills('local_1', [await picked('a')]);
  const [bill] = await getCustomerBills('local_1');
  expect(bill!.file_uri).toMatch(/^file:\/\/\/documents\/customer_files\/file_\w+\.jpg$/);
  expect(await readBytes(bill!.file_uri)).toEqual(JPEG);
  expect(await getCustomerContracts('local_1')).toEqual([]);
  expect(await uploadSitePhotosToServer('local_1', ['/uploads/a.jpg', ' '])).toEqual(['/uploads/a.jpg']);
  expect(company.requests.length).toBe(before);
});

it('retries failed uploads and uploads each file only once', async () => {
  const id = await customer();
  const bills = [await picked('一月'), await picked('二月'), await picked('三月')];
  bills[2]!.file_uri = `data:image/jpeg;base64,${encodeBase64(JPEG)}`;
  company.faults.refuse('POST /api/v1/customer-files', 1);
  const first = uploads().length;
  await saveCustomerBills(id, bills);
  expect(await getCustomerBills(id)).toHaveLength(3);
  await flushPendingCustomerOps();
  await saveCustomerBills(id, bills);
  const stored = await getCustomerBills(id);
  expect(stored.map(({ file_name }) => file_name).sort()).toEqual(['一月.jpg', '三月.jpg', '二月.jpg']);
  expect(stored[0]!.file_uri).toMatch(/^http:.*\/uploads\//);
  await saveCustomerBills(id, stored);
  expect(uploads().length - first).toBe(4);
});

it('keeps contracts on the phone in local mode, and uploads them on a save in server mode', async () => {
  const id = await customer();
  await setting('photo_save_mode', 'local');
  await saveCustomerContracts(id, [await picked('合同')]);
  const kept = await getCustomerContracts(id);
  expect(kept).toMatchObject([{ file_name: '合同.jpg', file_uri: expect.stringMatching(/^file:/) }]);
  await setting('photo_save_mode', 'server');
  await saveCustomerContracts(id, kept);
  expect(await getCustomerContracts(id)).toMatchObject([{ file_uri: expect.stringMatching(/^http:/) }]);
});

it('can remove a bill saved in local mode after switching to server mode', async () => {
  const id = await customer();
  await setting('photo_save_mode', 'local');
  await changeCustomerFiles(id, 'bill', { added: [await picked('留下的')] });
  await setting('photo_save_mode', 'server');
  const [bill] = await getCustomerBills(id);
  await changeCustomerFiles(id, 'bill', { removed: [bill!] });
  expect(await getCustomerBills(id)).toEqual([]);
});

it('keeps an unreadable local file list and still shows files from the backend', async () => {
  const id = await customer();
  await saveCustomerBills(id, [await picked('网上')]);
  await setting('photo_save_mode', 'local');
  storedEntries.set(`customer_bills_${id}`, '[{"torn');
  await changeCustomerFiles(id, 'bill', { added: [await picked('新')] });
  expect(storedEntries.get(`customer_bills_${id}`)).toBe('[{"torn');
  expect(await getCustomerBills(id)).toMatchObject([{ file_name: '网上.jpg' }, { file_name: '新.jpg' }]);
  await setting('photo_save_mode', 'server');
});

it('keeps the files of two overlapping changes', async () => {
  await setAppMode('offline');
  const files = [await picked('甲'), await picked('乙')];
  await Promise.all(files.map((file) => changeCustomerFiles('local_1', 'bill', { added: [file] })));
  expect(await getCustomerBills('local_1')).toHaveLength(2);
});

it('keeps site photos on the phone when an upload fails or uploads are switched off', async () => {
  const id = await customer();
  const { file_uri } = await picked('photo');
  const onPhone = ['https://a/b.jpg', expect.stringMatching(/^file:\/\/\/documents\//)];
  company.faults.refuse('POST /api/v1/customer-files', 1);
  expect(await uploadSitePhotosToServer(id, ['https://a/b.jpg', file_uri])).toEqual(onPhone);
  await setting('upload_site_photo', false);
  expect(await uploadSitePhotosToServer(id, ['https://a/b.jpg', file_uri])).toEqual(onPhone);
  await setting('upload_site_photo', true);
  const addresses = await uploadSitePhotosToServer(id, [file_uri]);
  expect(addresses).toEqual([expect.stringMatching(/^http:.*\/uploads\//)]);
  expect(await fetchCustomerSitePhotos(id)).toEqual(addresses);
});

it('reads file lists after the access token has expired', async () => {
  const id = await customer();
  await saveCustomerBills(id, [await picked('一月')]);
  company.clock.advance(3 * 3_600_000);
  expect(await getCustomerBills(id)).toMatchObject([{ file_name: '一月.jpg' }]);
});

it('reports whether a file was deleted from the backend', async () => {
  const id = await customer();
  await saveCustomerBills(id, [await picked('x')]);
  const [bill] = await getCustomerBills(id);
  company.faults.refuse('DELETE /api/v1/customer-files', 1);
  expect(await deleteCustomerFile(bill!.id)).toBe(false);
  expect(await deleteCustomerFile(bill!.id)).toBe(true);
  expect(await getCustomerBills(id)).toEqual([]);
});

it("saves a pending customer's site photo once despite a lost answer", async () => {
  company.faults.refuse('POST /api/v1/customers', 1);
  const site_photos = JSON.stringify([(await picked('door')).file_uri]);
  const { id } = await addLocalCustomer({ shop_sign_name: '店', site_photos });
  company.faults.dropAnswer('PUT /api/v1/customers', 1);
  expect((await flushPendingCustomerOps()).failed).toBe(1);
  expect(await flushPendingCustomerOps()).toMatchObject({ done: 1, failed: 0 });
  expect(await fetchCustomerSitePhotos(id)).toHaveLength(1);
});

it('shows a file once after a lost upload answer, and deletes only that one', async () => {
  const id = await customer();
  const one = { ...(await picked('账单')), id: 'one' };
  await changeCustomerFiles(id, 'bill', { added: [{ ...one, id: 'heard' }] });
  company.faults.dropAnswer('POST /api/v1/customer-files', 1);
  const other = { ...one, file_uri: `data:image/jpeg;base64,${encodeBase64(new Uint8Array([...JPEG, 1]))}` };
  await changeCustomerFiles(id, 'bill', { added: [other] });
  const shown = await getCustomerBills(id);
  expect(shown.map((file) => file.id)).toEqual([expect.any(String), 'one']);
  await changeCustomerFiles(id, 'bill', { removed: [shown[1]!] });
  expect(await getCustomerBills(id)).toMatchObject([{ id: shown[0]!.id, file_size: JPEG.length }]);
  await flushPendingCustomerOps();
  expect(await getCustomerBills(id)).toMatchObject([{ id: shown[0]!.id, file_size: JPEG.length }]);

  company.faults.dropAnswer('PUT /api/v1/customers', 1);
  const { site_photos } = await changeSitePhotos(id, { added: [one.file_uri] });
  expect(readSitePhotos(site_photos)).toHaveLength(1);
});

it('drops a refused photo from the queue when its user removes it', async () => {
  const id = await customer();
  company.faults.refuse('PUT /api/v1/customers', 1);
  const { site_photos } = await changeSitePhotos(id, { added: [(await picked('door')).file_uri] });
  company.faults.answer('PUT /api/v1/customers', 400, { code: 400, msg: '不行' }, 1);
  await changeSitePhotos(id, { removed: readSitePhotos(site_photos) });
  expect(await pendingCustomers.list()).toEqual([]);
});

it('still uploads a photo later if another account signs in while it is being sent', async () => {
  const id = await customer();
  company.faults.refuse('POST /api/v1/customer-files');
  await changeSitePhotos(id, { added: [(await picked('door')).file_uri] });
  company.faults.clear();
  const release = company.faults.hold('GET /api/v1/customer-files');
  const run = flushPendingCustomerOps();
  await eventually(() => expect(company.requests.at(-1)?.path).toBe('/api/v1/customer-files'));
  await signInOnPhone(company, '13900000006');
  release();
  await run;
  await signInOnPhone(company, '13900000005');
  await flushPendingCustomerOps();
  expect(await fetchCustomerSitePhotos(id)).toHaveLength(1);
});
