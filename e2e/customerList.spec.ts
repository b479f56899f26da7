import type { Page } from '@playwright/test';

import { people } from '../server/company/seed/people';
import type { TestCompany } from '../server/testing';
import { expect, expectMessage, press, pressLong, test } from './fixtures';

const day = (days: number) => {
  const date = new Date(Date.now() + days * 86_400_000);
  return date.toLocaleDateString('sv', { timeZone: 'Asia/Shanghai' });
};
const moment = (days: number) => `${day(days)}T08:00:00+08:00`;

/** Test customers, each matched by different filters. */
const HOTEL = '试点天山酒店';
const FACTORY = '试点昆仑工厂';
const DINER = '试点丝路餐厅';
const customers = [
  {
    shop_sign_name: HOTEL,
    company_name: HOTEL,
    contact_name: '古丽',
    phone: '13800138001',
    status: '有意向',
    business_type: '酒店',
    route: '疏勒县',
    address: '人民东路12号',
  },
  {
    shop_sign_name: FACTORY,
    company_name: FACTORY,
    status: '我方已签约',
    business_type: '工厂',
    route: '克孜勒苏柯尔克孜自治州',
    contract_date: day(0),
    contract_expiry_date: day(5),
    renewal_date: day(0),
    renewal_status: '今年年底要续约',
    contract_process: '全部流程办结',
  },
  { shop_sign_name: DINER, company_name: DINER, status: '待跟进', business_type: '餐厅', route: '阿克苏市' },
];
const visits = [
  { of: DINER, visit_type: '电话拜访', content: '领导不在，改天再过来' },
  { of: DINER, visit_type: '电话拜访', content: '第二次' },
  { of: DINER, visit_type: '电话拜访', content: '第三次' },
  { of: HOTEL, visit_type: '实地拜访', content: '看了配电房' },
];

const onPhone = (list: object[]) =>
  list.map((fields, index) => ({
    id: `local_1_${index}`,
    createdAt: moment(0),
    updatedAt: moment(0),
    created_by: '王磊',
    ...fields,
  }));

/** Returns this many customers, newest first. */
const many = (length: number) =>
  onPhone(
    Array.from({ length }, (_, index) => ({ shop_sign_name: `客户${index}`, updatedAt: moment(-index) })),
  );

async function fillPhone(page: Page) {
  const ids = new Map(onPhone(customers).map(({ id }, index) => [customers[index]!.shop_sign_name, id]));
  const columns = ['id', 'customer_id', 'visit_date', 'visit_type', 'content', 'created_at'];
  await page.goto('/nowhere');
  await page.waitForFunction(() => globalThis.__device?.sqlite);
  await page.evaluate(
    (statements) => globalThis.__device.sqlite.run('customers.db', statements),
    [
      { sql: `CREATE TABLE visits (${columns.map((name) => `${name} TEXT`).join(', ')})` },
      ...visits.map(({ of, visit_type, content }, index) => ({
        sql: `INSERT INTO visits VALUES (${columns.map(() => '?').join(', ')})`,
        params: [`v${index}`, ids.get(of)!, day(0), visit_type, content, moment(0)],
      })),
    ],
  );
}

async function fillBackend(company: TestCompany) {
  const caller = company.as(people.wangLei);
  for (const customer of customers) {
    const { data } = await caller.post('/api/v1/customers', {
      ...customer,
      contactPhone: customer.phone,
      customerStatus: customer.status,
      region: customer.route,
    });
    for (const { of, ...visit } of visits.filter(({ of }) => of === customer.shop_sign_name)) {
      await caller.post('/api/v1/customer-timeline', {
        customer_id: data.id,
        type: visit.visit_type,
        content: visit.content,
        visitDate: moment(0),
      });
    }
  }
}

const card = (page: Page, name: string | RegExp = /./) => page.getByRole('article', { name });
const dialog = (page: Page) => page.getByRole('dialog');

async function choose(page: Page, filter: string, value: string) {
  await press(page, filter);
  await page.getByRole('radio', { name: value, exact: true }).tap();
}

async function search(page: Page, keyword: string) {
  await page.getByRole('searchbox').fill(keyword);
  await press(page, '搜索');
}

/** Drags the list with a finger, starting in its middle. */
async function drag(page: Page, { x = 0, y = 0 }) {
  await expect(card(page).first()).toBeInViewport();
  // The list may still be scrolling to its top.
  await page.waitForTimeout(500);
  const devtools = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', part?: number) =>
    devtools.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: part === undefined ? [] : [{ x: 200 + x * part, y: 400 + y * part }],
    });
  await touch('touchStart', 0);
  for (let step = 1; step <= 10; step++) {
    await touch('touchMove', step / 10);
    await page.waitForTimeout(20);
  }
  await touch('touchEnd');
}

/** Dropdown values, each with the only test customer that it matches. */
const FILTERS: readonly [filter: string, value: string, found: string][] = [
  ['状态类型', '我方已签约', FACTORY],
  ['经营类型', '餐厅', DINER],
  ['拜访类型', '实地拜访', HOTEL],
  ['续约状态', '今年年底要续约', FACTORY],
  ['合同进度', '全部流程办结（正常交易）', FACTORY],
  ['合同到期', '7天内到期', FACTORY],
  ['续约日期', '本月续约', FACTORY],
  ['拜访次数', '≥3次', DINER],
  ['拜访备注', '领导不在，改天再过来', DINER],
];

for (const edition of ['offline', 'network'] as const) {
  test(`${edition}: each filter finds the right customer`, async ({ page, company, openApp, shot }) => {
    if (edition === 'offline') await fillPhone(page);
    else await fillBackend(company);
    await openApp({ edition, signedInAs: people.wangLei, customers: onPhone(customers) });
    const ours = card(page, /^试点/);
    await expect(ours).toHaveCount(3);
    await shot(`customers-${edition}`);

    await press(page, '更多筛选');
    for (const [filter, value, found] of FILTERS) {
      await choose(page, filter, value);
      await expect(ours, `${filter}: ${value}`).toHaveCount(1);
      await expect(ours).toHaveAccessibleName(found);
      await choose(page, value, filter);
      await expect(ours).toHaveCount(3);
    }
    await choose(page, '拜访时间', '昨天');
    await expect(ours).toHaveCount(0);
    await choose(page, '昨天', '今日');
    await expect(ours).toHaveCount(3);
    await press(page, '收起更多筛选');

    for (const [region, county, found] of [
      ['喀什地区', null, HOTEL],
      ['克孜勒苏柯尔克孜自治州', null, FACTORY],
      ['阿克苏地区', '阿克苏市', DINER],
    ] as const) {
      await page.getByRole('button', { name: /^(地区选择|喀什地区|克州)$/ }).tap();
      await page.getByRole('radio', { name: region, exact: true }).tap();
      if (county) await page.getByRole('radio', { name: county, exact: true }).tap();
      await press(page, county ? '确定' : '只选地区');
      await expect(ours).toHaveCount(1);
      await expect(ours).toHaveAccessibleName(found);
    }
    await press(page, '阿克苏市');
    await page.getByRole('radio', { name: '全部地区' }).tap();
    await press(page, '确定');

    await search(page, '13800138001');
    await expect(page.getByText('找到 1 条 · 第 1/1 页')).toBeVisible();
    await expect(ours).toHaveAccessibleName(HOTEL);
    // The search is still there after the next start.
    await page.reload();
    await expect(page.getByRole('searchbox')).toHaveValue('13800138001');
    await expect(ours).toHaveCount(1);
    await search(page, '没有这个客户');
    await expect(page.getByText('没有找到匹配的客户，换个关键词试试')).toBeVisible();
    await page.getByRole('searchbox').fill('');
    await expect(ours).toHaveCount(3);
    await page.getByRole('searchbox').tap();
    await press(page, '13800138001');
    await expect(ours).toHaveCount(1);
  });
}

test('turns pages by button, page number and swipe', async ({ page, openApp }) => {
  await openApp({ edition: 'offline', signedInAs: people.wangLei, customers: many(45) });
  await expect(card(page)).toHaveCount(20);
  await press(page, '下一页');
  await expect(card(page).first()).toHaveAccessibleName('客户20');
  const number = page.getByPlaceholder('页', { exact: true });
  for (const [typed, warning] of [
    ['', '请输入有效的页码'],
    ['9', '页码超出范围（1-3）'],
  ] as const) {
    await number.fill(typed);
    await press(page, '前往');
    await expectMessage(page, warning);
  }
  await number.fill('3');
  await number.press('Enter');
  await expect(card(page)).toHaveCount(5);
  await expect(page.getByRole('button', { name: '下一页' })).toBeDisabled();

  await drag(page, { x: 150 });
  await expect(card(page).first()).toHaveAccessibleName('客户20');
  await drag(page, { x: -150 });
  await expect(card(page).first()).toHaveAccessibleName('客户40');
  await page.reload();
  await expect(card(page).first()).toHaveAccessibleName('客户40');
});

test("deletes selected customers in a batch, and reports how many couldn't be deleted", async ({
  page,
  company,
  openApp,
  shot,
}) => {
  await fillBackend(company);
  await openApp({ signedInAs: people.wangLei });
  await search(page, '试点');
  await expect(card(page)).toHaveCount(3);
  await pressLong(card(page, HOTEL));
  await shot('customer-actions');
  await press(page, '多选编辑');
  await press(page, '删除');
  await expectMessage(page, '请先选择要删除的客户');

  await page.getByRole('checkbox', { name: '选本页（3）' }).tap();
  await expect(page.getByText('已选 3 项')).toBeVisible();
  await pressLong(page.getByRole('checkbox', { name: HOTEL }));
  await expect(page.getByText('复制完整信息')).toHaveCount(0);
  await expect(page.getByText('已选 3 项')).toBeVisible();
  await shot('customer-batch');
  // Meanwhile somebody else deletes one of them.
  const admin = company.as(people.admin);
  const { data } = await admin.get(`/api/v1/customers?keyword=${encodeURIComponent(HOTEL)}`);
  await admin.delete(`/api/v1/customers/${data.list[0].id}`);
  await press(page, '删除');
  await expectMessage(page, '确定要删除选中的 3 个客户吗？');
  await expectMessage(page, '已删除 2 条，1 条无权限或不存在');
  await expect(card(page)).toHaveCount(0);
  await expect(page.getByText('已选 0 项')).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(page.getByText('已选 0 项')).toHaveCount(0);
  await expect(page.getByRole('searchbox')).toHaveValue('试点');
});

test('reports a deletion without permission and keeps the customer', async ({ page, openApp }) => {
  await openApp({ signedInAs: people.liNa });
  const first = card(page).first();
  const name = await first.getAttribute('aria-label');
  await pressLong(first);
  await press(page, '删除客户');
  await press(page, '确定');
  await expectMessage(page, '删除失败');
  await expect(card(page, name!)).toBeVisible();
});

test('calls, navigates to, copies and opens a customer from its card', async ({ page, openApp }) => {
  const draft = { id: 'draft_1', shop_sign_name: '没填完', status: '暂存', isDraft: true };
  await openApp({
    edition: 'offline',
    signedInAs: people.wangLei,
    customers: [...onPhone(customers), draft],
  });
  const hotel = card(page, HOTEL);
  await hotel.getByRole('link', { name: '拨打电话' }).tap();
  await press(page, '立即拨打');
  await hotel.getByRole('link', { name: '查看地址' }).tap();
  await press(page, '导航');
  const opened = () => page.evaluate(() => globalThis.__device.linking.opened as string[]);
  await expect.poll(async () => (await opened()).length).toBe(2);
  expect(await opened()).toEqual([
    'tel:13800138001',
    expect.stringContaining(`keyword=${encodeURIComponent(HOTEL)}&city=${encodeURIComponent('疏勒县')}`),
  ]);

  await pressLong(hotel);
  await press(page, '复制完整信息');
  await expect(dialog(page)).toContainText('已复制该客户完整信息');
  expect(await page.evaluate(() => globalThis.__device.clipboard.text())).toContain(
    `【客户信息】${HOTEL}\n【基本信息】\n门头名称：${HOTEL}\n联系人：古丽`,
  );
  await press(page, '确定');

  await card(page, '没填完').tap({ position: { x: 16, y: 16 } });
  await expect(page).toHaveURL(/\/customer-create/);
  await page.goBack();
  await hotel.tap({ position: { x: 16, y: 16 } });
  await expect(page).toHaveURL(/\/customer-detail/);
});

test("saves a visit from a draft's card to the customer itself, and keeps the draft", async ({
  page,
  company,
  openApp,
}) => {
  const shop = { shopSignName: '昆仑饭店', customerStatus: '无意向', monthlyVolume: 3, lat: 39.4, lng: 76 };
  await company.as(people.wangLei).post('/api/v1/customers', shop);
  await openApp({ signedInAs: people.wangLei });
  const cards = card(page, shop.shopSignName);
  await cards.tap({ position: { x: 16, y: 16 } });
  await press(page, '编辑');
  await page.getByLabel('部门/职务').fill('工程部');
  await press(page, '暂存');
  await press(page, '返回');
  await pressLong(cards.filter({ hasText: '暂存' }));
  await press(page, '查看详情');
  await press(page, '拜访');
  await page.getByPlaceholder(/^请输入拜访内容/).fill('换了老板');
  await press(page, '保存');
  await expect(page.getByText('拜访记录已保存')).toBeVisible();
  await press(page, '返回');
  await expect(cards.filter({ hasText: '换了老板' })).toBeVisible();
  await expect(cards).toHaveCount(2);
});

test('network: the detail link of a new draft opens its form', async ({ page, openApp }) => {
  await openApp({ signedInAs: people.wangLei, at: '/customer-create' });
  await page.getByLabel('门头对外名称').fill('昆仑饭店');
  await press(page, '暂存');
  await expect(card(page, '昆仑饭店')).toBeVisible();
  const stored = await page.evaluate(() => globalThis.__device.session.read('local_customers'));
  await page.goto(`/customer-detail?id=${JSON.parse(stored!)[0].id}`);
  await expect(page.getByLabel('门头对外名称')).toHaveValue('昆仑饭店');
});

test('shows a new customer on return, and keeps the scroll position', async ({ page, openApp }) => {
  await openApp({ edition: 'offline', signedInAs: people.wangLei, customers: many(20) });
  await expect(card(page)).toHaveCount(20);
  await card(page, '客户10').scrollIntoViewIfNeeded();
  await press(page, '添加客户');
  await page.getByLabel('门头对外名称').fill('刚刚录入');
  await press(page, '暂存');
  await expect(card(page, '刚刚录入')).toHaveCount(1);
  await expect(card(page, '刚刚录入')).not.toBeInViewport();
  await expect(card(page, '客户9')).toBeInViewport();
});

test('keeps showing all customers offline, and adds new ones after reconnecting', async ({
  page,
  company,
  openApp,
  shot,
}) => {
  await openApp({ signedInAs: people.wangLei });
  const total = page.getByText(/^共 \d+ 条记录$/);
  const before = (await total.textContent())!;
  company.faults.refuse(/./);
  await page.evaluate(() => globalThis.__device.network.set(false));
  await expect(page.getByText('离线模式')).toBeVisible();
  await choose(page, '状态类型', '有意向');
  await expect(card(page).first()).toContainText('有意向');
  await choose(page, '有意向', '状态类型');
  await expect(total).toHaveText(before);
  await drag(page, { y: 200 });
  await expect(total).toHaveText(before);
  await shot('customers-without-network');
  company.faults.clear();
  await company.as(people.wangLei).post('/api/v1/customers', { shopSignName: '网络恢复后的客户' });
  await page.evaluate(() => globalThis.__device.network.set(true));
  await expect(card(page, '网络恢复后的客户')).toBeVisible();
});

test('reports a list that fails to load, and loads it on retry', async ({ page, company, openApp }) => {
  company.faults.answer('GET /api/v1/customers', 500);
  const entries = { filter_global: JSON.stringify({ keyword: '喀什' }) };
  await openApp({ signedInAs: people.wangLei, entries });
  await expect(page.getByText('加载失败，请检查网络')).toBeVisible();
  await expect(page.getByText('没有找到匹配的客户')).toHaveCount(0);
  await page.getByRole('searchbox').fill('还没输完');
  company.faults.clear();
  await press(page, '重新加载');
  await expect(card(page).first()).toBeVisible();
  await expect(page.getByRole('searchbox')).toHaveValue('还没输完');
});

test('shows the latest search while an earlier one is still loading', async ({ page, company, openApp }) => {
  await fillBackend(company);
  await openApp({ signedInAs: people.wangLei });
  await expect(card(page, HOTEL)).toBeVisible();
  const release = company.faults.hold(({ query }) => query.keyword === '天山');
  await search(page, '天山');
  await search(page, DINER);
  await expect(card(page)).toHaveText([new RegExp(DINER)]);
  release();
});

test('marks the list as incomplete until the backend answers and pending customers are sent', async ({
  page,
  company,
  openApp,
  shot,
}) => {
  const view = { id: 'pending_1', shop_sign_name: '等待中的店' };
  const waiting = {
    op: 'create',
    id: view.id,
    payload: { shopSignName: view.shop_sign_name },
    view,
    tries: 0,
  };
  let hasNetwork = false;
  // Allows searches by keyword: before sending a pending customer again, the app searches for its name.
  company.faults.refuse(
    ({ method, path, query }) =>
      !hasNetwork && method === 'GET' && path === '/api/v1/customers' && !query.keyword,
  );
  const send = company.faults.hold('POST /api/v1/customers');
  await openApp({ signedInAs: people.wangLei, entries: { pending_customer_ops: JSON.stringify([waiting]) } });
  await expect(page.getByText('未能读取全部客户，仅显示本机记录')).toBeVisible();
  await expect(card(page)).toHaveCount(1);
  await shot('customers-not-whole');
  hasNetwork = true;
  send();
  await expect(card(page)).toHaveCount(20, { timeout: 30_000 });
  await expect(page.getByText('未能读取全部客户，仅显示本机记录')).toHaveCount(0);
});
