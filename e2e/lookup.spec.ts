import type { Page } from '@playwright/test';

import { KEYS } from '../server/outside/lookup/keys.mjs';
import { expect, expectMessage, test } from './fixtures';

const tap = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last().tap();

for (const edition of ['network', 'offline'] as const) {
  test(`${edition}: adds a found company as a lead, fills in its data and keeps it in the history`, async ({
    page,
    openApp,
  }) => {
    const name = '疏勒县昆仑农机有限责任公司';
    await openApp({ edition, signedInAs: '13900000005', at: '/company-search' });
    const secrets = { app_api_keys: JSON.stringify({ llmApiKey: KEYS.llm }) };
    await page.getByRole('searchbox').waitFor();
    await page.evaluate((stored) => globalThis.__device.session.store(stored), { entries: {}, secrets });

    await page.getByRole('searchbox').fill('昆仑');
    await tap(page, name);
    await tap(page, '一键填写到线索客户');
    await expectMessage(page, `「${name}」已加入线索客户名单`);

    await tap(page, '批量查询');
    await page.getByPlaceholder('搜索客户名称...').fill('农机');
    await expect(page.getByRole('checkbox', { name })).toContainText('0998-6571120');
    await page.getByRole('checkbox', { name }).tap();
    await tap(page, '查询(1)');
    await expect(page.getByText(`企业：${name}`)).toBeVisible();
    await tap(page, '一键填写');
    await expectMessage(page, '已更新：地址、法人、手机号');

    await page.goto('/company-search-records');
    await tap(page, '查看详情');
    await expect(page.getByRole('dialog')).toContainText('农业机械销售与维修');
    await tap(page, '关闭');
    await tap(page, '删除');
    await page.getByRole('dialog').getByRole('button', { name: '删除' }).tap();
    await expect(page.getByText('暂无查询记录')).toBeVisible();
  });
}
