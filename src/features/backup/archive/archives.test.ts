import { strFromU8, unzipSync } from 'fflate';
import { beforeEach, expect, it } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import {
  documentFolder,
  fileFaults,
  listFolder,
  readBytes,
  readText,
  writeText,
} from '@/platform/fileSystem/index.node';
import { keyValueFaults, storedEntries } from '@/platform/keyValue/index.node';
import { readSitePhotoEntries, readSitePhotos } from '@/records/base/sitePhotos';
import { getLocalVisits, readLocalCustomersRaw, saveLocalCustomers } from '@/records/customers';
import { readFuelRecords } from '@/records/driving';
import { getCustomerBills, getCustomerContracts, saveCustomerBills } from '@/records/files/customerFiles';
import { readCachedFollowups, readLocalAppointments } from '@/records/leads';
import {
  deletePhotoRecords,
  getPhotoRecords,
  readPhotoRecordsOnPhone,
  RESTORED_FOLDER,
  savePhotoRecords,
} from '@/records/photos';

import { getAllLocalData } from '../data/collecting';
import { importAllLocalData, mergeLocalData } from '../data/importing';
import { getOperationRecords } from '../logs/operations';
import { archiveOf, fileOf, fillPhone, pickedFile, takeNewPhone, TIME } from '../testing';
import { exportToZIP, writeFullBackup } from './fullExport';
import { importFromZIP } from './fullImport';
import { exportPhotosOnly } from './photosExport';
import { importPhotosOnlyFromZip } from './photosImport';

beforeEach(() => setAppMode('offline'));

const firstCustomer = async () => (await readLocalCustomersRaw())[0]!;
const contents = (uris: readonly unknown[]) => Promise.all(uris.map((uri) => readText(String(uri))));

it('a ZIP backup stores each file once, under the name its records refer to', async () => {
  await fillPhone();
  const entries = unzipSync(await readBytes(await exportToZIP()));
  expect(Object.keys(entries)).toEqual([
    'photos/',
    'data.json',
    ...['cust_c1_sign', 'cust_c1_site_2', 'cust_c1_visit_v1_0', 'fuel_3'].map((name) => `photos/${name}.jpg`),
    ...['bill.png', 'contract.pdf', 'toll.jpg'].map((name) => `files/${name}`),
  ]);
  const data = JSON.parse(strFromU8(entries['data.json']!));
  expect(Object.keys(data).slice(-5)).toEqual([
    'drivingRecords',
    'leadFollowups',
    'appointments',
    'customerFiles',
    'fileEntries',
  ]);
  expect(data.customers[0]).toMatchObject({
    phone: '13800138000',
    _photo_zip_name: 'cust_c1_sign.jpg',
    _site_photos_zip_names: ['cust_c1_sign.jpg', null, 'cust_c1_site_2.jpg'],
  });
});

it.each(['overwrite', 'merge', 'append'])(
  '%s mode restores all records and files on a new phone, without duplicates',
  async (mode) => {
    await fillPhone();
    const archive = await readBytes(await exportToZIP());
    await takeNewPhone();
    await importFromZIP(await pickedFile(archive), mode);
    const again = await importFromZIP(await pickedFile(archive), mode);
    expect(again).toMatchObject({ added: mode === 'overwrite' ? 1 : 0, updated: 0, skippedFiles: 0 });

    const [customer, [trip]] = [await firstCustomer(), await readFuelRecords()];
    const files = [...(await getCustomerBills('c1')), ...(await getCustomerContracts('c1'))];
    expect(
      await contents([
        customer.shop_sign_image,
        ...readSitePhotos(customer.site_photos),
        ...(await getLocalVisits('c1')).flatMap(({ images }) => images),
        ...files.map(({ file_uri }) => file_uri),
        ...(await getPhotoRecords()).map(({ photoUri }) => photoUri),
        trip?.photo_uri,
        ...trip!.toll_photos!,
      ]),
    ).toEqual(
      'sign.jpg sign.jpg site.jpg visit bill.png contract.pdf site.jpg odometer.jpg toll.jpg'.split(' '),
    );
    expect(readSitePhotoEntries(customer.site_photos)[1]).toMatchObject({ name: '门口' });
    expect(Object.keys(customer).join()).not.toContain('zip');
    expect([await readCachedFollowups(), await readLocalAppointments()]).toMatchObject([
      [{ id: 'f1' }],
      [{ id: 'a1' }],
    ]);
    expect(await listFolder(RESTORED_FOLDER)).toHaveLength(7);
    expect((await getOperationRecords())[0]).toMatchObject({ status: 'success', itemCount: 2 });
  },
);

it('a merge restores no pictures while a stored list is unreadable', async () => {
  await fillPhone();
  const uri = await exportToZIP();
  storedEntries.set('customer_bills_c1', '[{');
  await expect(importFromZIP(uri, 'merge')).rejects.toThrow();
  expect(await listFolder(RESTORED_FOLDER)).toEqual([]);
});

it('a backup counts missing files and never gives two files the same name', async () => {
  const gone = `${documentFolder}photos/gone.jpg`;
  await saveLocalCustomers([
    { id: '../甲', shop_sign_image: await fileOf('1'), site_photos: ['https://a/b.jpg', gone, gone] },
    { id: '../乙', shop_sign_image: await fileOf('2'), phone: 'enc:v1:00:00' },
  ]);
  const { uri, gaps } = await writeFullBackup();
  expect(gaps).toEqual({ unread: [], cut: [], lostFiles: 2, sealedRecords: 1 });
  await importFromZIP(uri);
  const customers = await readLocalCustomersRaw();
  expect(await contents(customers.map(({ shop_sign_image }) => shop_sign_image))).toEqual(['1', '2']);
  expect(readSitePhotos(customers[0]?.site_photos)).toEqual(['https://a/b.jpg', gone, gone]);
});

it('keeps restored files in their folder, overwrites none, and skips damaged or unwritable ones', async () => {
  const restore = async (content: string) => {
    const names = ['../../a b.jpg', 'broken.jpg', 'full.jpg'];
    const archive = Buffer.from(
      archiveOf({
        'data.json': {
          version: '1',
          customers: [{ id: 'c', site_photos: ['x', 'y', 'z'], _site_photos_zip_names: names }],
        },
        'photos/../../a b.jpg': content,
        'photos/broken.jpg': 'intact',
        'photos/full.jpg': 'full',
      }),
    );
    archive.write('broken', archive.indexOf('intact'));
    expect(await importFromZIP(await pickedFile(archive))).toMatchObject({ skippedFiles: 2 });
    return readSitePhotos((await firstCustomer()).site_photos);
  };
  fileFaults.fail = (operation, uri) => operation === 'write' && uri.endsWith('full.jpg');
  expect(await restore('one')).toEqual([`${RESTORED_FOLDER}a_b.jpg`, 'y', 'z']);
  for (const _ of 'twice') expect(await restore('two')).toContain(`${RESTORED_FOLDER}a_b_2.jpg`);
  expect(await listFolder(RESTORED_FOLDER)).toEqual(['a_b.jpg', 'a_b_2.jpg']);
});

it('uses the picture embedded in the record when the archived file is damaged', async () => {
  const pictures = ['first', 'second'].map((text) => `data:image/jpeg;base64,${btoa(text)}`);
  const visit = { id: 'v', customer_id: 'c', images: JSON.stringify(pictures) };
  const archive = Buffer.from(
    archiveOf({
      'data.json': {
        version: '1',
        customers: [{ id: 'c' }],
        visits: [{ ...visit, _images_zip_names: ['a.jpg', 'b.jpg'] }],
      },
      'photos/a.jpg': 'first',
      'photos/b.jpg': 'second',
    }),
  );
  archive.write('broken', archive.lastIndexOf('second'));
  expect(await importFromZIP(await pickedFile(archive), 'merge')).toMatchObject({ skippedFiles: 1 });
  const [restored] = await getLocalVisits('c');
  expect(restored!.images).toEqual([`${RESTORED_FOLDER}a.jpg`, pictures[1]]);
});

it("a photo archive links photos to their customers, and the import fails if that can't be saved", async () => {
  await fillPhone();
  const archive = await readBytes(await exportPhotosOnly());
  await takeNewPhone();
  await saveLocalCustomers([{ id: 'c1', name: '本机', site_photos: [{ uri: 'own' }, ''] }]);
  for (const key of ['photo_records', 'local_customers']) {
    keyValueFaults.fail = (operation, failing) => operation === 'set' && failing === key;
    await expect(importPhotosOnlyFromZip(await pickedFile(archive))).rejects.toThrow();
  }
  keyValueFaults.fail = null;
  expect(await importPhotosOnlyFromZip(await pickedFile(archive))).toEqual({
    restored: 5,
    linked: 4,
    unbound: 2,
    skippedFiles: 0,
    customerNames: ['昆仑饭店'],
    hasManifest: true,
  });
  const records = await getPhotoRecords();
  expect(records).toHaveLength(4);
  expect(records.at(-1)).toMatchObject({ id: 'p1', timestamp: TIME, latitude: 39, boundCustomerId: 'c1' });
  expect(readSitePhotoEntries((await firstCustomer()).site_photos)).toEqual([
    { uri: 'own' },
    `${RESTORED_FOLDER}cust_c1_sign.jpg`,
    `${RESTORED_FOLDER}cust_c1_site_2.jpg`,
  ]);
});

it('a photo archive adds only pictures missing after a JSON restore, and none on its own phone', async () => {
  await fillPhone();
  const lonely = { id: 'p2', photoUri: await fileOf('lonely.jpg'), timestamp: TIME, createdAt: TIME };
  await savePhotoRecords([...(await getPhotoRecords()), lonely as never]);
  await writeText(`${documentFolder}客户照片备份_2026-01-01.zip`, '');
  const [snapshot, archive] = [await getAllLocalData(), await readBytes(await exportPhotosOnly())];
  expect((await listFolder(documentFolder)).filter((name) => name.endsWith('.zip'))).toHaveLength(1);
  await importPhotosOnlyFromZip(await pickedFile(archive));
  expect({ ...(await getAllLocalData()), timestamp: 0 }).toEqual({ ...snapshot, timestamp: 0 });
  await setAppMode('network');
  await importPhotosOnlyFromZip(await pickedFile(archive));
  expect(await readPhotoRecordsOnPhone()).toEqual([]);
  await setAppMode('offline');
  expect(await listFolder(RESTORED_FOLDER)).toEqual([]);

  await takeNewPhone();
  await importAllLocalData(snapshot);
  for (const _ of 'twice') await importPhotosOnlyFromZip(await pickedFile(archive));
  const [customer, [trip]] = [await firstCustomer(), await readFuelRecords()];
  const photos = readSitePhotos(customer.site_photos);
  const shown = [customer.shop_sign_image, ...photos, trip!.photo_uri, ...trip!.toll_photos!];
  expect(await contents(shown)).toEqual('sign.jpg sign.jpg site.jpg odometer.jpg toll.jpg'.split(' '));
  const records = await getPhotoRecords();
  expect(records.map(({ id }) => id).sort()).toEqual(['p1', 'p2']);
  expect(await contents(records.map(({ photoUri }) => photoUri))).toContain('lonely.jpg');

  // On this phone, the photo's file may have had another name.
  await savePhotoRecords([{ ...lonely, photoUri: `${RESTORED_FOLDER}gone.jpg` } as never]);
  await importPhotosOnlyFromZip(await pickedFile(archive));
  const [again] = (await getPhotoRecords()).filter(({ id }) => id === 'p2');
  expect(await contents([again!.photoUri])).toEqual(['lonely.jpg']);

  // Without the records, a photo that wasn't linked to a customer is restored without a link.
  await takeNewPhone();
  await importPhotosOnlyFromZip(await pickedFile(archive));
  expect((await getPhotoRecords()).find(({ id }) => id === 'p2')?.boundCustomerId).toBeUndefined();
});

it('a photo export without pictures fails and leaves no file', async () => {
  await expect(exportPhotosOnly()).rejects.toThrow('没有可导出的照片');
  expect(await listFolder(documentFolder)).toEqual([]);
});

it('merging a later backup copies only files that were not restored before', async () => {
  await fillPhone();
  const first = await readBytes(await exportToZIP());
  const [bill] = await getCustomerBills('c1');
  await saveCustomerBills('c1', [{ ...bill!, id: 'new', file_uri: await fileOf('new.png') }, bill!]);
  const second = await readBytes(await exportToZIP());
  await takeNewPhone();
  for (const archive of [first, second]) await importFromZIP(await pickedFile(archive), 'merge');
  expect(await listFolder(RESTORED_FOLDER)).toHaveLength(8);
});

it("keeps restored pictures when the old phone's JSON backup is merged afterwards", async () => {
  await fillPhone();
  const [archive, snapshot] = [await readBytes(await exportToZIP()), await getAllLocalData()];
  await takeNewPhone();
  await importFromZIP(await pickedFile(archive));
  await mergeLocalData(snapshot);
  expect(await contents((await getPhotoRecords()).map(({ photoUri }) => photoUri))).toEqual(['site.jpg']);
});

it("keeps a visit's restored picture when its photo record is deleted", async () => {
  await fillPhone();
  const [full, photos] = [await readBytes(await exportToZIP()), await readBytes(await exportPhotosOnly())];
  await takeNewPhone();
  await importFromZIP(await pickedFile(full));
  await importPhotosOnlyFromZip(await pickedFile(photos));
  await deletePhotoRecords((await getPhotoRecords()).map(({ id }) => id));
  expect(await contents((await getLocalVisits('c1')).flatMap(({ images }) => images))).toEqual(['visit']);
});

it.each(['merge', 'append'])(
  'repeating an import in %s mode restores the files that a full disk left out',
  async (mode) => {
    await fillPhone();
    const archive = await readBytes(await exportToZIP());
    await takeNewPhone();
    fileFaults.fail = (operation, uri) => operation === 'write' && uri.startsWith(RESTORED_FOLDER + 'cust');
    expect(await importFromZIP(await pickedFile(archive), mode)).toMatchObject({ skippedFiles: 3 });
    fileFaults.fail = null;
    expect(await importFromZIP(await pickedFile(archive), mode)).toMatchObject({ added: 0, updated: 0 });
    const photos = (await getPhotoRecords()).map(({ photoUri }) => photoUri);
    expect(await contents([...readSitePhotos((await firstCustomer()).site_photos), ...photos])).toEqual([
      'sign.jpg',
      'site.jpg',
      'site.jpg',
    ]);
  },
);
