import { people } from '../server/company/seed/people';
import { expect, test } from './fixtures';

test('a listed customer opens on a line that never answers, and follows the answer when it comes', async ({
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
  const held = page.getByText('网络未响应，显示的是上次读取的内容').last();
  await expect(page.getByRole('heading', { name: '戈壁旅馆' })).toBeVisible({ timeout: 5_000 });
  await expect(held).toBeVisible();
  await shot('customer-held');
  release();
  await expect(page.getByRole('heading', { name: '绿洲旅馆' })).toBeVisible();
  await expect(held).toBeHidden();
});
