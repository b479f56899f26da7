import { beforeEach, expect, it, vi } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { companyForTests, signInOnPhone } from '@/core/testing';
import {
  cacheFolder,
  documentFolder,
  listFolder,
  writeBytes,
  writeText,
} from '@/platform/fileSystem/index.node';
import { keyValue, keyValueFaults, storedEntries } from '@/platform/keyValue/index.node';
import { isRemoteAddress, readSitePhotos } from '@/records/base/sitePhotos';
import {
  addLocalCustomer,
  flushPendingCustomerOps,
  getLocalVisits,
  pendingCustomers,
  saveDraftCustomer,
  saveVisit,
} from '@/records/customers';
import { sendAgain } from '@/records/queue';

import { keptAddress, KEPT_FILES_FOLDER, removeUnusedFiles } from './keptFiles';
import './photoParts';

const company = await companyForTests();
const WANG_LEI = '13900000005';
const LI_NA = '13900000006';
const TIMELINE = 'POST /api/v1/customer-timeline';

beforeEach(async () => {
  // Stands for an earlier start of this version.
  await removeUnusedFiles();
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
});

async function picked(name: string): Promise<string> {
  const uri = `${cacheFolder}${name}.jpg`;
  await writeBytes(uri, new Uint8Array([0xff, 0xd8, 0xff, 0xe0, ...Buffer.from(name)]));
  return uri;
}
const kept = async (name: string) => keptAddress(await picked(name));
const visited = async (customerId: string, content: string) => {
  const visit = { content, images: [await picked(content)] };
  await saveVisit({ customerId, visitId: null, visit, changes: {} });
};

it('removes only files that no record, pending save or backup refers to', async () => {
  await setAppMode('offline');
  await addLocalCustomer({ shop_sign_name: '离线客户', site_photos: [await kept('offline')] });
  await setAppMode('network');
  await signInOnPhone(company, LI_NA);
  const hers = await addLocalCustomer({ shop_sign_name: '李娜的客户' });
  await company.offline();
  await visited(hers.id, 'hers');
  await company.online();

  await signInOnPhone(company, WANG_LEI);
  const { id } = await addLocalCustomer({ shop_sign_name: '王磊的客户' });
  await saveDraftCustomer({ shop_sign_name: '草稿', site_photos: [await kept('draft')] });
  await visited(id, 'sent');
  await flushPendingCustomerOps();
  await company.offline();
  await visited(id, 'refused');
  await company.online();
  company.faults.answer(TIMELINE, 400, { code: 400, msg: '不行' }, 1);
  await flushPendingCustomerOps();
  await company.offline();
  await visited(id, 'waiting');
  await company.online();
  const unreadable = await kept('unreadable');
  storedEntries.set('pending_lead_ops_unreadable', `[{"file":"${unreadable}"`);
  await writeText(`${documentFolder}backups/a.json`, JSON.stringify({ photo: await kept('backup') }));
  await kept('of nobody');
  expect(await listFolder(KEPT_FILES_FOLDER)).toHaveLength(9);

  keyValueFaults.fail = (operation) => operation === 'get';
  await removeUnusedFiles();
  expect(await listFolder(KEPT_FILES_FOLDER)).toHaveLength(9);
  keyValueFaults.fail = null;
  await removeUnusedFiles();
  expect(await listFolder(KEPT_FILES_FOLDER)).toHaveLength(7);

  const picturesOf = async (customerId: string) =>
    (await getLocalVisits(customerId)).map(
      ({ images }) => readSitePhotos(images).filter(isRemoteAddress).length,
    );
  const [refused] = await pendingCustomers.listStrict((save) => save.refused !== undefined);
  await sendAgain(pendingCustomers, refused!.key);
  await flushPendingCustomerOps();
  expect(await picturesOf(id)).toEqual([1, 1, 1]);
  await signInOnPhone(company, LI_NA);
  await flushPendingCustomerOps();
  expect(await picturesOf(hers.id)).toEqual([1]);
});

it('keeps a file that moves to another record during the cleanup', async () => {
  storedEntries.set('entry', JSON.stringify({ photo: await kept('moved') }));
  const { each } = keyValue;
  vi.spyOn(keyValue, 'each').mockImplementationOnce(async (keys, take) => {
    storedEntries.set('another', storedEntries.get('entry')!).delete('entry');
    await each(keys, take);
  });
  await removeUnusedFiles();
  expect(await listFolder(KEPT_FILES_FOLDER)).toHaveLength(1);
  storedEntries.delete('another');
  await removeUnusedFiles();
  expect(await listFolder(KEPT_FILES_FOLDER)).toEqual([]);
});
