import { people } from '../server/company/seed/people';
import { expect, expectMessage, pickFiles, press, pressLong, test } from './fixtures';

const csv = (text: string) => ({ name: '名单.csv', mimeType: 'text/csv', buffer: Buffer.from(text) });

test('imports customers for the chosen owner, and loads the spreadsheet library on first export', async ({
  page,
  company,
  openApp,
}) => {
  await openApp({ signedInAs: people.kashgarOwner });
  await pressLong(page.getByRole('article').first());
  await press(page, '多选编辑');
  await pickFiles(page, '导入', csv('门头名称,电话\n表格酒店,13800000000'));
  await press(page, '指定用户名下');
  await press(page, /^王磊/);
  await expectMessage(page, '成功导入 1 条客户数据');
  const { data } = await company.as(people.wangLei).get('/api/v1/customers?keyword=表格酒店');
  expect(data).toMatchObject({ customers: [{ ownerUserId: people.wangLei, contactPhone: '13800000000' }] });

  // Users who corrected prices in the spreadsheet must be told that these weren't imported.
  await pickFiles(page, '导入', csv('门头名称,电话,合同价格\n表格酒店,13800000000,0.42'));
  await press(page, '指定用户名下');
  await press(page, /^王磊/);
  await expectMessage(page, '1 条已存在，未作改动');

  const library = page.waitForRequest(/xlsx.*\.js/);
  const download = page.waitForEvent('download');
  await press(page, '简约导出');
  await library;
  expect((await download).suggestedFilename()).toMatch(/^简约导出_[\d-]+\.xlsx$/);
  await expectMessage(page, '简约导出成功');
});

test("shows an error, not an empty result, when customers can't be loaded", async ({
  page,
  company,
  openApp,
}) => {
  company.faults.refuse(/customer/);
  await openApp({ signedInAs: people.wangLei, at: '/customer-merge' });
  await expect(page.getByText('加载重复客户失败')).toBeVisible();

  await page.goto('/expiring-customers');
  await expectMessage(page, '加载客户数据失败');
  await expect(page.getByText('暂无即将到期客户')).toHaveCount(0);

  await page.goto('/network/customer-duplicate');
  await page.getByRole('searchbox').fill('昆仑');
  await press(page, '查询');
  await expect(page.getByText('查重失败，请检查网络后重试')).toBeVisible();
  company.faults.clear();
  await press(page, '昆仑');
  await expect(page.getByText('已签三年合同，请勿重复签约')).toBeVisible();
});

test('repeats the backup reminder until it is declined', async ({ page, openApp }) => {
  const entries = { '@last_backup_time': new Date(Date.now() - 15.5 * 86_400_000).toISOString() };
  const customers = [{ id: 'local_1', shop_sign_name: '天山酒店' }];
  await openApp({ edition: 'offline', signedInAs: '13800138000', customers, entries });
  await expectMessage(page, '您已 15 天未备份数据，建议尽快备份。');
  await expect(page).toHaveURL(/wifi-sync/);
  await page.keyboard.press('Escape');
  await expect(page.getByText('重要备份提醒')).toBeVisible();
  await press(page, '取消');
  await expect(page.locator('[role="dialog"]')).toHaveCount(0);

  await page.getByRole('tab', { name: '我的' }).tap();
  await page.getByRole('tab', { name: '客户' }).tap();
  await press(page, '添加客户');
  await expect(page.getByText('智能填写')).toBeVisible();
  await expect(page.locator('[role="dialog"]')).toHaveCount(0);
});
