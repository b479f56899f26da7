import type { Page } from '@playwright/test';

import { people } from '../server/company/seed/people';
import {
  choose,
  expect,
  expectMessage,
  field,
  fillInCustomer,
  pdf,
  pickFiles,
  picture,
  press,
  test,
} from './fixtures';

const contract = pdf('购售电合同.pdf');

const storedCustomers = (page: Page) =>
  page.evaluate(async () => JSON.parse((await globalThis.__device.session.read('local_customers')) ?? '[]'));

for (const edition of ['offline', 'network'] as const) {
  test(`${edition}: saves a new customer with a photo, a contract and a follow-up date`, async ({
    page,
    openApp,
    company,
    shot,
  }) => {
    const name = '天山国际大酒店';
    await openApp({ edition, signedInAs: people.wangLei, at: '/customer-create' });
    await press(page, '保存');
    await expectMessage(page, '请输入门头名称');
    await expect(page.getByRole('alert')).toHaveText('请输入门头名称');

    await fillInCustomer(page, name);
    await expect(page.getByRole('button', { name: '所属地区 疏勒县' })).toBeVisible();
    await press(page, '添加照片');
    await pickFiles(page, '从相册选择', picture('a.png'), picture('b.png'));
    await press(page, '删除照片1');
    await press(page, '添加');
    await pickFiles(page, '从文件管理选择', contract);
    await expect(page.getByText(contract.name)).toBeVisible();
    await expect(page.getByRole('dialog')).toHaveCount(0);
    await shot(`form-${edition}`);
    await press(page, '保存');
    await expect(page.getByRole('dialog')).toContainText('客户已保存，并同步到系统日历');
    await expect(page).not.toHaveURL(/customer-create/);

    expect(await page.evaluate(() => globalThis.__device.calendar.events())).toMatchObject([
      { title: `【Kelvane】拜访 - ${name}` },
    ]);
    if (edition === 'offline') {
      const [customer] = await storedCustomers(page);
      expect(customer).toMatchObject({
        shop_sign_name: name,
        route: '疏勒县',
        site_photos: [expect.any(String)],
      });
      return;
    }
    const { data } = await company
      .as(people.wangLei)
      .get(`/api/v1/customers?keyword=${encodeURIComponent(name)}`);
    expect(data.list).toMatchObject([
      { sitePhotos: [expect.stringContaining('/uploads/')], monthlyVolume: 12.5 },
    ]);
    const files = await company
      .as(people.wangLei)
      .get(`/api/v1/customer-files?customerId=${data.list[0].id}`);
    expect(files.data).toContainEqual(expect.objectContaining({ fileName: contract.name }));
  });
}

test('saves an unfinished customer as a draft, then completes it', async ({ page, openApp, shot }) => {
  await openApp({ edition: 'offline', signedInAs: people.wangLei, at: '/customer-create' });
  await field(page, '门头对外名称').fill('昆仑饭店');
  await choose(page, '客户状态', '我方已签约');
  await field(page, '峰段价格').fill('0.41');
  // Choosing the current value again changes nothing.
  await choose(page, '客户状态', '我方已签约');
  await expect(field(page, '峰段价格')).toHaveValue('0.41');
  await page.keyboard.press('Escape');
  await expect(page.getByRole('dialog')).toContainText('当前填写的内容尚未保存');
  await shot('form-leave');
  await press(page, '取消');
  await press(page, '暂存');
  await expect(page).not.toHaveURL(/customer-create/);

  const [draft] = await storedCustomers(page);
  await page.goto(`/customer-edit?id=${draft.id}`);
  await expect(page.getByRole('heading', { name: '编辑客户' })).toBeVisible();
  await expect(page.getByRole('button', { name: '客户状态 我方已签约' })).toBeVisible();
  await shot('form-draft');
  await choose(page, '客户状态', '待跟进');
  await fillInCustomer(page, '昆仑饭店');
  await press(page, '保存');
  await expect(page.getByRole('dialog')).toContainText('客户已保存');
  expect(await storedCustomers(page)).toMatchObject([{ id: draft.id, status: '待跟进', isDraft: false }]);
});

test('converts a lead to a customer offline, and uploads it after reconnecting', async ({
  page,
  openApp,
  company,
  shot,
}) => {
  const caller = company.as(people.wangLei);
  const { data: lead } = await caller.post('/api/v1/leads', { name: '帕米尔面粉厂', phone: '13700137000' });
  await openApp({ signedInAs: people.wangLei, at: `/customer-create?convertFrom=${lead.id}` });
  await expect(field(page, '门头对外名称')).toHaveValue('帕米尔面粉厂');
  await expect(field(page, '手机号码')).toHaveValue('13700137000');
  await company.offline();
  await page.evaluate(() => globalThis.__device.network.set(false));
  await fillInCustomer(page, '帕米尔面粉厂');
  await shot('form-no-network');
  await press(page, '保存');
  await expect(page.getByRole('dialog')).toContainText('客户已保存');
  await company.online();
  await page.evaluate(() => globalThis.__device.network.set(true));
  await expect
    .poll(async () => (await caller.get(`/api/v1/leads/${lead.id}`)).data.convertedTo)
    .toEqual(expect.any(String));
});

test("disables saving while the customer can't be loaded", async ({ page, openApp, company, shot }) => {
  const { data } = await company
    .as(people.wangLei)
    .post('/api/v1/customers', { shopSignName: '喀喇昆仑宾馆' });
  company.faults.refuse(`GET /api/v1/customers/${data.id}`);
  await openApp({ signedInAs: people.wangLei, at: `/customer-create?editId=${data.id}` });
  await expect(page.getByText('加载失败，请检查网络')).toBeVisible();
  for (const name of ['暂存', '保存'])
    await expect(page.getByRole('button', { name, exact: true })).toBeDisabled();
  await shot('form-missing');
  company.faults.clear();
  await press(page, '重新加载');
  await expect(field(page, '门头对外名称')).toHaveValue('喀喇昆仑宾馆');
});

test('accepts more text in a visit note that is already long', async ({ page, openApp, company }) => {
  const caller = company.as(people.wangLei);
  const { data } = await caller.post('/api/v1/customers', { shopSignName: '喀喇昆仑宾馆' });
  const visit = { customer_id: data.id, type: '实地拜访', content: '约好下周再来。'.repeat(80) };
  await caller.post('/api/v1/customer-timeline', visit);
  await openApp({ signedInAs: people.wangLei, at: `/customer-create?editId=${data.id}` });
  const note = page.getByPlaceholder('请输入拜访内容...');
  await expect(note).toHaveValue(/约好下周再来/);
  await note.press('Control+End');
  await note.pressSequentially('老板出差');
  await expect(note).toHaveValue(/老板出差$/);
});

test('keeps an unsaved customer as a draft when the session ends', async ({ page, openApp, company }) => {
  await openApp({ signedInAs: people.wangLei, at: '/customer-create' });
  await field(page, '门头对外名称').fill('慕士塔格茶馆');
  company.revokeSessions(people.wangLei);
  await page.evaluate(() => {
    globalThis.__device.appState.set('background');
    globalThis.__device.appState.set('active');
  });
  await expect(page).toHaveURL(/network-login/);
  await expect
    .poll(() => storedCustomers(page))
    .toMatchObject([{ shop_sign_name: '慕士塔格茶馆', isDraft: true }]);
});
