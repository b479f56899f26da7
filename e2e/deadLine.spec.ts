import { people } from '../server/company/seed/people';
import { expect, field, press, test } from './fixtures';

test("opens a cached customer while the backend doesn't answer, then shows the new data", async ({
  page,
  company,
  openApp,
  shot,
}) => {
  const { data } = await company.as(people.wangLei).post('/api/v1/customers', { shopSignName: '戈壁旅馆' });
  await openApp({ signedInAs: people.wangLei });
  const card = page.getByRole('article', { name: '戈壁旅馆' });
  await expect(card).toBeVisible();
  await company.as(people.wangLei).put(`/api/v1/customers/${data.id}`, { shopSignName: '绿洲旅馆' });
  const release = company.faults.hold(/./);
  await card.getByText('戈壁旅馆').tap();
  const banner = page.getByText('网络未响应，显示的是上次读取的内容').last();
  await expect(page.getByRole('heading', { name: '戈壁旅馆' })).toBeVisible({ timeout: 5_000 });
  await expect(banner).toBeVisible();
  await shot('customer-held');
  release();
  await expect(page.getByRole('heading', { name: '绿洲旅馆' })).toBeVisible();
  await expect(banner).toBeHidden();
});

test('shows the visit form only once its customer has loaded', async ({ page, company, openApp, shot }) => {
  const fields = { shopSignName: '戈壁旅馆', customerStatus: '我方已签约', contractDate: '2025-03-04' };
  const { data } = await company.as(people.wangLei).post('/api/v1/customers', fields);
  company.faults.refuse(/./);
  await openApp({ signedInAs: people.wangLei, at: `/customer-followup?id=${data.id}` });
  const retry = page.getByRole('button', { name: '重新加载' });
  await expect(retry).toBeVisible();
  await expect(page.getByRole('button', { name: /^(保存|客户状态)/ })).toHaveCount(0);
  await shot('visit-unread');
  company.faults.clear();
  await retry.tap();
  await expect(page.getByText('2025年3月4日')).toBeVisible();
});

test('asks before discarding a trip that was typed or edited', async ({ page, company, openApp }) => {
  await openApp({ signedInAs: people.wangLei, at: '/fuel-cost' });
  const trip = page.getByRole('article').first();
  await expect(trip).toBeVisible();
  company.faults.refuse(/./);
  const question = page.getByRole('dialog').filter({ hasText: '尚未保存' });
  await press(page, '添加行车记录');
  await field(page, '行驶里程 (km)').fill('52');
  await press(page, '关闭');
  await press(page, '返回');
  await question.getByRole('button', { name: '取消' }).tap();
  await press(page, '添加行车记录');
  await expect(field(page, '行驶里程 (km)')).toHaveValue('52');
  await press(page, '关闭');

  await trip.tap();
  await press(page, '编辑');
  await field(page, '里程数 (km)').fill('60');
  await page.keyboard.press('Escape');
  await question.getByRole('button', { name: '取消' }).tap();
  await expect(field(page, '里程数 (km)')).toHaveValue('60');
});
