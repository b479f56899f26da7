/** Follows one customer through all features of the app, without reloading the page. */
import fs from 'node:fs/promises';

import type { Page } from '@playwright/test';

import { people } from '../server/company/seed/people';
import { KEYS } from '../server/outside/lookup/keys.mjs';
import {
  choose,
  expect,
  expectMessage,
  field,
  openAppIn,
  pickFiles,
  press,
  pressLong,
  test,
} from './fixtures';

test.use({
  permissions: ['camera', 'geolocation', 'clipboard-read', 'clipboard-write'],
  geolocation: { latitude: 39.4, longitude: 76.05 },
  actionTimeout: 20_000,
});

const NAME = '疏勒县昆仑农机有限责任公司';
const PHONE = '13899120001';
const VISIT = '看了配电房，负责人愿意听方案';
const REMINDER = '送农机厂的报价';

const text = (page: Page, words: string | RegExp) => page.getByText(words).filter({ visible: true }).first();
const card = (page: Page, words: string) =>
  page.getByRole('article').filter({ hasText: words, visible: true }).last();
const openCard = (page: Page, words: string) => card(page, words).tap({ position: { x: 40, y: 26 } });
const toTab = (page: Page, name: string) => page.getByRole('tab', { name }).last().tap();
const back = (page: Page) => press(page, '返回');
const mapOf = (page: Page) => page.locator('iframe').filter({ visible: true }).contentFrame();

async function backToTabs(page: Page) {
  const tab = page.getByRole('tab', { name: '统计' });
  await expect(async () => {
    if (!(await tab.isVisible())) await back(page);
    await expect(tab).toBeVisible({ timeout: 500 });
  }).toPass({ timeout: 60_000 });
}

async function winLead(page: Page) {
  await toTab(page, '统计');
  await press(page, /^线索客户名单/);
  await press(page, '新建');
  await field(page, '客户名称').fill(NAME);
  await field(page, '手机号').fill(PHONE);
  await press(page, '保存');
  await expectMessage(page, '线索客户已创建');

  const lead = page.getByRole('article', { name: NAME });
  await lead.getByRole('button', { name: '查询工商信息' }).tap();
  await press(page, '一键填写');
  await expectMessage(page, '已更新');
  await lead.getByRole('link', { name: PHONE }).tap();
  await expect.poll(() => page.evaluate('__device.linking.opened')).toEqual([`tel:${PHONE}`]);
  await lead.getByRole('button', { name: '备注', exact: true }).tap();
  await press(page, '有意向，需报价');
  await press(page, '保存');
  await expect(lead).toContainText('有意向，需报价');

  await pressLong(lead);
  await press(page, '转为正式客户');
  await press(page, '转为正式');
  await expect(field(page, '门头对外名称')).toHaveValue(NAME);
  await expect(field(page, '详细地址')).toHaveValue(/疏勒县巴仁路5号$/);
  await field(page, '详细地址').fill('喀什地区疏勒县巴仁路5号');
  await choose(page, '经营类型', '工厂');
  await choose(page, '拜访类型', '电话拜访');
  await field(page, '月预估用电量（万度）').fill('12.5');
  await press(page, '后天');
  await press(page, '领导不在，改天再过来');
  await press(page, '保存');
  await expectMessage(page, '客户已保存');
  await expect(lead).toContainText('已转正式');
  await back(page);
}

async function visitCustomer(page: Page) {
  await toTab(page, '客户');
  await press(page, '拍照');
  await expect(text(page, /^详细地址: /)).toBeVisible();
  await press(page, '快门');
  await press(page, '查看记录');
  await page.getByRole('button', { name: '绑定客户' }).first().tap();
  await press(page, new RegExp(NAME));
  await expectMessage(page, '确定将这张照片绑定到');
  await expectMessage(page, '是否使用照片位置覆盖');
  await expectMessage(page, '是否使用照片坐标覆盖');
  await expectMessage(page, '绑定成功');
  await press(page, `已绑定：${NAME}`);
  await expect(text(page, PHONE)).toBeVisible();

  await press(page, '拜访');
  await press(page, '明天');
  await page.getByPlaceholder(/^请输入拜访内容/).fill(VISIT);
  await press(page, '保存');
  await expect(card(page, VISIT)).toBeVisible();
  await backToTabs(page);
}

async function setReminder(page: Page) {
  await toTab(page, '统计');
  await press(page, /^今日/);
  await text(page, '全部时间').tap();
  await press(page, '新建');
  await field(page, '提醒内容').fill(REMINDER);
  // The suggested time, the next full hour, may be too soon for an advance notification.
  await press(page, /^预约日期/);
  await field(page, '日期').fill(new Date(Date.now() + 3 * 86_400_000).toISOString().slice(0, 10));
  await press(page, '确定');
  await press(page, /^选择客户/);
  await page.waitForURL(/\/customer\b/);
  await openCard(page, NAME);
  await press(page, '保存');
  await expect(card(page, REMINDER)).toContainText(NAME);
  await back(page);
}

async function findOnMaps(page: Page) {
  await toTab(page, '客户');
  await press(page, '客户分布');
  await page.getByRole('searchbox').last().fill('昆仑农机');
  await press(page, NAME);
  await expect(mapOf(page).locator('.tag.selected')).toContainText('疏勒县昆仑');
  await press(page, '关闭');
  await back(page);

  await pressLong(card(page, NAME));
  await press(page, '多选编辑');
  await page.getByRole('checkbox', { name: NAME }).tap();
  await press(page, '路线');
  await expect(mapOf(page).locator('.stop')).toHaveText([`1${NAME}`]);
  await back(page);
}

async function report(page: Page) {
  await toTab(page, '统计');
  await expect(text(page, '共 1 个客户')).toBeVisible();
  await press(page, '分享统计');
  await expect.poll(() => page.evaluate('__device.clipboard.text()')).toContain('总拜访客户：1个');
  expect(await page.evaluate('__device.clipboard.text()')).toContain(NAME);
}

async function logTrip(page: Page) {
  await toTab(page, '统计');
  await press(page, /^油费记录/);
  await press(page, '添加行车记录');
  await press(page, '添加驾驶员');
  await field(page, '驾驶员姓名').fill('吐尔逊');
  await press(page, '添加驾驶员');
  await field(page, '行驶里程 (km)').fill('137');
  await press(page, '添加记录');
  await expectMessage(page, '记录已保存');
  await expect(text(page, '137 km')).toBeVisible();
  await back(page);
}

async function backUp(page: Page) {
  await toTab(page, '我的');
  await press(page, '设置');
  await press(page, /^应用设置/);
  await press(page, /数据备份和迁移/);
  const download = page.waitForEvent('download');
  await press(page, '导出ZIP（含照片）');
  const file = await download;
  await expect(text(page, '备份文件已保存到手机')).toBeVisible();
  return {
    name: file.suggestedFilename(),
    mimeType: 'application/zip',
    buffer: await fs.readFile(await file.path()),
  };
}

async function expectAllOfIt(page: Page) {
  await page.goto('/');
  await openCard(page, NAME);
  await expect(text(page, PHONE)).toBeVisible();
  await expect(card(page, VISIT)).toBeVisible();
  await page.goto('/photo-records');
  await expect(text(page, `已绑定：${NAME}`)).toBeVisible();
  await expect(page.getByRole('button', { name: '查看照片' }).locator('img')).toHaveJSProperty(
    'naturalWidth',
    1080,
  );
  await page.goto('/outcall-list');
  await expect(card(page, NAME)).toContainText(/已转正式.*有意向，需报价/);
  await page.goto('/reminders');
  await text(page, '全部时间').tap();
  await expect(card(page, REMINDER)).toContainText(NAME);
  await page.goto('/fuel-cost');
  await expect(text(page, '137 km')).toBeVisible();
}

for (const edition of ['offline', 'network'] as const) {
  test(`${edition}: a lead becomes a customer who is visited, mapped, counted and backed up`, async ({
    page,
    browser,
    openApp,
    company,
  }) => {
    test.setTimeout(240_000);
    company.db.run('DELETE FROM customer_timeline');
    const state = { edition, signedInAs: people.wangLei };
    await openApp(state);
    await expect(text(page, '客户列表')).toBeVisible();
    await page.evaluate(() => globalThis.__device.permissions.set('notifications', 'granted'));
    const secrets = { app_api_keys: JSON.stringify({ llmApiKey: KEYS.llm }) };
    await page.evaluate((stored) => globalThis.__device.session.store(stored), { secrets });

    for (const step of [winLead, visitCustomer, setReminder, findOnMaps, report, logTrip]) {
      await test.step(step.name, () => step(page));
    }
    const backup = await backUp(page);
    if (edition === 'network') return;

    const newPhone = await browser.newPage();
    await openAppIn(newPhone, company, { ...state, at: '/wifi-sync' });
    await pickFiles(newPhone, '导入ZIP（含照片）', backup);
    await press(newPhone, /^智能模式/);
    await expectMessage(newPhone, '导入成功');
    await expectAllOfIt(newPhone);
    await newPhone.close();
  });
}
