import type { Page } from '@playwright/test';

import { customerId } from '../server/company/seed/customers';
import { people } from '../server/company/seed/people';
import { expect, expectMessage, pdf, pickFiles, picture, press, pressLong, test } from './fixtures';

const note = (page: Page) => page.getByPlaceholder(/^请输入拜访内容/);
const toast = (page: Page, text: string) =>
  expect(page.getByText(text, { exact: true }).first()).toBeVisible();
const visits = (page: Page) => page.getByRole('article');

/** Repeats the long press, since the page may still be reloading during the first one. */
const openActions = (page: Page, text: string) =>
  expect(async () => {
    await pressLong(visits(page).filter({ hasText: text }));
    await expect(page.getByRole('dialog', { name: '跟进记录操作' })).toBeVisible({ timeout: 1000 });
  }).toPass();

const onPhone = {
  id: 'local_1',
  shop_sign_name: '昆仑商贸行',
  contact_name: '刘洋',
  phone: '13800138000',
  address: '喀什市人民东路 12 号',
  latitude: 39.47,
  longitude: 75.99,
  status: '待跟进',
  monthly_volume: 12,
  createdAt: '2026-03-01T04:00:00.000Z',
};

for (const { edition, signedInAs, id } of [
  { edition: 'network', signedInAs: people.wangLei, id: customerId(3) },
  { edition: 'offline', signedInAs: '13800138000', id: onPhone.id },
] as const) {
  test(`${edition}: records an on-site visit and a call, then edits and deletes the visit`, async ({
    page,
    openApp,
    company,
    shot,
  }) => {
    await openApp({
      edition,
      signedInAs,
      customers: [onPhone],
      at: `/customer-detail?id=${id}`,
    });
    await expect(page.getByRole('heading', { name: '昆仑商贸行' })).toBeVisible();
    await expect(visits(page)).toHaveCount(0);
    await press(page, '拜访');
    await expect(page.getByText('全新拜访记录')).toBeVisible();
    await press(page, '明天');
    await page.getByRole('button', { name: '领导不在，改天再过来' }).tap();
    await note(page).fill('看了配电房，负责人愿意听方案');
    await press(page, '拍照或从相册选择');
    await pickFiles(page, '从相册选择', ...['a.png', 'b.png', 'c.png'].map(picture));
    await page.getByRole('button', { name: '删除照片2' }).tap();
    await expect(page.getByRole('img', { name: /^照片/ })).toHaveCount(2);
    await page.evaluate(() => globalThis.__device.permissions.set('location', 'granted'));
    await page.evaluate(() => globalThis.__device.location.set({ latitude: 39.46, longitude: 75.98 }));
    await press(page, '获取位置信息');
    await expect(page.getByText('正在获取位置...')).toHaveCount(0);
    await shot(`visit-${edition}`);
    await press(page, '保存');
    await toast(page, '拜访记录已保存');

    await expect(visits(page)).toHaveText([/实地拜访.*首次.*看了配电房/]);
    // Moves the clock, since the backend orders the visits of a day by time, in whole seconds.
    company.clock.advance(60_000);
    await press(page, '拜访');
    await page.getByRole('tab', { name: '电话拜访' }).tap();
    await expect(page.getByText('当前位置')).toHaveCount(0);
    await page.getByRole('button', { name: /^客户状态/ }).tap();
    await page.getByRole('radio', { name: '无意向' }).tap();
    await note(page).fill('对方暂时不考虑');
    await press(page, '保存');
    await expect(visits(page)).toHaveCount(2);
    await expect(visits(page).last()).toContainText('待跟进');
    await shot(`visits-${edition}`);

    await openActions(page, '看了配电房');
    await shot(`visit-actions-${edition}`);
    await press(page, '编辑记录');
    await expect(page.getByText('编辑跟进记录')).toBeVisible();
    await expect(note(page)).toHaveValue('看了配电房，负责人愿意听方案');
    await expect(page.getByRole('img', { name: /^照片/ })).toHaveCount(2);
    await note(page).fill('看了配电房，白天用电占七成');
    await press(page, '保存');
    await toast(page, '跟进记录已保存');
    await expect(visits(page).first()).toContainText('白天用电占七成');
    await expect(page.getByText('无意向').first()).toBeVisible();

    await visits(page).first().tap();
    await expect(page.getByRole('heading', { name: '跟进记录' })).toBeVisible();
    await expect(page.getByRole('button', { name: '保存' })).toHaveCount(0);
    const call = page.getByRole('tab', { name: '电话拜访' });
    await expect(page.getByText('加载拜访信息...')).toHaveCount(0);
    const { x, y } = (await call.boundingBox())!;
    await page.touchscreen.tap(x + 20, y + 20);
    await expect(call).toHaveAttribute('aria-selected', 'false');
    await shot(`visit-read-${edition}`);
    await page.keyboard.press('Escape');

    await openActions(page, '白天用电占七成');
    await press(page, '删除记录');
    await press(page, '确定');
    await expectMessage(page, '删除成功');
    await expect(visits(page)).toHaveCount(1);
  });
}

test('saves a visit with a file offline, and uploads it once after reconnecting', async ({
  page,
  openApp,
  company,
  shot,
}) => {
  const at = `/customer-followup?id=${customerId(1)}`;
  await openApp({ signedInAs: people.wangLei, at });
  await page.getByRole('tab', { name: '电话拜访' }).tap();
  await note(page).fill('确认了续约时间');
  await page.evaluate(() => globalThis.__device.keyboard.show(300));
  await note(page).focus();
  await shot('visit-keyboard');
  await page.evaluate(() => globalThis.__device.keyboard.hide());
  await press(page, '保存');
  await toast(page, '请输入法人手机号');
  await page.getByPlaceholder('请输入法人电话').fill('13800138001');
  await shot('visit-refused');

  await press(page, '添加');
  await pickFiles(page, '从文件选择', pdf('续约合同.pdf'));
  await expect(page.getByText('续约合同.pdf')).toBeVisible();

  await company.offline();
  await page.evaluate(() => globalThis.__device.network.set(false));
  await press(page, '保存');
  await toast(page, '拜访记录已保存');
  await shot('visit-waits');
  await company.online();
  await page.evaluate(() => globalThis.__device.network.set(true));
  const onBackend = async (path: string) => (await company.as(people.wangLei).get(path)).data;
  await expect
    .poll(() => onBackend(`/api/v1/customer-files?customerId=${customerId(1)}&kind=contract`))
    .toContainEqual(expect.objectContaining({ fileName: '续约合同.pdf' }));
  const visits = await onBackend(`/api/v1/customer-timeline?customer_id=${customerId(1)}`);
  expect(visits.filter(({ content }: { content: string }) => content === '确认了续约时间')).toHaveLength(1);
});
