import type { Page } from '@playwright/test';

import { DEFAULT_PASSWORD, people } from '../server/company/seed/people';
import type { TestCompany } from '../server/testing';
import {
  choose,
  drag,
  expect,
  expectMessage,
  field,
  fillInCustomer,
  pdf,
  pickFiles,
  picture,
  press,
  pressLong,
  test,
} from './fixtures';

/** Follows a salesperson's day through all screens, to test how they work together. */

const HOTEL = '天山国际大酒店';
const MILL = '帕米尔面粉厂';
const LEAD = { id: 'lead_1', customer_name: MILL, phone: '13700137000' };

type OpenApp = (state?: { edition?: 'network' | 'offline' }) => Promise<void>;

const contract = pdf('购售电合同.pdf');

const card = (page: Page, name: string | RegExp) => page.getByRole('article', { name });
const visits = (page: Page) => page.getByRole('article').filter({ hasText: '录入人' });
const open = (page: Page, name: string) => card(page, name).tap({ position: { x: 16, y: 16 } });
const isAt = (page: Page, title: string) => expect(page.getByRole('heading', { name: title })).toBeVisible();

/** Saves the form. The message is only confirmed once the form has closed. */
async function save(page: Page, message = '客户已保存') {
  await press(page, '保存');
  await expect(page.getByRole('dialog')).toContainText(message);
  await expect(page).not.toHaveURL(/customer-create/);
  await press(page, '确定');
}

async function search(page: Page, keyword: string) {
  await page.getByRole('searchbox').fill(keyword);
  await press(page, '搜索');
}

async function visit(page: Page, note: string, isHere = false) {
  await press(page, '拜访');
  await press(page, '明天');
  await page.getByPlaceholder(/^请输入拜访内容/).fill(note);
  if (isHere) {
    await press(page, '获取位置信息');
    await expect(page.getByText('正在获取位置...')).toHaveCount(0);
  }
  await press(page, '保存');
}

async function remove(page: Page, name: string, result: string) {
  await pressLong(card(page, name));
  await press(page, '删除客户');
  await press(page, '确定');
  await expectMessage(page, result);
}

async function signIn(page: Page, edition: 'offline' | 'network', openApp: OpenApp) {
  await openApp({ edition });
  await page.getByPlaceholder('请输入手机号').fill(people.wangLei);
  if (edition === 'offline') {
    await press(page, '登录');
    await page.getByPlaceholder('请输入真实姓名（如：张三）').fill('王磊');
    await press(page, '确认');
  } else {
    await page.getByPlaceholder('请输入密码').fill(DEFAULT_PASSWORD);
    await drag(page.getByTestId('slider-handle'), { x: 400 });
  }
  await isAt(page, '客户列表');
}

/** Adds a lead directly to the backend or the phone's database. */
async function addLead(page: Page, edition: 'offline' | 'network', company: TestCompany) {
  if (edition === 'network') {
    const { data } = await company.as(people.wangLei).post('/api/v1/leads', { ...LEAD, name: MILL });
    return data.id as string;
  }
  const day = '2026-03-01T04:00:00.000Z';
  const columns = ['id', 'customer_name', 'phone', 'created_at', 'updated_at'];
  await page.evaluate(
    (statements) => globalThis.__device.sqlite.run('local_outcall.db', statements),
    [
      {
        sql: `CREATE TABLE IF NOT EXISTS outcall_customers (${columns.map((name) => `${name} TEXT`).join(', ')})`,
      },
      {
        sql: `INSERT INTO outcall_customers (${columns.join(', ')}) VALUES (?, ?, ?, ?, ?)`,
        params: [LEAD.id, LEAD.customer_name, LEAD.phone, day, day],
      },
    ],
  );
  return LEAD.id;
}

for (const edition of ['offline', 'network'] as const) {
  test(`${edition}: a salesperson's day`, async ({ page, openApp, company, shot }) => {
    test.setTimeout(90_000);
    await signIn(page, edition, openApp);

    await press(page, '添加客户');
    await fillInCustomer(page, HOTEL);
    await press(page, '添加照片');
    await pickFiles(page, '从相册选择', picture('a.png'), picture('b.png'));
    await press(page, '添加');
    await pickFiles(page, '从文件管理选择', contract);
    await save(page, '客户已保存，并同步到系统日历');

    await search(page, HOTEL);
    await choose(page, '状态类型', '待跟进');
    await expect(card(page, /./)).toHaveCount(1);
    await open(page, HOTEL);
    await expect(page.getByRole('img', { name: /^照片-/ })).toHaveCount(2);
    await expect(page.getByText(contract.name)).toBeVisible();
    await expect(page.getByText('已同步', { exact: true })).toBeVisible();
    await expect(visits(page)).toHaveCount(1);
    await shot(`day-detail-${edition}`);

    await visit(page, '看了配电房');
    await expect(visits(page)).toHaveCount(2);
    // Moves the clock, since the backend orders the visits of a day by time, in whole seconds.
    company.clock.advance(60_000);
    await press(page, '拜访');
    await page.getByRole('tab', { name: '电话拜访' }).tap();
    await choose(page, '客户状态', '有意向');
    await press(page, '后天');
    await page.getByPlaceholder(/^请输入拜访内容/).fill('约了看方案');
    await press(page, '保存');
    await expect(visits(page)).toHaveCount(3);
    await shot(`day-visits-${edition}`);

    await pressLong(visits(page).filter({ hasText: '看了配电房' }));
    await press(page, '编辑记录');
    await expect(page.getByPlaceholder(/^请输入拜访内容/)).toHaveValue('看了配电房');
    await page.getByPlaceholder(/^请输入拜访内容/).fill('白天用电占七成');
    await press(page, '保存');
    await expect(visits(page).filter({ hasText: '白天用电占七成' })).toHaveCount(1);
    // The customer's status still comes from the latest visit, and the list still has its search.
    await page.keyboard.press('Escape');
    await expect(page.getByRole('searchbox')).toHaveValue(HOTEL);
    await expect(card(page, /./)).toHaveCount(0);
    await choose(page, '待跟进', '有意向');
    await expect(card(page, HOTEL)).toContainText('跟进记录：约了看方案');
    await choose(page, '有意向', '状态类型');
    await page.getByRole('searchbox').fill('');

    await press(page, '添加客户');
    await field(page, '门头对外名称').fill('昆仑饭店');
    await press(page, '暂存');
    await expect(card(page, '昆仑饭店')).toContainText('暂存');
    await open(page, '昆仑饭店');
    await fillInCustomer(page, '昆仑饭店');
    await save(page);
    await expect(card(page, '昆仑饭店')).toHaveCount(1);
    await expect(card(page, '昆仑饭店')).toContainText('待跟进');

    const lead = await addLead(page, edition, company);
    await page.goto(`/customer-create?convertFrom=${lead}`);
    await expect(field(page, '门头对外名称')).toHaveValue(MILL);
    await fillInCustomer(page, MILL);
    await save(page);
    await expect(card(page, MILL)).toContainText(LEAD.phone);
    await shot(`day-list-${edition}`);

    await remove(page, MILL, '删除成功');
    await expect(card(page, MILL)).toHaveCount(0);
    await pressLong(card(page, HOTEL));
    await press(page, '多选编辑');
    for (const name of [HOTEL, '昆仑饭店']) await page.getByRole('checkbox', { name }).tap();
    await press(page, '删除');
    await expectMessage(page, '确定要删除选中的 2 个客户吗？');
    await expectMessage(page, '已删除 2 个客户');
    await expect(card(page, HOTEL)).toHaveCount(0);
    await expect(card(page, '昆仑饭店')).toHaveCount(0);
  });
}

test('everything saved offline reaches the backend exactly once after reconnecting', async ({
  page,
  openApp,
  company,
  shot,
}) => {
  test.setTimeout(90_000);
  const [known, refused] = ['喀什金穗实业有限公司', '喀什市仁和诊所'];
  const caller = company.as(people.wangLei);
  const onBackend = async (name: string) =>
    (await caller.get(`/api/v1/customers?keyword=${encodeURIComponent(name)}`)).data.list;
  await openApp({ signedInAs: people.wangLei });
  await open(page, known);
  await press(page, '编辑');
  await expect(field(page, '对接人姓名')).not.toHaveValue('');

  await company.offline();
  await page.evaluate(() => globalThis.__device.network.set(false));
  await field(page, '对接人姓名').fill('阿依古丽');
  await press(page, '明天');
  await save(page);
  await expect(page.getByText('阿依古丽')).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(card(page, known)).toContainText('阿依古丽');

  for (const name of [HOTEL, MILL]) {
    await press(page, '添加客户');
    await fillInCustomer(page, name);
    await press(page, '添加照片');
    await pickFiles(page, '从相册选择', picture('a.png'));
    await save(page);
  }
  await remove(page, MILL, '删除成功');
  await expect(card(page, MILL)).toHaveCount(0);
  await remove(page, refused, '删除失败');
  await expect(card(page, refused)).toHaveCount(1);

  // The new customer has no position yet, since its address couldn't be looked up offline.
  await page.evaluate(() => {
    globalThis.__device.permissions.set('location', 'granted');
    globalThis.__device.location.set({ latitude: 39.46, longitude: 75.98 });
  });
  await open(page, HOTEL);
  await visit(page, '看了配电房', true);
  await expect(visits(page)).toHaveCount(2);
  await page.keyboard.press('Escape');
  await expect(card(page, HOTEL)).toContainText('跟进记录：看了配电房');
  await shot('day-without-network');

  await company.online();
  await page.evaluate(() => globalThis.__device.network.set(true));
  await expect(page.getByText('离线数据已同步')).toBeVisible();
  await expect(card(page, HOTEL)).toHaveCount(1);
  const [hotel, ...more] = await onBackend(HOTEL);
  expect(more).toEqual([]);
  expect(hotel.sitePhotos).toEqual([expect.stringContaining('/uploads/')]);
  const { data } = await caller.get(`/api/v1/customer-timeline?customer_id=${hotel.id}`);
  expect(data.map(({ content }: { content: string }) => content).sort()).toEqual([
    '看了配电房',
    '领导不在，改天再过来',
  ]);
  expect(await onBackend(MILL)).toEqual([]);
  expect(await onBackend(refused)).toHaveLength(1);
  expect(await onBackend('阿依古丽')).toMatchObject([{ companyName: known }]);
});
