import { beforeEach, expect, it, vi } from 'vitest';

import { endAppAtStorageAccess, restartApp } from '@/core/testing';
import { readSitePhotoEntries, sitePhotoAddress } from '@/records/base/sitePhotos';

const load = async () => ({
  ...(await import('@/core/session/connectionMode')),
  ...(await import('@/platform/fileSystem/index.node')),
  ...(await import('@/platform/keyValue/index.node')),
  ...(await import('@/records/base/pictureFiles')),
  ...(await import('@/records/customers')),
  ...(await import('@/records/files/keptFiles')),
});
let app: Awaited<ReturnType<typeof load>>;

async function restart() {
  await restartApp();
  app = await load();
}
async function start() {
  await restart();
  await app.removeUnusedFiles();
}

beforeEach(async () => {
  for (const method of ['error', 'warn', 'info'] as const)
    vi.spyOn(console, method).mockImplementation(() => {});
  await start();
  await app.setAppMode('offline');
  await app.writeBase64(CACHED, content('e'));
});

const content = (text: string) => btoa(`\xff\xd8\xff\xe0${text}`);
const picture = (text: string) => `data:image/jpeg;base64,${content(text)}`;
const WEB = 'https://a.example/uploads/b.jpg';
const CACHED = 'file:///cache/ImagePicker/e.jpg';
const GONE = 'file:///cache/gone.jpg';
/** Photos in all the formats that earlier versions stored, and that their backups restore. */
const OLDER = [
  [picture('a'), WEB],
  JSON.stringify([picture('c')]),
  [{ uri: picture('d'), name: '后门' }, picture('a')],
  // Added on the page of a draft.
  [CACHED, GONE],
].map((site_photos, at) => ({ id: `local_${at}`, remark: '"data:image/', site_photos }));

async function expectFiles() {
  expect(app.storedEntries.get('local_customers')).not.toContain('base64');
  const customers = await app.readLocalCustomersRaw();
  const photos = customers.map(({ site_photos }) => readSitePhotoEntries(site_photos));
  const shown = photos.flat().map(sitePhotoAddress);
  expect(shown).not.toContain(CACHED);
  const texts = shown.map((address) => app.readBase64(address).catch(() => address));
  expect(await Promise.all(texts)).toEqual([content('a'), WEB, ...['c', 'd', 'a', 'e'].map(content), GONE]);
  expect(photos[2]![0]).toMatchObject({ name: '后门' });
  expect(customers[0]!.remark).toBe('"data:image/');
  expect(await app.listFolder(app.KEPT_FILES_FOLDER)).toHaveLength(4);
}

it('moves pictures from the customer list into files, even if the app ends midway', async () => {
  let isWhole = false;
  for (let touch = 1; !isWhole; touch++) {
    for (const isBefore of [true, false]) {
      app.storedEntries.set('local_customers', JSON.stringify(OLDER));
      await restart();
      await endAppAtStorageAccess(touch, isBefore, async () => {
        await app.getLocalCustomers();
        isWhole = true;
      });
      await start();
      await app.getLocalCustomers();
      await start();
      await expectFiles();
    }
  }
});

it('stores pictures from a backup as files, not in the customer list', async () => {
  await app.saveLocalCustomers(OLDER as never);
  await expectFiles();
});

it.each(['write', 'set'])(
  'keeps pictures in the list and leaves no partial files when storage fails: %s',
  async (fails) => {
    const text = JSON.stringify(OLDER);
    app.storedEntries.set('local_customers', text);
    await restart();
    if (fails === 'set') app.keyValueFaults.fail = (operation) => operation === 'set';
    else app.fileFaults.fail = (operation) => operation === 'write';
    const read = async () => (await app.readLocalCustomersRaw()).map(({ site_photos }) => site_photos);
    expect(await read()).toEqual(OLDER.map(({ site_photos }) => site_photos));
    expect(await app.listFolder(app.KEPT_FILES_FOLDER)).toEqual([]);
    app.keyValueFaults.fail = app.fileFaults.fail = null;
    await start();
    await expectFiles();
  },
);

it('finds every picture however the stored text is split into pieces', async () => {
  const text = JSON.stringify(OLDER);
  for (const length of [1, 7, 40, 100]) {
    const pictures = new app.PictureExtractor();
    let whole = '';
    for (let at = 0; at < text.length; at += length)
      whole += await pictures.take(text.slice(at, at + length));
    whole += pictures.rest();
    expect([whole.includes('base64'), pictures.count]).toEqual([false, 4]);
    expect(JSON.parse(whole)).toMatchObject(OLDER.map(({ id, remark }) => ({ id, remark })));
  }
});
