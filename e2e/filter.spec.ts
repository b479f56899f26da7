import type { Page } from '@playwright/test';

import { people } from '../server/company/seed/people';
import { expect, test, touchDown } from './fixtures';

const filterButton = (page: Page) => page.getByRole('button', { name: /^筛选：/ });
const selector = (page: Page) => page.getByRole('dialog');
const scope = (page: Page, name: string) => selector(page).getByRole('button', { name });
const rows = (page: Page) => selector(page).getByRole('checkbox');

/** Waits until the list and its filter button are visible. */
async function ready(page: Page) {
  await expect(page.getByText(/^(录入人: .*|暂无客户数据)$/).first()).toBeVisible();
  await expect(filterButton(page)).toBeVisible();
}

/** Opens the filter. A minimized button needs a second tap. */
async function openSelector(page: Page) {
  await expect(async () => {
    await filterButton(page).tap();
    await expect(selector(page)).toBeVisible({ timeout: 1_000 });
  }).toPass();
}

const place = async (page: Page) => {
  const box = await filterButton(page).boundingBox();
  return box && { x: box.x, y: box.y };
};

test('the filter button snaps to the side, shrinks and keeps its place after a restart', async ({
  page,
  openApp,
  shot,
}) => {
  await openApp({ signedInAs: people.wangLei, at: '/network' });
  await ready(page);
  const label = page.getByText('仅看本组');
  await expect(label).toBeVisible();
  const { x, y } = (await place(page))!;
  const finger = await touchDown(page, { x: x + 20, y: y + 20 });
  await finger.moveTo({ x: 120, y: 300 });
  await finger.lift();
  await expect.poll(() => place(page)).toEqual({ x: 8, y: 280 });
  await expect(label).toBeHidden();
  await shot('filter-small');

  await page.reload();
  await ready(page);
  expect(await place(page)).toEqual({ x: 8, y: 280 });
  await filterButton(page).tap();
  await expect(label).toBeVisible();
  await expect(selector(page)).toBeHidden();
});

for (const { who, phone, scopes, persons, offered } of [
  {
    who: 'an administrator',
    phone: people.admin,
    scopes: 6,
    persons: 15,
    offered: { 按小组查看: 4, 按团队查看: 2 },
  },
  { who: 'a team owner', phone: people.kashgarOwner, scopes: 4, persons: 9, offered: { 按小组查看: 2 } },
  { who: 'a salesperson', phone: people.wangLei, scopes: 5, persons: 3, offered: { 按小组查看: 2 } },
]) {
  test(`${who} can choose from the people and groups that the backend offers`, async ({
    page,
    company,
    openApp,
    shot,
  }) => {
    company.setSetting('floating_filter_scope', 'team');
    await openApp({ signedInAs: phone, at: '/network' });
    await ready(page);
    await openSelector(page);
    await expect(selector(page).getByRole('button', { name: /^(仅看|按|全部人员)/ })).toHaveCount(scopes);
    await scope(page, '按用户名查看').tap();
    await expect(page.getByText(`全选人员（${persons}）`)).toBeVisible();
    for (const [name, count] of Object.entries(offered)) {
      await scope(page, name).tap();
      await expect(rows(page)).toHaveCount(count);
    }
    await shot(`filter-${phone}`);
  });
}

test('keeps the chosen people on other tabs until the filter is reset', async ({ page, openApp }) => {
  await openApp({ signedInAs: people.admin, at: '/network' });
  await ready(page);
  await openSelector(page);
  await scope(page, '按用户名查看').tap();
  const search = selector(page).getByRole('searchbox');
  for (const name of ['王磊', '李娜']) {
    await search.fill(name);
    await rows(page).tap();
  }
  await expect(page.getByText('已选 2 项，不选=全部人员')).toBeVisible();
  await scope(page, '确定').tap();

  await page.getByRole('tab', { name: '统计' }).tap();
  await expect(page.getByText('指定人员 · 2 人')).toBeVisible();
  await openSelector(page);
  await scope(page, '重置').tap();
  await expect(selector(page).getByRole('heading')).toHaveText('筛选 · 查看范围');
  await page.keyboard.press('Escape');
  await expect(filterButton(page)).toHaveAccessibleName(/全部人员/);
});

test('offline: lists the people known on the phone, and shows a banner until it is closed', async ({
  page,
  openApp,
  shot,
}) => {
  await openApp({ edition: 'offline', signedInAs: '13800138000', at: '/' });
  await ready(page);
  await page.evaluate(() => globalThis.__device.network.set(false));
  await expect(page.getByText('离线模式')).toBeVisible();
  await openSelector(page);
  await scope(page, '按用户名查看').tap();
  await expect(rows(page)).toHaveText([/当前用户/, /王磊/]);
  await shot('filter-offline');
  await scope(page, '确定').tap();
  await page.getByRole('button', { name: '关闭提示' }).tap();
  await expect(page.getByText('离线模式')).toBeHidden();
});

test('the list shows the scope named on the filter button, and follows a new choice', async ({
  page,
  openApp,
}) => {
  await openApp({ signedInAs: people.kashgarOwner });
  await expect(filterButton(page)).toHaveAccessibleName(/仅看本人/);
  await ready(page);
  await expect(page.getByText('录入人: 王磊')).toHaveCount(0);
  await openSelector(page);
  await scope(page, '全部人员').tap();
  await expect(page.getByText('录入人: 王磊').first()).toBeVisible();
});

test("doesn't suggest adding a first customer when the chosen colleague has none", async ({
  page,
  openApp,
}) => {
  await openApp({ signedInAs: people.kashgarOwner });
  await ready(page);
  await openSelector(page);
  await scope(page, '按用户名查看').tap();
  await rows(page).filter({ hasText: '冯雪' }).tap();
  await scope(page, '确定').tap();
  await expect(page.getByText('没有符合条件的客户，可以换个筛选条件')).toBeVisible();
  await expect(page.getByRole('button', { name: '模板' })).toHaveCount(0);
});
