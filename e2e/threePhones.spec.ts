/** Three people change the same customers and leads at once. Everybody must see each change, exactly once. */
import type { Browser, Page } from '@playwright/test';

import { people } from '../server/company/seed/people';
import type { TestCompany } from '../server/testing';
import {
  expect,
  expectMessage,
  field,
  fillInCustomer,
  openAppIn,
  pickFiles,
  picture,
  press,
  pressLong,
  test,
} from './fixtures';

const [HOTEL, PHARMACY] = ['天山国际大酒店', '昆仑大药房'];
const [BAKERY, GARAGE] = ['丝路烤馕坊', '戈壁汽修厂'];

const text = (page: Page, words: string | RegExp) => page.getByText(words).filter({ visible: true }).first();
const card = (page: Page, name?: string) => page.getByRole('article', { name }).filter({ visible: true });
const open = (page: Page, name: string) => card(page, name).tap({ position: { x: 16, y: 16 } });
const toTab = (page: Page, name: string) => page.getByRole('tab', { name }).last().tap();
const back = (page: Page) => press(page, '返回');

type Line = 'good' | 'lost request' | 'lost answer' | 'none';

/** Opens the app on a new phone whose network connection can fail. */
async function newPhone(browser: Browser, baseURL: string, company: TestCompany, signedInAs: string) {
  const context = await browser.newContext({
    baseURL,
    viewport: { width: 412, height: 915 },
    hasTouch: true,
  });
  /** What happens to the phone's requests, repeated in this order. */
  let fates: Line[] = ['good'];
  let requests = 0;
  await context.route(`${company.url}/**`, async (route) => {
    const fate = fates[requests++ % fates.length];
    if (fate === 'good') return route.continue();
    if (fate === 'lost answer') await route.fetch();
    return route.abort();
  });
  const phone = {
    page: await context.newPage(),
    line: async (...turns: Line[]) => {
      fates = turns;
      const hasSignal = !turns.includes('none');
      await phone.page.evaluate((isOn) => globalThis.__device.network.set(isOn), hasSignal);
    },
    /** Ends the app, whatever it is doing, and starts it again. */
    async restart() {
      // Cancels the requests that are held back. If the page closed first, the browser would send them again.
      await phone.page.goto('about:blank');
      await phone.page.close();
      phone.page = await context.newPage();
      await phone.page.goto('/');
      await phone.line('good');
    },
  };
  const entries = { filter_creator_global: '{"scope":"all"}' };
  await openAppIn(phone.page, company, { signedInAs, entries });
  return phone;
}

type Phone = Awaited<ReturnType<typeof newPhone>>;

/** Leaves only two customers and two leads on the backend, which all three people can change. */
async function stage(company: TestCompany) {
  for (const table of ['customer_timeline', 'customer_files', 'reminders', 'customers', 'leads'])
    company.db.run(`DELETE FROM ${table}`);
  company.db.run(`UPDATE users SET view_scope = 'group' WHERE id = ?`, people.liNa);
  const caller = company.as(people.wangLei);
  const { data } = await caller.post('/api/v1/customers', {
    shopSignName: HOTEL,
    contactName: '刘洋',
    contactPhone: '13800138001',
    region: '疏勒县',
    address: '喀什地区疏勒县人民东路12号',
    businessType: '酒店',
    customerStatus: '待跟进',
    visitType: '实地拜访',
    monthlyVolume: 12.5,
    followUpDate: company.time.day(company.time.now() + 86_400_000),
  });
  await caller.post('/api/v1/customer-timeline', { customer_id: data.id, type: '电话拜访', content: '初访' });
  await caller.post('/api/v1/leads', { name: BAKERY, phone: '13700137001' });
  await company.as(people.liNa).post('/api/v1/leads', { name: GARAGE, phone: '13700137002' });
}

async function change(page: Page, label: string, value: string, photo?: string) {
  await field(page, label).fill(value);
  if (photo) {
    await press(page, '添加照片');
    await pickFiles(page, '从相册选择', picture(photo));
  }
  await press(page, '保存');
  await expectMessage(page, '成功');
}

async function visit(page: Page, note: string, hasPicture = false) {
  await press(page, '拜访');
  await press(page, '明天');
  await page.getByPlaceholder(/^请输入拜访内容/).fill(note);
  if (hasPicture) {
    await press(page, '拍照或从相册选择');
    await pickFiles(page, '从相册选择', picture('a.png'));
  }
  await press(page, '保存');
  await expect(card(page).filter({ hasText: note })).toBeVisible();
}

const onLead = (page: Page, button: string) =>
  card(page, GARAGE).getByRole('button', { name: button, exact: true }).first().tap();

async function changeStatus(page: Page) {
  await onLead(page, '状态');
  await press(page, '有意向');
  await press(page, '关闭');
}

async function addTag(page: Page) {
  await onLead(page, '跟进标签');
  await page.getByPlaceholder('新增标签，如：已发合同').fill('已发合同');
  await press(page, '添加');
  await press(page, '保存');
}

async function addNote(page: Page) {
  await onLead(page, '备注');
  await press(page, '有意向，需报价');
  await press(page, '保存');
}

async function toCustomers(page: Page) {
  await back(page);
  await toTab(page, '客户');
}

async function addCustomer(page: Page) {
  await press(page, '添加客户');
  await fillInCustomer(page, PHARMACY);
  await press(page, '保存');
  await expectMessage(page, '客户已保存');
}

/**
 * Converts a lead to a customer, and ends the app when the backend has stored the customer but the app hasn't
 * received the response.
 */
async function convertAndEnd(phone: Phone, company: TestCompany) {
  const { page } = phone;
  await pressLong(card(page, BAKERY));
  await press(page, '转为正式客户');
  await press(page, '转为正式');
  await expect(field(page, '门头对外名称')).toHaveValue(BAKERY);
  await fillInCustomer(page, BAKERY);
  await press(page, '添加照片');
  await pickFiles(page, '从相册选择', picture('b.png'));
  await phone.line('lost answer');
  await press(page, '保存');
  await expect.poll(() => company.db.one('SELECT 1 FROM customers WHERE shop_sign = ?', BAKERY)).toBeTruthy();
  await phone.restart();
}

const between = (shown: string, first: string, last: string) =>
  shown.slice(shown.indexOf(first), shown.indexOf(last));

/** Returns what a phone shows, except what differs between phones: calendar, reminders, notes on leads. */
async function lookAround(page: Page) {
  // Removes the icons, which are characters of an icon font.
  const plain = (shown: string) => shown.split(/[\s\uE000-\uF8FF]+/).join(' ');
  const screen = async () => plain(await page.locator('body').innerText());
  const cards = async () => (await card(page).allInnerTexts()).map(plain).sort();
  await page.goto('/');
  await expect(card(page, HOTEL)).toContainText('跟进记录');
  const list = await cards();

  await open(page, HOTEL);
  await expect(card(page).filter({ hasText: '录入人：' })).toHaveCount(4);
  const customer = between(await screen(), '联系人', '日历同步');
  const visits = await cards();

  await back(page);
  await toTab(page, '统计');
  // The visits move the buttons below them when they arrive.
  await expect(text(page, '4次')).toBeVisible();
  await press(page, '分享统计');
  await expect.poll(() => page.evaluate('__device.clipboard.text()')).toContain('总拜访客户');
  const shared = await page.evaluate<string>('__device.clipboard.text()');
  const figures = await screen();
  const statuses = between(figures, '客户状态分布', '线索客户名单');
  const visited = between(figures, '客户拜访统计', '导出数据');

  await press(page, /^业绩排行榜/);
  await expect(text(page, /客户转化榜/)).toBeVisible();
  const ranking = between(await screen(), '🏆', '▸');
  await back(page);
  await press(page, /^线索客户名单/);
  await expect(card(page, GARAGE)).toBeVisible();
  const leads = (await cards()).map((shown) => shown.replace(/最后跟进.*?(?=备注|状态)/, ''));
  return { list, customer, visits, shared, statuses, visited, ranking, leads };
}

test('three colleagues edit the same records despite lost connections and end with the same data', async ({
  browser,
  baseURL,
  company,
}) => {
  test.setTimeout(180_000);
  await stage(company);
  const phones = await Promise.all(
    [people.wangLei, people.liNa, people.kashgarOwner].map((who) =>
      newPhone(browser, baseURL!, company, who),
    ),
  );
  const [wangLei, liNa, owner] = phones as [Phone, Phone, Phone];

  // All forms are open before the first is saved.
  await Promise.all(
    phones.map(async ({ page }) => {
      await open(page, HOTEL);
      await press(page, '编辑');
      await expect(field(page, '对接人姓名')).toHaveValue('刘洋');
    }),
  );
  await liNa.line('good', 'lost request', 'good', 'lost answer');
  // Of two photos that are added at the same moment the backend keeps one.
  await change(wangLei.page, '对接人姓名', '阿依古丽', 'wang.png');
  await Promise.all([
    change(liNa.page, '手机号码', '13899990002', 'li.png'),
    change(owner.page, '部门/职务', '总经理'),
  ]);
  await Promise.all([
    visit(wangLei.page, '看了配电房'),
    visit(liNa.page, '约了下周看方案', true),
    visit(owner.page, '陪同拜访'),
  ]);

  await liNa.line('good');
  await Promise.all(
    phones.map(async ({ page }) => {
      await back(page);
      await toTab(page, '统计');
      await press(page, /^线索客户名单/);
      await expect(card(page, GARAGE)).toBeVisible();
    }),
  );
  await liNa.line('none');
  await Promise.all([changeStatus(wangLei.page), addNote(liNa.page), addTag(owner.page)]);
  await Promise.all([
    convertAndEnd(wangLei, company),
    toCustomers(liNa.page).then(() => addCustomer(liNa.page)),
    toCustomers(owner.page).then(async () => {
      await open(owner.page, HOTEL);
      await press(owner.page, '编辑');
      await expect(field(owner.page, '对接人姓名')).toHaveValue('阿依古丽');
      await change(owner.page, '对接人姓名', '古丽娜');
    }),
  ]);
  await liNa.line('good');

  for (const { page } of phones) {
    for (const queue of ['pending_customer_ops', 'pending_lead_ops'])
      await expect
        .poll(() => page.evaluate((key) => globalThis.__device.session.read(key), queue), { timeout: 30_000 })
        .toMatch(/^\[\]$|^null$/);
  }
  const [first, ...others] = await Promise.all(phones.map(({ page }) => lookAround(page)));
  for (const other of others) expect(other).toEqual(first);
  expect(first).toMatchObject({
    list: [BAKERY, HOTEL, PHARMACY].map((name) => expect.stringContaining(name)),
    customer: expect.stringMatching(/古丽娜.*13899990002.*总经理.*2张/),
    visits: expect.arrayContaining(
      ['初访', '看了配电房', '约了下周看方案', '陪同拜访'].map((note) => expect.stringContaining(note)),
    ),
    shared: expect.stringMatching(/总拜访客户：3个\s+实地：5次\s+电话：1次\s+待跟进：3个/),
    statuses: expect.stringContaining('共 3 个客户'),
    visited: expect.stringMatching(/ 5 实地拜访 1 电话拜访 6 总拜访/),
    ranking: expect.stringMatching(/王磊 2 .*李娜 1 .*王磊 3 .*李娜 2 .*马志强 1 /),
    leads: [expect.stringContaining('已转正式'), expect.stringMatching(/已发合同 有意向.*有意向，需报价/)],
  });
  const ask = async (path: string) => (await company.as(people.wangLei).get(`/api/v1/${path}`)).data;
  const { list } = (await ask('customers')) as {
    list: { id: string; shopSignName: string; sitePhotos: [] }[];
  };
  const [hotel, bakery] = [HOTEL, BAKERY].map((name) =>
    list.find(({ shopSignName }) => shopSignName === name)!,
  );
  expect(bakery!.sitePhotos).toHaveLength(1);
  const entries: { mediaUrls: string[] }[] = await ask(`customer-timeline?customer_id=${hotel!.id}`);
  expect(entries.flatMap(({ mediaUrls }) => mediaUrls)).toHaveLength(1);
});
