/** One salesperson uses the offline edition on two phones and merges their data with backups. */
import fs from 'node:fs/promises';

import type { Page } from '@playwright/test';

import { png } from '../server/shared/png';
import { expect, expectMessage, field, openAppIn, pickFiles, press, test } from './fixtures';

const customer = {
  id: 'local_1',
  shop_sign_name: '昆仑商贸行',
  contact_name: '刘洋',
  phone: '13800138000',
  address: '喀什市人民东路 12 号',
  latitude: 39.47,
  longitude: 75.99,
  status: '有意向',
  route: '喀什市',
  remark: '老客户',
  business_type: '商贸企业',
  visit_type: '实地拜访',
  monthly_volume: 12,
  createdAt: '2026-03-01T04:00:00.000Z',
  updatedAt: '2026-03-01T04:00:00.000Z',
};
const DETAIL = `/customer-detail?id=${customer.id}`;

const pictureOf = (name: string, red: number) => ({
  name,
  mimeType: 'image/png',
  buffer: png(60, 40, () => [red, 120, 90, 255]),
});
const photos = (page: Page) => page.getByRole('img', { name: /^照片-/ });

async function backUp(page: Page) {
  await page.goto('/wifi-sync');
  const download = page.waitForEvent('download');
  await press(page, '导出ZIP（含照片）');
  const file = await download;
  await expect(page.getByText('备份文件已保存到手机')).toBeVisible();
  const buffer = await fs.readFile(await file.path());
  return { name: file.suggestedFilename(), mimeType: 'application/zip', buffer };
}

async function merge(page: Page, backup: Awaited<ReturnType<typeof backUp>>) {
  await page.goto('/wifi-sync');
  await pickFiles(page, '导入ZIP（含照片）', backup);
  await press(page, /^智能模式/);
  await expectMessage(page, '导入成功');
}

async function addPhoto(page: Page, name: string, red: number) {
  await pickFiles(page, page.getByRole('button', { name: '添加' }).first(), pictureOf(name, red));
  await expectMessage(page, '已添加 1 张照片');
}

test("two offline phones show the same customer after merging each other's backups", async ({
  page: first,
  browser,
  company,
  shot,
}) => {
  test.setTimeout(120_000);
  const state = { edition: 'offline', signedInAs: '13800138000', at: DETAIL } as const;
  await openAppIn(first, company, { ...state, customers: [customer] });
  await addPhoto(first, 'door.png', 10);

  const second = await browser.newPage();
  await openAppIn(second, company, state);
  await merge(second, await backUp(first));

  await second.goto(DETAIL);
  await addPhoto(second, 'meter.png', 100);
  await press(second, '编辑');
  await field(second, '手机号码').fill('13700137000');
  await press(second, '后天');
  await press(second, '保存');
  await expectMessage(second, '客户已保存');

  await first.goto(DETAIL);
  await addPhoto(first, 'kitchen.png', 200);
  await press(first, '拜访');
  await press(first, '明天');
  await first.getByPlaceholder(/^请输入拜访内容/).fill('看了配电房');
  await press(first, '拍照或从相册选择');
  await pickFiles(first, '从相册选择', pictureOf('visit.png', 250));
  await press(first, '保存');
  await expect(first.getByRole('article')).toContainText('看了配电房');

  const [ofFirst, ofSecond] = [await backUp(first), await backUp(second)];
  await merge(first, ofSecond);
  await merge(second, ofFirst);
  for (const page of [first, second]) {
    await page.goto(DETAIL);
    await expect(page.getByText('13700137000').first()).toBeVisible();
    await expect(photos(page)).toHaveCount(3);
    await expect(page.getByRole('article')).toHaveText([/实地拜访.*看了配电房/]);
  }
  await shot('two-phones');
  await second.close();
});
