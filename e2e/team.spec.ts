import type { Page } from '@playwright/test';

import { people } from '../server/company/seed/people';
import { expect, press, test } from './fixtures';
import { storedFor } from './stage';

const NEWCOMER = '13700000001';
/** Contains characters that have to be escaped in a link. */
const TEAM = '和田 A&B / 100% %41';

const text = (page: Page, shown: string | RegExp) => page.getByText(shown).filter({ visible: true }).first();
const sees = (page: Page, shown: string | RegExp) => expect(text(page, shown)).toBeVisible();
const card = (page: Page, name: string) => page.getByRole('article', { name });
const tab = (page: Page, name: string) => page.getByRole('tab', { name, exact: true }).tap();

test('an administrator admits, removes and disables a colleague, whose phone follows each step', async ({
  page: admin,
  browser,
  baseURL,
  openApp,
  company,
}) => {
  test.slow();
  await openApp({ signedInAs: people.admin, at: '/network/profile' });
  await press(admin, '网络版本账号管理');
  await press(admin, '用户管理');
  await press(admin, '新建');
  await admin.getByPlaceholder('手机号（11 位）').fill(NEWCOMER);
  await admin.getByPlaceholder('初始密码').fill('Hetian2026x');
  await admin.getByPlaceholder('实名（登录用户名，可选）').fill('艾力');
  // A tap beside the dialog keeps what was typed.
  await admin.touchscreen.tap(10, 200);
  await press(admin, '创建');
  await expect(card(admin, '艾力')).toContainText('未分配');
  await press(admin, '返回');
  await press(admin, '团队管理');
  await admin.getByPlaceholder('团队名称').fill(TEAM);
  await press(admin, '创建团队');
  await card(admin, TEAM).getByRole('button', { name: '小组' }).tap();
  await sees(admin, `所属团队：${TEAM}`);
  await press(admin, '新建小组');
  await admin.getByPlaceholder('小组名称').fill('墨玉组');
  await press(admin, '保存');
  await expect(card(admin, '墨玉组')).toBeVisible();
  const groupsAt = admin.url();

  const other = await browser.newContext({ baseURL });
  const user = await other.newPage();
  await user.goto('/nowhere');
  await user.waitForFunction(() => globalThis.__device?.session);
  await user.evaluate(
    (stored) => globalThis.__device.session.store(stored),
    storedFor(company, { signedInAs: NEWCOMER }),
  );
  await user.goto('/network/join-request');
  await press(user, '申请加入');
  await press(user, '提交申请');
  await sees(user, `团队：${TEAM}`);

  const decide = (name: string) => admin.getByRole('button', { name, exact: true }).first().tap();
  await admin.goto('/network/join-request');
  await tab(admin, '待审核');
  await decide('拒绝');
  await admin.getByLabel('拒绝理由（选填）').fill('请写明负责区域');
  await press(admin, '确认拒绝');
  await sees(admin, '已拒绝');
  await tab(user, '我的申请');
  await sees(user, '拒绝理由：请写明负责区域');
  await press(user, '重新申请');
  await user.getByLabel('备注（选填）').fill('墨玉县');
  await press(user, '提交申请');
  await sees(user, '备注：墨玉县');
  await press(admin, '刷新');
  await sees(admin, '备注：墨玉县');
  await decide('通过');
  await sees(admin, '已通过，用户已加入');

  await admin.goto(groupsAt);
  await card(admin, '墨玉组').tap();
  await press(admin, '添加成员');
  await admin.getByRole('checkbox', { name: '艾力' }).tap();
  await press(admin, '添加 (1)');
  await sees(admin, '已加入小组');
  await press(user, '返回');
  await press(user, '团队通讯录');
  await sees(user, '我的小组（1 人）');
  await press(user, '返回');
  await press(user, '小组变更记录');
  await sees(user, '小组：墨玉组');
  await user.goto('/network/profile');
  await sees(user, `团队：${TEAM} · 小组：墨玉组`);

  await admin.goto('/network/teams');
  await card(admin, TEAM).getByText(TEAM).tap();
  await press(admin, '移除艾力');
  await sees(admin, `将 艾力（${NEWCOMER}） 移出团队？`);
  await press(admin, '移除');
  await sees(admin, '暂无成员，点右上角添加');
  await user.getByRole('tab').first().tap();
  await user.getByRole('tab').last().tap();
  await sees(user, '消息中心');
  await expect(text(user, '墨玉组')).toBeHidden();

  // Closes the app, so that it doesn't learn of the change from a background request before it is restarted.
  await user.goto('about:blank');
  await admin.goto('/network/users');
  await card(admin, '艾力').getByRole('button', { name: '禁用' }).tap();
  await expect(admin.getByRole('dialog')).toContainText(`确定禁用 艾力（${NEWCOMER}） 吗？`);
  await press(admin, '禁用');
  await expect(card(admin, '艾力')).toContainText('已禁用');
  await user.goto('/network/profile');
  await sees(user, '账号已被禁用');
  await expect(user).toHaveURL(/network-login/);
  await other.close();
});

test('asks before discarding changes to a user', async ({ page, openApp }) => {
  await openApp({ signedInAs: people.admin, at: `/network/user-edit?id=${people.liNa}` });
  const nickname = page.getByPlaceholder('昵称');
  await nickname.fill('小李');
  await press(page, '返回');
  await page.getByRole('dialog').filter({ hasText: '尚未保存' }).getByRole('button', { name: '取消' }).tap();
  await expect(nickname).toHaveValue('小李');
});

test('shows a team and a group that exist although the answer to their creation was lost', async ({
  page,
  openApp,
  company,
}) => {
  await openApp({ signedInAs: people.admin, at: '/network/teams' });
  await expect(card(page, '喀什团队')).toBeVisible();
  company.faults.dropAnswer('POST /api/v1/teams', 1);
  await page.getByPlaceholder('团队名称').fill('和田团队');
  await press(page, '创建团队');
  await card(page, '和田团队').getByRole('button', { name: '小组' }).tap();
  await press(page, '新建小组');
  company.faults.dropAnswer('POST /api/v1/teams', 1);
  await page.getByPlaceholder('小组名称').fill('墨玉组');
  await press(page, '保存');
  await expect(page.getByRole('button', { name: '保存', exact: true })).toBeEnabled();
  await press(page, '取消');
  await expect(card(page, '墨玉组')).toBeVisible();
});
