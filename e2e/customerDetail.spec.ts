import type { Page } from '@playwright/test';

import { customerId } from '../server/company/seed/customers';
import { people } from '../server/company/seed/people';
import { expect, expectMessage, pdf, pickFiles, picture, press, pressLong, test } from './fixtures';

const contract = pdf('购售电合同（2027 年度，含补充协议）.pdf');

const holdPhoto = (page: Page, name: string) => pressLong(page.getByRole('img', { name }).first());

/** A customer of the offline edition with long texts in every field that allows them. */
const onPhone = {
  id: 'local_1',
  shop_sign_name: '喀什地区莎车县丝路国际商贸物流园（一期）综合服务中心',
  company_name: '新疆丝路国际商贸物流园综合服务管理有限责任公司莎车分公司',
  contact_name: '吐尔逊·卡德尔',
  phone: '13800138000',
  department: '采购部',
  address: '喀什地区莎车县城南教育园区迎宾大道与友谊路交叉口向东三百米路北',
  latitude: 38.41,
  longitude: 77.24,
  status: '有意向',
  business_type: '商贸企业',
  follow_up_date: '2027-03-05',
  follow_up_time: '10:30',
  createdAt: '2026-03-01T04:00:00.000Z',
};

const editions = [
  { edition: 'network', signedInAs: people.wangLei, id: customerId(3), name: '昆仑商贸行' },
  { edition: 'offline', signedInAs: '13800138000', id: onPhone.id, name: onPhone.shop_sign_name },
] as const;

for (const { edition, signedInAs, id, name } of editions) {
  test(`${edition}: adds and deletes photos, and adds a bill and a contract`, async ({
    page,
    openApp,
    shot,
  }) => {
    await openApp({
      edition,
      signedInAs,
      customers: [onPhone],
      at: `/customer-detail?id=${id}`,
    });
    await expect(page.getByRole('heading', { name })).toBeVisible();
    await shot(`customer-detail-${edition}`);

    const photos = page.getByRole('img', { name: /^照片-/ });
    const add = page.getByRole('button', { name: '添加' });
    await pickFiles(page, add.first(), picture('a.png'), picture('b.png'));
    await expectMessage(page, '已添加 2 张照片');
    await expect(photos).toHaveCount(2);
    await photos.first().tap();
    await expect(page.getByRole('button', { name: '保存到相册' })).toBeVisible();
    await shot(`customer-photo-${edition}`);
    await page.keyboard.press('Escape');
    await holdPhoto(page, '照片-1');
    await press(page, '删除');
    await expect(photos).toHaveCount(1);

    await add.nth(1).tap();
    await shot(`customer-file-sheet-${edition}`);
    await pickFiles(page, '从相册选择图片', picture('bill.png'));
    await expectMessage(page, '添加成功');
    await add.nth(2).tap();
    await pickFiles(page, '选择PDF文件', contract);
    await expectMessage(page, '添加成功');
    await shot(`customer-files-${edition}`);
    await press(page, contract.name);
    await expect(page.getByText('PDF 文件')).toBeVisible();
    await shot(`customer-contract-${edition}`);
    await press(page, '打开 PDF');
    await expect.poll(() => page.evaluate(() => globalThis.__device.share.shared.length)).toBe(1);
    await page.keyboard.press('Escape');

    await page.reload();
    await expect(photos).toHaveCount(1);
    await expect(page.getByText(contract.name)).toBeVisible();
  });
}

test('calls a customer, starts navigation, and adds and deletes the calendar event', async ({
  page,
  openApp,
  shot,
}) => {
  await openApp({
    edition: 'offline',
    signedInAs: '13800138000',
    customers: [onPhone],
    at: `/customer-detail?id=${onPhone.id}`,
  });
  await press(page, '拨打电话');
  await press(page, '导航');
  await expect
    .poll(() => page.evaluate(() => globalThis.__device.linking.opened))
    .toEqual(['tel:13800138000', expect.stringContaining('77.24,38.41')]);
  await press(page, '复制地址');
  await expectMessage(page, '已复制');

  await press(page, '同步到日历');
  await expectMessage(page, '已同步到系统日历');
  await expect(page.getByText('已同步', { exact: true })).toBeVisible();
  await shot('customer-calendar');
  await page.evaluate(() => globalThis.__device.calendar.fail('busy'));
  await press(page, '删除日历事件');
  await expectMessage(page, '删除日历事件失败，请重试');
  await page.evaluate(() => globalThis.__device.calendar.fail(null));
  await press(page, '删除日历事件');
  await expectMessage(page, '已删除日历事件');
  expect(await page.evaluate(() => globalThis.__device.calendar.events())).toEqual([]);
});

test('offers no call or visit for a customer out of scope, and reports an unknown customer', async ({
  page,
  openApp,
  shot,
}) => {
  const at = `/customer-detail?id=${customerId(1)}`;
  await openApp({ signedInAs: people.wangLei, at: `${at}&fromMap=1&restricted=1` });
  await expect(page.getByText('该客户不在你的可见范围')).toBeVisible();
  await expect(page.getByRole('button', { name: /^(拨打电话|导航|拜访)$/ })).toHaveCount(0);
  await expect(page.getByRole('button', { name: '编辑' })).toBeVisible();
  await shot('customer-restricted');
  await page.goto('/customer-detail?id=unknown');
  await expect(page.getByText('客户不存在')).toBeVisible();
});
