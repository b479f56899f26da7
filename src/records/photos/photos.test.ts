import { beforeEach, describe, expect, it, vi } from 'vitest';

import { clearSessionForLogout } from '@/core/guards/signOut';
import { delay } from '@/core/lib/async';
import { setAppMode } from '@/core/session/connectionMode';
import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { companyForTests, eventually, signInOnPhone } from '@/core/testing';
import { fileInfo, writeBytes } from '@/platform/fileSystem/index.node';
import { keyValueFaults, storedEntries } from '@/platform/keyValue/index.node';
import {
  addLocalCustomer,
  readLocalCustomersRaw,
  saveDraftCustomer,
  submitCustomerSave,
  updateLocalCustomer,
} from '@/records/customers';
import { flushPendingCustomerOps, pendingCustomers } from '@/records/customers/onBackend/pendingQueue';
import { presentId, sendAgain } from '@/records/queue';

import {
  bindCustomerToPhoto,
  bindingPart,
  countPhotosToUpload,
  deletePhotoRecord,
  deletePhotoRecords,
  generatePhotoId,
  getLocalPhotoRecordsOnly,
  getPhotoRecords,
  isCameraUploadOnStrict,
  isLocalUri,
  type PhotoRecord,
  resolvePhotoUri,
  retryUploadUnuploaded,
  savePhotoFile,
  savePhotoRecord,
  readPhotoRecordsOnPhone,
  savePhotoRecords,
  sendPhoto,
  uploadPhotoRecords,
} from './index';

const company = await companyForTests();
const SALESMAN = '13900000005';
const UPLOAD = 'POST /api/v1/upload/image';
const PHOTOS = '/api/v1/photo-records';
const JPEG = new Uint8Array([0xff, 0xd8, 0xff, 0xe0, 0, 16, 0x4a, 0x46, 0x49, 0x46, 0, 1, 1, 0, 0, 1, 0, 1]);

beforeEach(async () => {
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  company.db.run('DELETE FROM photo_records');
  await signInOnPhone(company, SALESMAN);
  storedEntries.set('currentUser', JSON.stringify({ id: SALESMAN, real_name: '王磊' }));
});

async function taken(fields: Partial<PhotoRecord> = {}): Promise<PhotoRecord> {
  const id = generatePhotoId();
  await writeBytes(`file:///cache/${id}.jpg`, JPEG);
  const photoUri = await savePhotoFile(`file:///cache/${id}.jpg`, id);
  const time = new Date().toISOString();
  const place = { latitude: 39.47, longitude: 75.99, address: '人民东路' };
  return { id, photoUri, timestamp: time, createdAt: time, ...place, ...fields };
}
async function saved(fields?: Partial<PhotoRecord>) {
  const photo = await taken(fields);
  await sendPhoto(await savePhotoRecord(photo));
  return photo;
}
const onBackend = async () => (await company.as(SALESMAN).get(PHOTOS)).data as Record<string, unknown>[];
const uploads = () => company.requests.filter(({ path }) => path === '/api/v1/upload/image').length;
const takesPictures = (isOn: boolean) => {
  company.setSetting('upload_camera', isOn);
  resetMemoryCaches();
};

it('offline edition: stores photos and links them to customers on the phone only', async () => {
  await setAppMode('offline');
  const before = company.requests.length;
  const customer = await addLocalCustomer({ shop_sign_name: '天山超市' });
  const [older, newer] = [await saved({ timestamp: '2026-03-02' }), await saved({ timestamp: '2026-03-01' })];
  expect((await getPhotoRecords()).map(({ id }) => id)).toEqual([newer.id, older.id]);
  expect(await bindCustomerToPhoto(newer.id, customer.id)).toBe(true);
  expect(await bindCustomerToPhoto('photo_gone', customer.id)).toBe(false);
  expect((await getPhotoRecords())[0]).toMatchObject({
    boundCustomerId: customer.id,
    boundCustomerName: '天山超市',
    uploaderName: '王磊',
  });
  expect(await retryUploadUnuploaded()).toEqual({ ok: 0, fail: 0 });
  expect(await isCameraUploadOnStrict()).toBe(false);
  expect(company.requests.length).toBe(before);
});

describe('in the network edition', () => {
  it('uploads a photo with its image and lists it together with those on the backend', async () => {
    const photo = await saved();
    const [known] = await onBackend();
    expect(known).toMatchObject({
      id: photo.id,
      takenAt: photo.timestamp,
      address: '人民东路',
      fileUrl: expect.stringMatching(/^\/uploads\//),
    });
    // One hour earlier, written with the Chinese UTC offset.
    const earlier = new Date(Date.parse(photo.timestamp!) + 7 * 3_600_000).toISOString();
    await company.as(SALESMAN).post(PHOTOS, { id: 'elsewhere', timestamp: earlier.replace('Z', '+08:00') });
    const records = await getPhotoRecords();
    expect(records.map(({ id }) => id)).toEqual([photo.id, 'elsewhere']);
    expect(records[0]).toMatchObject({ uploaded: true, photoUri: known!.fileUrl, uploaderName: '王磊' });
    takesPictures(false);
    expect((await getPhotoRecords())[0]).toMatchObject({ photoUri: photo.photoUri, remoteUri: '' });
    takesPictures(true);
  });

  it('uploads a failed photo exactly once later and keeps a customer link made meanwhile', async () => {
    company.faults.refuse(UPLOAD);
    const photo = await saved();
    expect((await getPhotoRecords())[0]).toMatchObject({ uploaded: false, uploadError: expect.any(String) });
    company.faults.clear();
    await company.as(SALESMAN).post(PHOTOS, { id: photo.id, customerId: 'c1', customerName: '别处绑定' });

    const before = uploads();
    const release = company.faults.hold(UPLOAD);
    const newer = await taken();
    const saving = sendPhoto(await savePhotoRecord(newer));
    await eventually(() => expect(uploads()).toBe(before + 1));
    const runs = Promise.all([retryUploadUnuploaded(), retryUploadUnuploaded()]);
    await eventually(() => expect(company.requests.at(-1)).toMatchObject({ method: 'GET', path: PHOTOS }));
    release();
    // The photo that is being saved may have arrived before the run reaches it.
    const [first, second] = await runs;
    expect(second).toBe(first);
    expect(first.fail).toBe(0);
    await saving;
    expect(uploads()).toBe(before + 2);
    expect((await onBackend()).find(({ id }) => id === photo.id)).toMatchObject({
      customerId: 'c1',
      fileUrl: expect.any(String),
    });
    expect(await getLocalPhotoRecordsOnly()).toMatchObject([
      { id: newer.id },
      { id: photo.id, uploaded: true },
    ]);
    const posts = company.requests.length;
    expect(await retryUploadUnuploaded()).toEqual({ ok: 0, fail: 0 });
    expect(company.requests.slice(posts).filter(({ method }) => method === 'POST')).toEqual([]);
  });

  it("keeps a customer link made meanwhile even if the backend's photos can't be read", async () => {
    company.faults.refuse(UPLOAD);
    const { id } = await saved();
    await company.as(SALESMAN).post(PHOTOS, { id, customerId: 'c1', customerName: '别处绑定' });
    company.faults.clear();
    company.faults.refuse(`GET ${PHOTOS}`);
    expect(await uploadPhotoRecords([id])).toEqual({ ok: 1, fail: 0 });
    company.faults.clear();
    expect(await onBackend()).toMatchObject([{ customerId: 'c1' }]);
    await retryUploadUnuploaded();
    expect(await onBackend()).toMatchObject([{ customerId: 'c1', fileUrl: expect.any(String) }]);
  });

  it('keeps a pending photo for its account, with a customer link that another user added', async () => {
    company.faults.refuse('POST /api/v1');
    const photo = await saved();
    company.faults.clear();
    await signInOnPhone(company, '13900000004');
    const before = uploads();
    expect(await retryUploadUnuploaded()).toEqual({ ok: 0, fail: 0 });
    expect(await uploadPhotoRecords([photo.id, 'photo_elsewhere'])).toEqual({ ok: 0, fail: 0 });
    expect(await bindCustomerToPhoto(photo.id, 'c1', '天山超市')).toBe(true);
    expect([uploads(), await onBackend()]).toEqual([before, []]);

    await signInOnPhone(company, SALESMAN);
    expect(await retryUploadUnuploaded()).toEqual({ ok: 1, fail: 0 });
    expect(await onBackend()).toMatchObject([
      { userId: SALESMAN, customerId: 'c1', fileUrl: expect.any(String) },
    ]);
  });

  it("shows a pending photo to other accounts only if allowed, and doesn't let them delete it", async () => {
    company.faults.refuse(UPLOAD);
    const photo = await saved();
    company.faults.clear();
    await signInOnPhone(company, '13900000006');
    expect(await getPhotoRecords()).toEqual([]);
    await savePhotoRecords([]);

    await signInOnPhone(company, '13900000002');
    expect(await getPhotoRecords()).toMatchObject([{ id: photo.id, photoUri: photo.photoUri }]);
    await expect(deletePhotoRecord(photo.id)).rejects.toThrow('只能由该账号删除');
    await clearSessionForLogout('network');
    await setAppMode('offline');
    await deletePhotoRecords([photo.id]);

    await setAppMode('network');
    await signInOnPhone(company, SALESMAN);
    expect(await retryUploadUnuploaded()).toEqual({ ok: 1, fail: 0 });
  });

  it('moves photos of a draft to its customer, even if all was saved offline', async () => {
    const existing = await addLocalCustomer({ shop_sign_name: '老客户' });
    const photos = [await saved(), await saved()];
    company.faults.refuse(/./);
    await saveDraftCustomer({ id: 'draft_1', shop_sign_name: '草稿' });
    await saveDraftCustomer({ ...existing, remark: '暂存' });
    const drafts = (await readLocalCustomersRaw()).map(({ id }) => id);
    for (const [index, { id }] of photos.entries()) await bindCustomerToPhoto(id, drafts[index]!);
    for (const id of drafts) await updateLocalCustomer(id, { shop_sign_name: `${id}成稿` });
    company.faults.clear();
    expect(await flushPendingCustomerOps()).toMatchObject({ failed: 0 });
    const bound = new Map((await onBackend()).map(({ id, customerId }) => [id, customerId]));
    expect(photos.map(({ id }) => bound.get(id))).toEqual([presentId('draft_1'), existing.id]);
    expect(presentId('draft_1')).toMatch(/^[0-9a-f-]{36}$/);
  });

  it('moves a photo that exists only on the backend from its draft to the customer', async () => {
    await saveDraftCustomer({ id: 'draft_2', shop_sign_name: '草稿' });
    await company.as(SALESMAN).post(PHOTOS, { id: 'elsewhere', customerId: 'draft_2' });
    const customer = await updateLocalCustomer('draft_2', { shop_sign_name: '成稿' });
    const bound = { customerId: customer!.id, customerName: '成稿' };
    await eventually(async () => expect(await onBackend()).toMatchObject([bound]));
  });

  it('keeps photos of the offline and network editions separate', async () => {
    await setAppMode('offline');
    const offline = await saved();
    const older = { ...(await taken()), account: undefined, userId: undefined };
    await savePhotoRecords([...(await readPhotoRecordsOnPhone()), older]);
    await setAppMode('network');
    company.faults.refuse('POST /api/v1');
    const ours = await saved();
    company.faults.clear();
    expect(await countPhotosToUpload()).toBe(1);
    expect(await retryUploadUnuploaded()).toEqual({ ok: 1, fail: 0 });
    expect((await onBackend()).map(({ id }) => id)).toEqual([ours.id]);
    expect((await getPhotoRecords()).map(({ id }) => id)).toEqual([ours.id]);
    await deletePhotoRecord(offline.id);
    // Restores an empty backup in the network edition.
    await savePhotoRecords([]);
    await setAppMode('offline');
    const ids = async () => (await getPhotoRecords()).map(({ id }) => id).sort();
    expect(await ids()).toEqual([offline.id, older.id].sort());
    await savePhotoRecords([
      { ...ours, id: 'photo_restored', userId: '13900000006', account: '13900000006' },
    ]);
    expect(await ids()).toEqual(['photo_restored']);
    await deletePhotoRecord('photo_restored');
    expect(await ids()).toEqual([]);
  });

  it("doesn't upload a photo while another account is signed in", async () => {
    const photo = await savePhotoRecord(await taken());
    await signInOnPhone(company, '13900000006');
    const before = company.requests.length;
    await sendPhoto(photo);
    expect(company.requests.slice(before).filter(({ method }) => method === 'POST')).toEqual([]);
  });

  it.each([
    ['alone', deletePhotoRecord],
    ['with others', (id: string) => deletePhotoRecords([id, 'photo_gone'])],
  ])('a photo deleted %s during its upload stays deleted', async (_, remove) => {
    const photo = await taken();
    const release = company.faults.hold(UPLOAD);
    const before = uploads();
    const saving = sendPhoto(await savePhotoRecord(photo));
    await eventually(() => expect(uploads()).toBe(before + 1));
    const asked = company.faults.hold(`DELETE ${PHOTOS}/${photo.id}`);
    const removing = remove(photo.id);
    await eventually(() => expect(company.requests.at(-1)?.method).toBe('DELETE'));
    release();
    await eventually(async () =>
      expect((await getLocalPhotoRecordsOnly()).every(({ uploaded }) => uploaded)).toBe(true),
    );
    asked();
    await Promise.all([saving, removing]);
    expect(await getPhotoRecords()).toEqual([]);
  });

  it('links photos to a pending customer once it is uploaded, and the last link wins', async () => {
    const [one, two] = [await saved(), await saved()];
    company.faults.refuse('POST /api/v1/customers');
    const customer = await addLocalCustomer({ shop_sign_name: '排队客户' });
    for (const { id } of [one, two]) {
      expect(await bindCustomerToPhoto(id, customer.id, '排队客户')).toBe(true);
    }
    expect((await getPhotoRecords()).map(({ boundCustomerName }) => boundCustomerName)).toEqual([
      '排队客户',
      '排队客户',
    ]);
    await bindCustomerToPhoto(two.id, 'c2', '后来的客户');
    company.faults.clear();
    expect(await flushPendingCustomerOps()).toMatchObject({ failed: 0 });
    const bound = new Map((await onBackend()).map(({ id, customerId }) => [id, customerId]));
    expect(bound.get(two.id)).toBe('c2');
    expect(bound.get(one.id)).toMatch(/^[0-9a-f-]{36}$/);
    expect((await getLocalPhotoRecordsOnly()).at(-1)).toMatchObject({ boundCustomerId: bound.get(one.id) });
  });

  it("a pending customer link doesn't bring back a deleted photo", async () => {
    const { id: customer } = await addLocalCustomer({ shop_sign_name: '照片店' });
    const photo = await saved();
    company.faults.refuse(`POST ${PHOTOS}`);
    await bindCustomerToPhoto(photo.id, customer, '照片店');
    company.faults.clear();
    await deletePhotoRecord(photo.id);
    await flushPendingCustomerOps();
    expect(await onBackend()).toEqual([]);
  });

  it('uploads nothing of photos that were taken, linked and deleted offline', async () => {
    const { id: customer } = await addLocalCustomer({ shop_sign_name: '照片店' });
    company.faults.refuse(/./);
    const photos = [await saved(), await saved()].map(({ id }) => id);
    for (const id of photos) await bindCustomerToPhoto(id, customer, '照片店');
    await deletePhotoRecords(photos);
    company.faults.clear();
    await flushPendingCustomerOps();
    expect(await onBackend()).toEqual([]);
  });

  it("a refused customer sent again doesn't bring back its deleted photo", async () => {
    const photo = await saved();
    company.faults.refuse(/./);
    const parts = [bindingPart(photo.id, '退回店')];
    const { customer } = await submitCustomerSave({ id: null, fields: { shop_sign_name: '退回店' }, parts });
    company.faults.clear();
    company.faults.answer('POST /api/v1/customers', 422, { code: 422, msg: '电话有误' });
    await flushPendingCustomerOps();
    company.faults.clear();
    await deletePhotoRecord(photo.id);
    const [refused] = await pendingCustomers.listStrict((save) => save.refused !== undefined);
    await sendAgain(pendingCustomers, refused!.key);
    expect([presentId(customer.id) === customer.id, await onBackend()]).toEqual([false, []]);
  });

  describe('a photo whose record reached the backend without its image', () => {
    /** Older versions only stored who took the photo. */
    const unsent = async () => {
      company.faults.refuse(UPLOAD);
      const photo = await saved();
      company.faults.clear();
      await savePhotoRecords(
        (await getLocalPhotoRecordsOnly()).map((one) =>
          one.id === photo.id ? { ...one, account: undefined } : one,
        ),
      );
      return photo;
    };
    const ids = async () => (await getPhotoRecords()).map(({ id }) => id);

    it('can be deleted offline, and is later deleted on the backend by its own account', async () => {
      const [one, two, sent] = [await unsent(), await unsent(), await saved()];
      await getPhotoRecords();
      company.faults.refuse(/photo-records/);
      await deletePhotoRecord(one.id);
      await expect(deletePhotoRecords([two.id, sent.id])).rejects.toThrow('有 1 条在服务器上删除失败');
      expect((await fileInfo(one.photoUri)).exists).toBe(false);
      expect(await ids()).toEqual([sent.id]);

      await signInOnPhone(company, '13900000002');
      company.faults.clear();
      await flushPendingCustomerOps();
      expect(await onBackend()).toHaveLength(3);
      await signInOnPhone(company, SALESMAN);
      expect(await ids()).toEqual([sent.id]);
      await flushPendingCustomerOps();
      expect((await onBackend()).map(({ id }) => id)).toEqual([sent.id]);
    });

    it('is deleted at once even while its record is being sent', async () => {
      company.faults.refuse(UPLOAD);
      const release = company.faults.hold(`POST ${PHOTOS}`);
      const photo = await savePhotoRecord(await taken());
      const sending = sendPhoto(photo);
      await eventually(() => expect(company.requests.at(-1)?.path).toBe(PHOTOS));
      await deletePhotoRecord(photo.id);
      expect(await getLocalPhotoRecordsOnly()).toEqual([]);
      release();
      await sending;
      await eventually(() => expect(company.requests.at(-1)?.method).toBe('DELETE'));
      await eventually(async () => expect(await onBackend()).toEqual([]));
    });

    it('stays if a backup restores it before the deletion is sent', async () => {
      const photo = await unsent();
      const backup = await getLocalPhotoRecordsOnly();
      company.faults.refuse(/./);
      await deletePhotoRecord(photo.id);
      await savePhotoRecords(backup);
      company.faults.clear();
      expect(await ids()).toEqual([photo.id]);
      await flushPendingCustomerOps();
      expect([await ids(), await onBackend()]).toMatchObject([[photo.id], [{ id: photo.id }]]);
    });

    it("doesn't reappear without its image when the backend refuses the deletion", async () => {
      const photo = await unsent();
      company.faults.answer(`DELETE ${PHOTOS}`, 403, { code: 403, msg: '没有权限' });
      await deletePhotoRecord(photo.id);
      await flushPendingCustomerOps();
      expect(await ids()).toEqual([]);
    });
  });

  it('keeps a pending customer link when the backend refuses to delete the photo', async () => {
    const { id: customer } = await addLocalCustomer({ shop_sign_name: '照片店' });
    await company.as('13900000006').post(PHOTOS, { id: 'of a colleague' });
    company.faults.refuse(/./);
    await bindCustomerToPhoto('of a colleague', customer, '照片店');
    company.faults.clear();
    company.faults.answer(`DELETE ${PHOTOS}`, 403, { code: 403, msg: '没有权限' });
    await expect(deletePhotoRecords(['of a colleague'])).rejects.toThrow('没有权限');
    await flushPendingCustomerOps();
    expect(await onBackend()).toMatchObject([{ customerId: customer }]);
  });

  describe('when another account signs in during an upload', () => {
    const isAsked = (method: string) =>
      eventually(() => expect(company.requests.at(-1)).toMatchObject({ method, path: PHOTOS }));

    it('sends a pending customer link later under its own account', async () => {
      const { id: customer } = await addLocalCustomer({ shop_sign_name: '照片店' });
      const photo = await saved();
      company.faults.refuse(/./);
      await bindCustomerToPhoto(photo.id, customer, '照片店');
      company.faults.clear();
      const release = company.faults.hold(`POST ${PHOTOS}`);
      const runs = [sendPhoto(photo)];
      await isAsked('POST');
      runs.push(flushPendingCustomerOps().then(() => undefined));
      // The binding waits until the photo has been sent.
      await delay(100);
      await signInOnPhone(company, '13900000002');
      release();
      await Promise.all(runs);
      await signInOnPhone(company, SALESMAN);
      await flushPendingCustomerOps();
      expect(await onBackend()).toMatchObject([{ customerId: customer }]);
    });

    it("doesn't send a photo record under the new account", async () => {
      company.faults.refuse(`POST ${PHOTOS}`);
      await saved();
      company.faults.clear();
      const release = company.faults.hold(`GET ${PHOTOS}`);
      const run = uploadPhotoRecords([]);
      await isAsked('GET');
      await signInOnPhone(company, '13900000002');
      release();
      await run;
      expect(company.db.count('photo_records', { sql: '1', values: [] })).toBe(0);
    });
  });

  it('sends a customer link even if the phone is too full to store it', async () => {
    const photo = await saved();
    keyValueFaults.fail = (operation) => operation === 'set';
    const isBound = await bindCustomerToPhoto(photo.id, 'c1', '天山超市');
    keyValueFaults.fail = null;
    expect([isBound, await onBackend()]).toMatchObject([true, [{ customerId: 'c1' }]]);
  });

  it("changes nothing when a link or deletion is refused; a batch reports what wasn't deleted", async () => {
    const photos = [await saved(), await saved(), await saved()];
    const ids = photos.map(({ id }) => id);
    company.faults.answer(`POST ${PHOTOS}`, 403, { code: 403, msg: '没有权限' });
    company.faults.answer(`DELETE ${PHOTOS}/${ids[0]}`, 403, { code: 403, msg: '没有权限' });
    company.faults.answer(`DELETE ${PHOTOS}/${ids[1]}`, 404);
    expect(await bindCustomerToPhoto(ids[0]!, 'c1', '客户')).toBe(false);
    await expect(deletePhotoRecord(ids[0]!)).rejects.toThrow('没有权限');
    expect((await getLocalPhotoRecordsOnly()).at(-1)).not.toHaveProperty('boundCustomerId');
    expect((await fileInfo(photos[0]!.photoUri)).exists).toBe(true);
    await expect(deletePhotoRecords(ids)).rejects.toThrow('有 1 条在服务器上删除失败：没有权限');
    expect(await getLocalPhotoRecordsOnly()).toEqual([]);
    expect((await fileInfo(photos[0]!.photoUri)).exists).toBe(false);
  });
});

it('offline edition: a user with a changed phone number can still delete new photos', async () => {
  await setAppMode('offline');
  storedEntries.set('currentUser', JSON.stringify({ id: SALESMAN, phone: '13800138000' }));
  storedEntries.set('userPhone', '13800138000');
  await deletePhotoRecord((await saved()).id);
  expect(await getPhotoRecords()).toEqual([]);
});

it("deletes only image files that no customer uses, and none if customers can't be read", async () => {
  await setAppMode('offline');
  storedEntries.set('userPhone', SALESMAN);
  const foreign = 'file:///documents/photos/../customer_files/a.jpg';
  await writeBytes('file:///documents/customer_files/a.jpg', JPEG);
  const [free, shared, escaping, unsure] = [
    await saved(),
    await saved(),
    await saved({ photoUri: foreign }),
    await saved(),
  ];
  await addLocalCustomer({ shop_sign_name: '有照片', site_photos: [{ uri: shared.photoUri }] });
  await deletePhotoRecords([free, shared, escaping].map(({ id }) => id));
  keyValueFaults.fail = (operation, key) => operation === 'get' && key === 'local_customers';
  await deletePhotoRecord(unsure.id);
  keyValueFaults.fail = null;
  const exists = async (uri: string) => (await fileInfo(uri)).exists;
  expect(await getPhotoRecords()).toEqual([]);
  expect(await exists(free.photoUri)).toBe(false);
  for (const uri of [shared.photoUri, 'file:///documents/customer_files/a.jpg', unsure.photoUri]) {
    expect(await exists(uri)).toBe(true);
  }
});

it('sets an unreadable photo list aside when a new photo is saved', async () => {
  storedEntries.set('photo_records', '[{"id":"photo_1"');
  expect(await getPhotoRecords()).toEqual([]);
  await saved();
  expect(storedEntries.get('photo_records_unreadable')).toBe('[{"id":"photo_1"');
  expect(await getLocalPhotoRecordsOnly()).toHaveLength(1);
});

it.each([
  ['', false, ''],
  ['/uploads/a.jpg', false, `${company.url}/uploads/a.jpg`],
  ['HTTPS://x/a.jpg', false, 'HTTPS://x/a.jpg'],
  ['photos/a.jpg', true, 'photos/a.jpg'],
  ['data:image/png;base64,AA', true, 'data:image/png;base64,AA'],
])('the photo address %j is local: %s', (uri, isLocal, shown) => {
  expect(isLocalUri(uri)).toBe(isLocal);
  expect(resolvePhotoUri(uri)).toBe(shown);
});
