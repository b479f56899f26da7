import type { Page } from '@playwright/test';

import { people } from '../server/company/seed/people';
import { expect, test } from './fixtures';

const press = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: typeof name === 'string' }).click();
const field = (page: Page, label: string) => page.getByLabel(label, { exact: true });

async function choose(page: Page, label: string, value: string) {
  await press(page, new RegExp(`^${label}`));
  await page.getByRole('radio', { name: value, exact: true }).click();
}

async function pickFiles(
  page: Page,
  source: string,
  files: { name: string; mimeType: string; buffer: Buffer }[],
) {
  const chooser = page.waitForEvent('filechooser');
  await press(page, source);
  await (await chooser).setFiles(files);
}

const DOT =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';
const picture = (name: string) => ({ name, mimeType: 'image/png', buffer: Buffer.from(DOT, 'base64') });
const contract = { name: '购售电合同.pdf', mimeType: 'application/pdf', buffer: Buffer.from('%PDF-1.4') };

/** What every customer needs, as a salesperson enters it. */
async function fillIn(page: Page, name: string) {
  await field(page, '门头对外名称').fill(name);
  await choose(page, '经营类型', '酒店');
  await field(page, '详细地址').fill('喀什地区疏勒县人民东路12号');
  await choose(page, '拜访类型', '实地拜访');
  await field(page, '月预估用电量（万度）').fill('12.5');
  await press(page, '后天');
  await press(page, '领导不在，改天再过来');
}

const storedCustomers = (page: Page) =>
  page.evaluate(async () => JSON.parse((await globalThis.__device.session.read('local_customers')) ?? '[]'));

for (const edition of ['offline', 'network'] as const) {
  test(`${edition}: a customer with photos, a contract and a next date`, async ({
    page,
    openApp,
    company,
    shot,
  }) => {
    const name = '天山国际大酒店';
    await openApp({ edition, signedInAs: people.wangLei, at: '/customer-create' });
    await press(page, '保存');
    await expect(page.getByRole('dialog')).toContainText('请输入门头名称');
    await press(page, '确定');
    await expect(page.getByRole('alert')).toHaveText('请输入门头名称');

    await fillIn(page, name);
    await expect(page.getByRole('button', { name: '所属地区 疏勒县' })).toBeVisible();
    await press(page, '添加照片');
    await pickFiles(page, '从相册选择', [picture('a.png'), picture('b.png')]);
    await press(page, '删除照片1');
    await page.getByRole('button', { name: '添加', exact: true }).last().click();
    await pickFiles(page, '从文件管理选择', [contract]);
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

test('a draft is kept, finished and left without a question', async ({ page, openApp, shot }) => {
  await openApp({ edition: 'offline', signedInAs: people.wangLei, at: '/customer-create' });
  await field(page, '门头对外名称').fill('昆仑饭店');
  await choose(page, '客户状态', '我方已签约');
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
  await fillIn(page, '昆仑饭店');
  await press(page, '保存');
  await expect(page.getByRole('dialog')).toContainText('客户已保存');
  expect(await storedCustomers(page)).toMatchObject([{ id: draft.id, status: '待跟进', isDraft: false }]);
});

test('a lead becomes a customer while the network is gone', async ({ page, openApp, company, shot }) => {
  const caller = company.as(people.wangLei);
  const { data: lead } = await caller.post('/api/v1/leads', { name: '帕米尔面粉厂', phone: '13700137000' });
  await openApp({ signedInAs: people.wangLei, at: `/customer-create?convertFrom=${lead.id}` });
  await expect(field(page, '门头对外名称')).toHaveValue('帕米尔面粉厂');
  await expect(field(page, '手机号码')).toHaveValue('13700137000');
  await company.offline();
  await page.evaluate(() => globalThis.__device.network.set(false));
  await fillIn(page, '帕米尔面粉厂');
  await shot('form-no-network');
  await press(page, '保存');
  await expect(page.getByRole('dialog')).toContainText('客户已保存');
  await company.online();
  await page.evaluate(() => globalThis.__device.network.set(true));
  await expect
    .poll(async () => (await caller.get(`/api/v1/leads/${lead.id}`)).data.convertedTo)
    .toEqual(expect.any(String));
});

test('a customer that cannot be read is not written over', async ({ page, openApp, company, shot }) => {
  const { data } = await company
    .as(people.wangLei)
    .post('/api/v1/customers', { shopSignName: '喀喇昆仑宾馆' });
  company.faults.refuse(`GET /api/v1/customers/${data.id}`);
  await openApp({ signedInAs: people.wangLei, at: `/customer-create?editId=${data.id}` });
  await expect(page.getByRole('dialog')).toContainText('未找到该客户数据');
  await press(page, '确定');
  for (const name of ['暂存', '保存'])
    await expect(page.getByRole('button', { name, exact: true })).toBeDisabled();
  await shot('form-missing');
  company.faults.clear();
  await press(page, '重新加载');
  await expect(field(page, '门头对外名称')).toHaveValue('喀喇昆仑宾馆');
});

test('a session that ends leaves what was typed as a draft', async ({ page, openApp, company }) => {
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
