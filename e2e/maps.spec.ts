import type { Page } from '@playwright/test';

import { people } from '../server/company/seed/people';
import { expect, expectMessage, field, fillInCustomer, pdf, pickFiles, test } from './fixtures';

/** The phone's position in the coordinate system of the maps. */
const HERE = { lat: 39.4702, lng: 75.9921 };
const OFFLINE = { edition: 'offline', signedInAs: '13800138000' } as const;
const NASTY = `</script><b>"'\\%`;

test.use({ geolocation: { latitude: 39.47, longitude: 75.989 }, permissions: ['geolocation'] });

const customer = (id: number, name: string, north: number, more = {}) => ({
  id: `local_${id}`,
  shop_sign_name: name,
  status: '待跟进',
  phone: `1390000100${id}`,
  address: `喀什市解放北路${id}号`,
  latitude: HERE.lat + north,
  longitude: HERE.lng + id / 500,
  ...more,
});

const tap = (page: Page, name: string | RegExp) =>
  page
    .getByRole('button', { name, exact: typeof name === 'string' })
    .last()
    .tap();
const mapOf = (page: Page) => page.frameLocator('iframe');
const sheetOf = (page: Page) => page.getByRole('dialog').last();
const links = (page: Page) =>
  page.evaluate<string[]>('[...__device.linking.refused, ...__device.linking.opened]');

/** Reads the centre from the simulated map library. */
const centreOf = (page: Page) =>
  mapOf(page)
    .locator('#container')
    .evaluate((element) => ({
      ...(element as unknown as { map: { getCenter(): typeof HERE } }).map.getCenter(),
    }));

async function drag(page: Page, from: { x: number; y: number }, xDistance: number, yDistance: number) {
  const devtools = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', share: number) =>
    devtools.send('Input.dispatchTouchEvent', {
      type,
      touchPoints:
        type === 'touchEnd' ? [] : [{ x: from.x + xDistance * share, y: from.y + yDistance * share }],
    });
  await touch('touchStart', 0);
  for (const share of [0.25, 0.5, 0.75, 1]) await touch('touchMove', share);
  await touch('touchEnd', 1);
}

test('picks a place by dragging and by search, and shows the customer there on the map', async ({
  page,
  openApp,
  outside,
  shot,
}) => {
  await openApp({ ...OFFLINE, at: '/customer-create' });
  await fillInCustomer(page, '昆仑饭店');
  outside.faults.refuse(/GET \/maps$/);
  await tap(page, '地图选点');
  await expect(page.getByRole('alert')).toContainText('地图加载失败');
  await shot('maps-picker-failed');
  outside.faults.clear();
  await tap(page, '重试');
  const line = mapOf(page).locator('#address');
  await expect(line).toHaveText(/^喀什市.+号$/);
  const first = await line.innerText();
  await shot('maps-picker');

  // The user confirms before the new point's address has loaded: the point counts, not the old address.
  const release = outside.faults.hold('GET /maps/regeo');
  await drag(page, { x: 200, y: 400 }, -120, 90);
  await expect(line).toHaveText('正在获取地址...');
  await tap(page, '确定');
  await expect(field(page, '详细地址')).toHaveValue(/喀什市.+号$/);
  expect(await field(page, '详细地址').inputValue()).not.toContain(first);
  release();

  await tap(page, '地图选点');
  await expect(line).toHaveText(/号$/);
  await mapOf(page).getByPlaceholder('搜索地点...').fill('喀什市解放路超市对面');
  await mapOf(page).getByRole('button', { name: '搜索' }).tap();
  await expect(line).toHaveText('共 1 条结果，点击选择');
  await shot('maps-picker-search');
  await mapOf(page)
    .getByRole('button', { name: /超市对面/ })
    .tap();
  await expect(page.getByText('喀什市解放路超市对面')).toBeVisible();
  const picked = await centreOf(page);
  await tap(page, '使用地图选中的位置');
  await expect(field(page, '详细地址')).toHaveValue('喀什市解放路超市对面');
  await field(page, '详细地址').press('End');
  await field(page, '详细地址').pressSequentially('2楼');
  await tap(page, '保存');
  await expect(page.getByText(/成功|已保存/).first()).toBeVisible();

  await page.goto('/customer-map');
  await expect(mapOf(page).locator('.tag')).toHaveText(['昆仑饭店']);
  await page.getByRole('searchbox').fill('昆仑');
  await tap(page, '昆仑饭店');
  await expect
    .poll(() => centreOf(page))
    .toEqual({ lat: expect.closeTo(picked.lat, 5), lng: expect.closeTo(picked.lng, 5) });
});

test('the customer map shows names as plain text, redraws only changes and keeps its view', async ({
  page,
  openApp,
  shot,
}) => {
  const customers = [
    customer(1, NASTY, 0.004),
    customer(2, '喀什古城大酒店', -0.004, { status: '我方已签约' }),
    customer(3, '远方砖厂', 0.2),
  ];
  await openApp({ ...OFFLINE, customers, at: '/customer-map' });
  const tags = mapOf(page).locator('.tag');
  await expect(page.getByText('地图共 2 个客户')).toBeVisible();
  await expect(tags).toHaveText(['</scri...', '喀什古城大酒...']);
  await expect(mapOf(page).locator('.user')).toBeVisible();
  await tags.first().tap();
  await expect(sheetOf(page).getByRole('heading')).toHaveText(NASTY);
  await page.keyboard.press('Escape');
  await expect(sheetOf(page)).toHaveCount(0);

  const untouched = await tags.first().elementHandle();
  await page.getByRole('searchbox').fill('砖厂');
  await tap(page, '远方砖厂');
  await expect(mapOf(page).locator('.tag.selected')).toHaveText(['远方砖厂']);
  await tap(page, '关闭');
  await tap(page, '清除');
  await expect(tags).toHaveCount(2);
  expect((await centreOf(page)).lat).toBeCloseTo(HERE.lat + 0.2, 5);
  expect(await untouched!.evaluate((tag) => tag.isConnected)).toBe(true);

  // The screen ignores messages that don't come from the map's frame.
  await page.evaluate(() => postMessage('{"type":"markerClick","customerId":"local_1"}', '*'));
  await tap(page, '定位');
  await expect.poll(async () => (await centreOf(page)).lat).toBeCloseTo(HERE.lat, 3);
  await expect(page.getByRole('dialog')).toHaveCount(0);
  await mapOf(page).getByTitle('切换卫星图').tap();
  await expect(mapOf(page).locator('.amap-satellite')).toBeAttached();
  await shot('maps-satellite');

  await page.evaluate('__device.webView.endProcess()');
  await tap(page, '重试');
  await expect(tags).toHaveCount(2);
});

test("today's route numbers stops on the map as in the list, and starts navigation", async ({
  page,
  openApp,
  shot,
}) => {
  const customers = [
    customer(1, '远的', 0.02),
    customer(2, '没位置', 0, { latitude: null, longitude: null }),
    customer(3, NASTY, 0.005),
    customer(4, '后加的', -0.01),
  ];
  await openApp({ ...OFFLINE, customers, at: '/today-route?customerIds=local_1,local_2,local_3' });
  await expect(page.getByRole('listitem').first()).toContainText('距您');
  await tap(page, '添加');
  await page.getByRole('checkbox', { name: '后加的' }).tap();
  await shot('maps-today-add');
  await tap(page, '添加 (1)');
  await expect(mapOf(page).locator('.stop')).toHaveText([`1${NASTY}`, '2远的', '4后加的']);
  await expect(page.getByText('1 个无坐标，无法规划')).toBeVisible();

  await mapOf(page).locator('.stop').first().tap();
  await expect(mapOf(page).locator('.bubble b')).toHaveText(`1. ${NASTY}`);
  await shot('maps-today');
  await page.evaluate("__device.linking.install('androidamap')");
  await mapOf(page).getByRole('button', { name: '导航到此' }).tap();
  await expect.poll(async () => (await links(page)).map(decodeURIComponent).join()).toContain(NASTY);
});

test('enters and imports an ad-hoc list, locates its customers and measures distances', async ({
  page,
  openApp,
  company,
  shot,
}) => {
  await openApp({ signedInAs: people.wangLei, at: '/network/temp-customer-route' });
  await expect(mapOf(page).locator('#tip')).toHaveText('客户路线图 · 共 3/4 个已定位');
  await tap(page, '录入名单');
  await field(page, '名单').fill(`${NASTY}|疏附县|1号\n喀什市人民法院`);
  await shot('maps-adhoc-entry');
  await tap(page, '保存并定位');
  await expect(page.getByText('1 条已定位，1 条未找到')).toBeVisible();
  await expect(mapOf(page).locator('.name').filter({ hasText: NASTY })).toBeVisible();

  await pickFiles(page, '导入表格', pdf('名单.pdf'));
  await expectMessage(page, '导入失败');
  const csv = Buffer.from('\uFEFF客户地址,客户名称\n伽师县团结路,伽师瓜厂\n,示例公司');
  await pickFiles(page, '导入表格', { name: '名单.csv', mimeType: 'text/csv', buffer: csv });
  await expect(page.getByText('5/6 已定位 · 1 条待解析')).toBeVisible();
  expect(company.requests.filter(({ path }) => path.endsWith('/batch'))).toHaveLength(2);

  await tap(page, '计算距离');
  await expect(page.getByText('已算 4 段距离')).toBeVisible();
  await mapOf(page).locator('.amap-pin').last().tap();
  await expect(mapOf(page).locator('.bubble')).toHaveText('伽师瓜厂伽师县团结路');
  await shot('maps-adhoc');
  await tap(page, '名单列表');
  await expect(sheetOf(page).getByText('→ 下一段：')).toHaveCount(4);
  await shot('maps-adhoc-list');
  await tap(page, '删除喀什市人民法院');
  await tap(page, '删除');
  await expect(page.getByText('名单列表（5）')).toBeVisible();
  await expect(page.getByText('→ 下一段：')).toHaveCount(0);
});

test('reports a map that loads too slowly, and still shows it when it arrives', async ({
  page,
  openApp,
  outside,
  shot,
}) => {
  await page.clock.install();
  const release = outside.faults.hold(/GET \/maps$/);
  await openApp({ ...OFFLINE, customers: [customer(1, '昆仑饭店', 0)], at: '/customer-map' });
  await expect(page.getByText('地图加载中...')).toBeVisible();
  const asked = () => outside.requests.filter(({ path }) => path === '/maps').length;
  await page.clock.runFor(21_000);
  await expect(page.getByRole('alert')).toContainText('地图加载失败');
  await shot('maps-late');
  const before = asked();
  await tap(page, '重试');
  await expect.poll(asked).toBe(before + 1);
  await page.clock.runFor(21_000);
  await expect(page.getByRole('alert')).toContainText('地图加载失败');
  release();
  await expect(mapOf(page).locator('.tag')).toHaveText(['昆仑饭店']);
  await expect(page.getByRole('alert')).toHaveCount(0);
});
