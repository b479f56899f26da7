import type { Page } from '@playwright/test';

import { expect, test } from './fixtures';

type Point = [x: number, y: number];

/** Moves fingers over the page, each from its start to its end. */
async function drag(page: Page, ...fingers: [from: Point, to: Point][]) {
  const hand = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', way: number) => {
    const points = fingers.map(([[x, y], [toX, toY]], id) => ({
      id,
      x: x + (toX - x) * way,
      y: y + (toY - y) * way,
    }));
    return hand.send('Input.dispatchTouchEvent', { type, touchPoints: type === 'touchEnd' ? [] : points });
  };
  await touch('touchStart', 0);
  for (let step = 1; step <= 8; step++) await touch('touchMove', step / 8);
  await touch('touchEnd', 1);
}
const spread = (page: Page) =>
  drag(
    page,
    [
      [206, 400],
      [206, 300],
    ],
    [
      [206, 450],
      [206, 550],
    ],
  );
const swipe = (page: Page, from: number, to: number) =>
  drag(page, [
    [from, 450],
    [to, 450],
  ]);

async function doubleTap(page: Page) {
  await page.touchscreen.tap(206, 450);
  await page.touchscreen.tap(210, 450);
}

test.beforeEach(async ({ page, openApp }) => {
  await openApp({ at: '/dev-gallery' });
  await page.getByRole('tab', { name: '图片' }).tap();
});

test('a photo is pinched larger, tapped back, and left by the back button', async ({ page, shot }) => {
  await page.getByRole('button', { name: '照片', exact: true }).tap();
  const whole = page.getByText('双指捏合放大 · 双击还原');
  await expect(whole).toBeVisible();
  await spread(page);
  await expect(page.getByText('双击还原 · 双指可继续缩放')).toBeVisible();
  await shot('photo-zoomed');
  await doubleTap(page);
  await expect(whole).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(whole).toHaveCount(0);
});

test('photos are swiped through, but not while one is zoomed', async ({ page, shot }) => {
  /** The pager has come to rest on the photo with this title. */
  const rests = (title: string) =>
    expect(async () => {
      const photo = page.locator(`[role=dialog] img[src*="${encodeURIComponent(`${title}</text>`)}"]`);
      expect(Math.round((await photo.boundingBox())!.x)).toBe(0);
    }).toPass();

  await page.getByRole('button', { name: '翻页' }).tap();
  await rests('电表');
  await swipe(page, 350, 60);
  await rests('合同');
  await spread(page);
  await swipe(page, 60, 350);
  await shot('photo-pager');
  await doubleTap(page);
  await rests('合同');
  await swipe(page, 60, 350);
  await rests('电表');
  await page.getByRole('button', { name: '分享' }).tap();
  await expect(page.getByText('分享 2')).toBeVisible();
});
