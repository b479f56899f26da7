import { beforeEach, expect, it, vi } from 'vitest';

import { companyForTests, restartApp } from '@/core/testing';

const company = await companyForTests();
const [WANG_LEI, LI_NA] = ['13900000005', '13900000006'];

const load = async () => ({
  ...(await import('@/records/customers')),
  ...(await import('@/records/files/keptFiles')),
  ...(await import('@/platform/fileSystem/index.node')),
  ...(await import('./olderSitePhotos')),
});
let app: Awaited<ReturnType<typeof load>>;

async function start() {
  await restartApp();
  app = await load();
  await app.removeUnusedFiles();
}

beforeEach(() => {
  for (const method of ['error', 'warn', 'info'] as const)
    vi.spyOn(console, method).mockImplementation(() => {});
});

async function signIn(phone: string) {
  const { clearNetSession, saveNetSession } = await import('@/core/session/netToken');
  const { token, refreshToken } = company.signIn(phone);
  const { data } = await company.as(phone).get('/api/v1/user/me');
  await clearNetSession();
  await saveNetSession(token, refreshToken, data as never);
}

/** As the version before left it: a customer whose record names files of the phone. */
async function customerWith(phone: string, ...sitePhotos: string[]) {
  const { data } = await company
    .as(phone)
    .post('/api/v1/customers', { shopSignName: `客户${phone}`, sitePhotos });
  return (data as { id: string }).id;
}
const photosOf = async (phone: string, id: string) =>
  ((await company.as(phone).get(`/api/v1/customers/${id}`)).data as { sitePhotos: string[] }).sitePhotos;
const uploadsOf = async (phone: string, id: string) =>
  (await company.as(phone).get(`/api/v1/customer-files?customerId=${id}&kind=photo`)).data as unknown[];

it('site photos that only the record at the backend names are uploaded, whoever shares the phone', async () => {
  app = await load();
  const [ofForm, ofCamera] = [`${app.KEPT_FILES_FOLDER}a.jpg`, `${app.PHOTOS_FOLDER}b.jpg`];
  const ofAnotherPhone = `${app.KEPT_FILES_FOLDER}c.jpg`;
  for (const [index, uri] of [ofForm, ofCamera, `${app.KEPT_FILES_FOLDER}of-nobody.jpg`].entries())
    await app.writeBytes(uri, new Uint8Array([0xff, 0xd8, 0xff, 0xe0, index]));
  const his = await customerWith(WANG_LEI, ofForm, ofAnotherPhone);
  const hers = await customerWith(LI_NA, ofCamera);
  const files = () => app.listFolder(app.KEPT_FILES_FOLDER);

  await start();
  await start();
  expect(await files()).toHaveLength(2);

  company.setSetting('upload_enabled', false);
  await signIn(WANG_LEI);
  await app.uploadOlderSitePhotos();
  await start();
  expect(await photosOf(WANG_LEI, his)).toHaveLength(2);
  expect((await app.getLocalCustomerById(his))?.site_photos).toHaveLength(2);

  company.setSetting('upload_enabled', true);
  company.faults.dropAnswer('POST /api/v1/customer-files', 1);
  company.faults.dropAnswer('PUT /api/v1/customers', 1);
  for (const _ of ['upload lost', 'change lost', 'done']) {
    await app.flushPendingCustomerOps();
    await start();
    // As if the app had ended before it noted that the photos wait.
    await app.olderFiles.change((older) => older && { ...older, readBy: [] });
    await app.uploadOlderSitePhotos();
  }
  expect(await photosOf(WANG_LEI, his)).toEqual([expect.stringContaining('/uploads/'), ofAnotherPhone]);
  expect(await uploadsOf(WANG_LEI, his)).toHaveLength(1);

  await signIn(LI_NA);
  await app.uploadOlderSitePhotos();
  expect(await photosOf(LI_NA, hers)).toEqual([expect.stringContaining('/uploads/')]);

  vi.setSystemTime(Date.now() + 100 * 86_400_000);
  await start();
  expect(await files()).toEqual([]);
  vi.useRealTimers();
});
