import { expect } from '@playwright/test';
import { it } from 'vitest';

import { setAutoShare } from '@/features/photos/photoSwitches';
import { saveLocalCustomers } from '@/records/customers';
import { type PhotoRecord, savePhotoRecords } from '@/records/photos';

import { type App, openApp, signInOffline, SLOWER } from './app';
import { type Figure, printFigures } from './figures';
import { COUNTIES, customers } from './samples';

/** The photo screens of the built app in Chromium, offline, with the pictures and customers of some years. */

const PHOTOS = 500;
const CUSTOMERS = 5000;
const IN_A_ROW = 30;
/** Only the last photos are measured, when all earlier camera screens are still open beneath. */
const MEASURED = 5;

/** Returns a photo record. Half of them are from today, the others from yesterday. */
function photo(index: number): PhotoRecord {
  const time = new Date(Date.now() - (index < PHOTOS / 2 ? 0 : 86_400_000) - index).toISOString();
  const photoUri = `file:///documents/photos/photo_${index}.jpg`;
  const address = `${COUNTIES[index % COUNTIES.length]}解放北路 ${index} 号`;
  return {
    id: `photo_${index}`,
    photoUri,
    timestamp: time,
    createdAt: time,
    latitude: 39.47,
    longitude: 75.99,
    address,
  };
}

/** Runs in the page. Creates pictures with the size and level of detail of camera photos. */
async function writePictures(count: number) {
  const canvas = new OffscreenCanvas(1080, 1440);
  const context = canvas.getContext('2d')!;
  for (let spot = 0; spot < 20_000; spot++) {
    context.fillStyle = `hsl(${spot % 360} 40% ${30 + (spot % 50)}%)`;
    context.fillRect(Math.random() * 1080, Math.random() * 1440, 14, 14);
  }
  const jpeg = await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.75 });
  let folder = await navigator.storage.getDirectory();
  for (const name of ['files', 'documents', 'photos'])
    folder = await folder.getDirectoryHandle(name, { create: true });
  for (let index = 0; index < count; index++) {
    const file = await (await folder.getFileHandle(`photo_${index}.jpg`, { create: true })).createWritable();
    await file.write(jpeg);
    await file.close();
  }
}

/** Runs in the page. Records when the photo records were first read. */
function noteRecordsRead() {
  const { get } = IDBObjectStore.prototype;
  IDBObjectStore.prototype.get = function (key) {
    const request = get.call(this, key);
    const note = () => ((globalThis as { recordsReadAt?: number }).recordsReadAt ??= performance.now());
    if (key === 'photo_records') request.addEventListener('success', note);
    return request;
  };
}

async function phoneWithPhotos(): Promise<App> {
  await signInOffline();
  await setAutoShare(false);
  await saveLocalCustomers(customers(CUSTOMERS));
  await savePhotoRecords(Array.from({ length: PHOTOS }, (_, index) => photo(index)));
  const app = await openApp();
  await app.page.context().grantPermissions(['camera', 'geolocation']);
  await app.page.context().setGeolocation({ latitude: 39.47, longitude: 75.99 });
  await app.page.evaluate(writePictures, PHOTOS);
  return app;
}

const shows = (text: string) => `document.body.textContent.includes('${text}')`;
const buttonOf =
  ({ page }: App) =>
  (name: string) =>
    page.getByRole('button', { name, exact: true }).last();

it('camera', async () => {
  const app = await phoneWithPhotos();
  const button = buttonOf(app);
  await app.start('/camera', button('快门'));
  const shots: number[] = [];
  for (let shot = 0; shot < IN_A_ROW; shot++) {
    const isMeasured = shot >= IN_A_ROW - MEASURED;
    await app.slowDown(isMeasured ? SLOWER : 1);
    if (isMeasured) shots.push(await app.until(shows('照片预览'), () => button('快门').tap()));
    else await button('快门').tap();
    await button('继续拍照').tap();
    await expect(app.page.getByText('照片预览')).toHaveCount(0, { timeout: 30_000 });
  }
  await expect(app.page.locator('video')).toHaveCount(1);
  printFigures(`Camera, ${IN_A_ROW} pictures in a row, processor ${SLOWER} times slower`, [
    { what: 'from the shutter to the preview', ms: shots, limit: 3000 },
  ]);
}, 600_000);

it('photo records', async () => {
  const app = await phoneWithPhotos();
  const { page } = app;
  const button = buttonOf(app);
  const figures: Figure[] = [];
  const add = (what: string, limit: number | undefined, ms: number | number[]) =>
    figures.push({ what, limit, ms });

  await app.start('/photo-preview', button('查看记录'));
  await page.evaluate(noteRecordsRead);
  add(
    'first rows, from the tap',
    undefined,
    await app.until(shows('北路 2 号'), () => button('查看记录').tap()),
  );
  add('  after the records are read', 500, await page.evaluate<number>('seen.shownAt - recordsReadAt'));

  const chips: number[] = [];
  for (let run = 0; run < 3; run++) {
    chips.push(await app.until(shows(`北路 ${PHOTOS / 2} 号`), () => button('昨天').tap()));
    chips.push(await app.until(shows('北路 0 号'), () => button('全部').tap()));
  }
  add('a chip, until its rows stand', 100, chips);

  const type = async (placeholder: string, text: string) => {
    const box = page.getByPlaceholder(placeholder);
    await box.focus();
    const keys: number[] = [];
    for (const [index, key] of [...text].entries()) {
      const typed = `document.activeElement.value === '${text.slice(0, index + 1)}'`;
      keys.push(await app.until(typed, () => page.keyboard.press(key)));
    }
    await box.fill('');
    await app.rest();
    return keys;
  };
  add('a key in the search', 100, await type('搜索地址...', '123'));
  add('longest task while scrolling', 50, await app.longestTaskWhileScrolling());

  const openPicker = async () => {
    const bind = page.getByRole('button', { name: '绑定客户' }).first();
    return app.until(shows('第 3 大酒店'), () => bind.tap());
  };
  add('the picker, from the tap, with reading the customers', undefined, await openPicker());
  add('a key in the picker', 100, await type('搜索客户名称或地址', '1234'));
  await button('关闭').tap();
  await app.rest();
  add('the picker, customers read before', 300, await openPicker());
  await button('关闭').tap();

  await button('选择').tap();
  await page.getByRole('checkbox', { name: '全选' }).tap();
  await button(`删除 (${PHOTOS})`).tap();
  await app.rest();
  add('deleting all', 3000, await app.until(shows('暂无拍照记录'), () => button('确定').tap()));
  printFigures(
    `Photo records, ${PHOTOS} photos, ${CUSTOMERS} customers, processor ${SLOWER} times slower`,
    figures,
  );
}, 600_000);
