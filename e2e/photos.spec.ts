import fs from 'node:fs/promises';

import type { Page } from '@playwright/test';

import { people } from '../server/company/seed/people';
import { expect, expectMessage, press, pressLong, test } from './fixtures';

test.use({ permissions: ['camera', 'geolocation'], geolocation: { latitude: 39.4704, longitude: 75.9891 } });

/** Notes every track that the camera hands out. */
function watchCamera() {
  const tracks: MediaStreamTrack[] = [];
  const open = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
  navigator.mediaDevices.getUserMedia = async (wishes) => {
    const stream = await open(wishes);
    tracks.push(...stream.getTracks());
    return stream;
  };
  Object.assign(globalThis, {
    openStreams: () => tracks.filter(({ readyState }) => readyState === 'live').length,
  });
}
const openStreams = (page: Page) => expect.poll(() => page.evaluate('openStreams()'));

/** Takes a photo and returns its file, which the preview shares automatically. */
async function takePhoto(page: Page): Promise<Buffer> {
  await expect(page.getByText(/^详细地址: /)).toBeVisible();
  const shared = page.waitForEvent('download');
  await press(page, '快门');
  return fs.readFile(await (await shared).path());
}

/** Checks a photo's content. The simulated camera's picture is green; white pixels are the watermark. */
const looksOf = (page: Page, jpeg: Buffer) =>
  page.evaluate(async (base64) => {
    const picture = await createImageBitmap(await (await fetch(`data:image/jpeg;base64,${base64}`)).blob());
    const context = new OffscreenCanvas(picture.width, picture.height).getContext('2d')!;
    context.drawImage(picture, 0, 0);
    const [red, green] = context.getImageData(20, 300, 1, 1).data;
    const band = context.getImageData(0, 1200, 1080, 240).data;
    const white = band.filter((value, index) => index % 4 === 0 && value > 200).length;
    return { size: [picture.width, picture.height], hasPicture: green! > red! + 50, hasText: white > 2000 };
  }, jpeg.toString('base64'));

test('opens the camera automatically, watermarks the photo and releases the camera afterwards', async ({
  page,
  openApp,
}) => {
  await page.addInitScript(watchCamera);
  await openApp({ edition: 'offline', signedInAs: people.wangLei, entries: { camera_auto_open: 'true' } });
  expect(await looksOf(page, await takePhoto(page))).toEqual({
    size: [1080, 1440],
    hasPicture: true,
    hasText: true,
  });
  await openStreams(page).toBe(0);

  await press(page, '继续拍照');
  await press(page, '切换镜头');
  await openStreams(page).toBe(1);
  await press(page, '跳过');
  await expect(page.locator('video')).toHaveCount(0);
  await openStreams(page).toBe(0);
});

test('one step back leaves the camera, however many photos were taken', async ({ page, openApp }) => {
  await openApp({ edition: 'offline', signedInAs: people.wangLei });
  await press(page, '拍照');
  for (const next of ['继续拍照', '继续拍照', '查看记录']) {
    await takePhoto(page);
    await press(page, next);
  }
  await expect(page.getByRole('button', { name: '查看照片' })).toHaveCount(3);
  await press(page, '拍照');
  await takePhoto(page);
  await press(page, '查看记录');
  await expect(page.getByRole('button', { name: '查看照片' })).toHaveCount(4);
  await press(page, '返回');
  await expect(page.getByRole('tab').first()).toBeVisible();
});

test('uploads a refused photo on manual retry, then shares it from the backend', async ({
  page,
  openApp,
  company,
}) => {
  company.faults.answer('POST /api/v1/upload/image', 500, { msg: '磁盘已满' });
  await openApp({ signedInAs: people.wangLei, at: '/camera' });
  const taken = await takePhoto(page);
  await press(page, '查看记录');
  await press(page, /有 1 张照片上传失败/);
  await expect(page.getByText('失败原因：磁盘已满')).toBeVisible();
  company.faults.clear();
  await press(page, '全部补传');
  await expectMessage(page, '已成功上传');
  await press(page, '返回');
  await expect(page.getByText('上传失败')).toHaveCount(0);

  await page.getByRole('searchbox').fill('文化路');
  await pressLong(page.getByRole('button', { name: '查看照片' }).first());
  const shared = page.waitForEvent('download');
  await press(page, '分享到...');
  expect((await fs.readFile(await (await shared).path())).equals(taken)).toBe(true);
});
