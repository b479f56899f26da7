import { beforeEach, expect, it, vi } from 'vitest';

import { endApp, restartApp } from '@/core/testing';
import { readSitePhotoEntries, sitePhotoAddress, type SitePhotoEntry } from '@/records/base/sitePhotos';

const load = async () => ({
  ...(await import('@/core/session/connectionMode')),
  ...(await import('@/records/customers')),
  ...(await import('@/records/files/keptFiles')),
  ...(await import('@/records/files/sitePhotoChanges')),
  ...(await import('@/platform/fileSystem/index.node')),
  ...(await import('@/platform/keyValue/index.node')),
  ...(await import('./picturesInCustomers')),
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

const content = (text: string) => btoa(`\xff\xd8\xff\xe0${text}`);
const picture = (text: string) => `data:image/jpeg;base64,${content(text)}`;
/** As versions before have left them, in each of their forms. */
const FORMS = [
  [picture('a'), 'https://a.example/uploads/b.jpg'],
  JSON.stringify([picture('c')]),
  [{ uri: picture('d'), name: '后门' }, picture('a')],
];

it('site photos leave the list of customers for files of their own, wherever the app ends', async () => {
  let isWhole = false;
  for (let touch = 1; !isWhole; touch++) {
    for (const isBefore of [true, false]) {
      await start();
      await app.setAppMode('offline');
      const customers = FORMS.map((site_photos, at) => ({
        id: `local_${at}`,
        phone: '13800138000',
        site_photos,
      }));
      await app.saveLocalCustomers(customers as never);
      let isDone = false;
      await endApp(touch, isBefore, async () => {
        await app.movePicturesOutOfCustomers();
        isDone = true;
      });
      isWhole = isDone;
      await start();
      await app.movePicturesOutOfCustomers();
      await start();
      expect(app.storedEntries.get('local_customers')).not.toContain('data:');
      const lists = (await app.readLocalCustomersRaw()).map(({ site_photos }) =>
        readSitePhotoEntries(site_photos),
      );
      const [[a, web], [c], [d, again]] = lists as [SitePhotoEntry[], SitePhotoEntry[], SitePhotoEntry[]];
      expect([web, d]).toEqual([
        'https://a.example/uploads/b.jpg',
        { uri: expect.any(String), name: '后门' },
      ]);
      const files = [a, c, d, again].map((photo) => sitePhotoAddress(photo!));
      expect(await Promise.all(files.map(app.readBase64))).toEqual(['a', 'c', 'd', 'a'].map(content));
      expect(await app.listFolder(app.KEPT_FILES_FOLDER)).toHaveLength(3);
    }
  }
});

it('a photo that is deleted on a page which was open meanwhile is gone', async () => {
  await start();
  await app.setAppMode('offline');
  await app.saveLocalCustomers([{ id: 'local_0', site_photos: [picture('a'), picture('b')] }] as never);
  await app.movePicturesOutOfCustomers();
  const { site_photos } = await app.changeSitePhotos('local_0', { removed: [picture('a')] });
  const left = readSitePhotoEntries(site_photos).map(sitePhotoAddress);
  expect(await Promise.all(left.map(app.readBase64))).toEqual([content('b')]);
});
