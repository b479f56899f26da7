import type { Page } from '@playwright/test';

import { expect, test } from './fixtures';

const BUILD_MS = 300_000;

// Runs the tests one after another, so that the gallery is only built once.
test.describe.configure({ mode: 'default' });
const builds = () => import('../scripts/lib/builds.mjs');
test.beforeAll(async () => {
  test.setTimeout(BUILD_MS);
  await (await builds()).ensureGalleryBuild();
});
test.use({ build: async ({}, provide) => provide((await builds()).galleryFolder) });
test.beforeEach(({ openApp }) => openApp({ at: '/dev-gallery' }));

/** Opens a page of the gallery, which shows every picker as used in forms and filter bars. */
async function openSamples(page: Page, name: string) {
  await page.getByRole('tab', { name }).tap();
}

test.describe('pickers', () => {
  const showKeyboard = (page: Page) => page.evaluate(() => globalThis.__device.keyboard.show(300));
  const hideKeyboard = (page: Page) => page.evaluate(() => globalThis.__device.keyboard.hide());
  const KEYBOARD_TOP = 915 - 300;

  const option = (page: Page, name: string) => page.getByRole('radio', { name, exact: true });

  test('a dropdown shows its choice, and its search results stay above the keyboard', async ({
    page,
    shot,
  }) => {
    await openSamples(page, '选择');
    const filter = page.getByRole('button', { name: '全部状态', exact: true });
    await filter.tap();
    // The list fades in.
    await page.waitForTimeout(200);
    await shot('dropdown');
    await page.keyboard.press('Escape');
    await expect(option(page, '有意向')).toHaveCount(0);
    await filter.tap();
    await option(page, '有意向').tap();
    await expect(page.getByRole('button', { name: '有意向', exact: true })).toBeVisible();

    await page.getByRole('button', { name: '负责人 请选择' }).tap();
    await expect(page.getByPlaceholder('搜索姓名')).toBeFocused();
    await showKeyboard(page);
    await page.keyboard.type('王');
    await expect(option(page, '李磊1')).toHaveCount(0);
    const first = option(page, '王磊0');
    await expect.poll(async () => (await first.boundingBox())!.y).toBeLessThan(KEYBOARD_TOP - 44);
    await shot('dropdown-search');
    await page.keyboard.type('某');
    await expect(page.getByText('没有匹配的选项')).toBeVisible();
    await page.getByRole('button', { name: '清空' }).tap();
    await first.tap();
    await hideKeyboard(page);
    await expect(page.getByRole('button', { name: '负责人 王磊0' })).toBeVisible();
  });

  test("a date range asks for the start, then for an end that isn't earlier", async ({ page, shot }) => {
    await openSamples(page, '选择');
    await page.getByRole('button', { name: /^时间范围/ }).tap();
    const field = page.getByLabel('日期', { exact: true });
    const confirm = page.getByRole('button', { name: '确定' });
    await field.fill('2026-03-05');
    await shot('date');
    await confirm.tap();
    await expect(field).toHaveValue('2026-03-05');
    await expect(field).toHaveAttribute('min', '2026-03-05');
    await field.fill('2026-03-09');
    await confirm.tap();
    await expect(page.getByRole('button', { name: '时间范围 3月5日 至 3月9日' })).toBeVisible();
    await page.getByRole('button', { name: /^时间范围/ }).tap();
    await page.keyboard.press('Escape');
    await expect(field).toHaveCount(0);
    await expect(page.getByRole('button', { name: '时间范围 3月5日 至 3月9日' })).toBeVisible();
  });

  test('a region is picked from the list or typed, and frequently chosen ones come first', async ({
    page,
    shot,
  }) => {
    await openSamples(page, '业务');
    const field = page.getByRole('button', { name: /^所属地区/ });
    const confirm = page.getByRole('button', { name: '确定' });
    await field.tap();
    await expect(option(page, '莎车县')).toBeChecked();
    await option(page, '乌鲁木齐市').tap();
    await option(page, '天山区').tap();
    await shot('region');
    await confirm.tap();
    await expect(field).toHaveAccessibleName('所属地区 乌鲁木齐市天山区');

    await field.tap();
    await expect(page.getByRole('radio').first()).toHaveAccessibleName('乌鲁木齐市');
    await page.getByRole('button', { name: '只选地区' }).tap();
    await expect(field).toHaveAccessibleName('所属地区 乌鲁木齐市');

    await field.tap();
    await option(page, '自定义').tap();
    await showKeyboard(page);
    await confirm.tap();
    await page.getByPlaceholder('请输入地区名称').fill(' 克州 ');
    await shot('region-typed');
    await page.getByRole('button', { name: '使用「克州」' }).tap();
    await expect(field).toHaveAccessibleName('所属地区 克州');
  });

  test('quick notes fill the field, keep custom templates and promote frequent ones', async ({
    page,
    shot,
  }) => {
    await openSamples(page, '业务');
    const note = page.getByPlaceholder('说说这次拜访');
    await page.getByRole('button', { name: '添加自定义模板' }).tap();
    await showKeyboard(page);
    const field = page.getByPlaceholder('输入备注内容');
    await field.fill(' 已签约 ');
    await field.press('Enter');
    await expect(page.getByText('该模板已存在')).toBeVisible();
    await page.getByRole('button', { name: '确定' }).tap();
    await field.fill('老板出差，下周一回来');
    await shot('quick-note-new');
    await field.press('Enter');
    await hideKeyboard(page);
    await expect(field).toHaveCount(0);

    const own = page.getByRole('button', { name: '老板出差，下周一回来', exact: true });
    for (let times = 1; times <= 5; times++) {
      await own.last().tap();
      await expect(note).toHaveValue(Array(times).fill('老板出差，下周一回来').join('\n'));
      // A double tap would count once.
      await page.waitForTimeout(150);
    }
    await expect(page.getByText('常用备注')).toBeVisible();
    await expect(own).toHaveCount(2);
    await shot('quick-notes');
    await page.getByRole('button', { name: '移除老板出差，下周一回来' }).first().tap();
    await expect(page.getByText('常用备注')).toHaveCount(0);
    await page.reload();
    await openSamples(page, '业务');
    await expect(own).toHaveCount(1);
  });
});

test.describe('viewers', () => {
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

  test.beforeEach(({ page }) => openSamples(page, '图片'));

  test('a photo zooms by pinch, resets by double tap and closes with the back button', async ({
    page,
    shot,
  }) => {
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

  test('photos are changed by swiping, but not while zoomed in', async ({ page, shot }) => {
    /** Waits until the pager has stopped at the photo with this title. */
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
});
