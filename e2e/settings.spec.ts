import { people } from '../server/company/seed/people';
import { expect, expectMessage, press, test } from './fixtures';

for (const [edition, at, signIn] of [
  ['offline', '/profile', /\/(offline-)?login/],
  ['network', '/network/profile', /\/network-login/],
] as const) {
  test(`${edition}: keeps a setting after a restart, and signing out leads to the sign-in`, async ({
    page,
    openApp,
  }) => {
    await openApp({ edition, signedInAs: people.wangLei, at });
    const addButton = page.getByRole('switch', { name: '显示新建客户按钮' });
    const openButtons = async () => {
      await press(page, '设置');
      // This button appears a moment after the others and moves those below it.
      await page.getByRole('button', { name: 'App 安全锁' }).waitFor();
      await press(page, '悬浮按钮设置');
    };
    await openButtons();
    await expect(page.getByRole('button', { name: '清除本地数据' })).toHaveCount(
      edition === 'offline' ? 1 : 0,
    );
    await addButton.tap();
    await expect
      .poll(() => page.evaluate(() => globalThis.__device.session.read('show_add_button')))
      .toBe('false');

    await page.goto(at);
    await openButtons();
    await expect(addButton).not.toBeChecked();
    await press(page, '返回');
    await press(page, '退出登录');
    await press(page, '确认退出');
    await expect(page).toHaveURL(signIn);
    await page.goto(at);
    await expect(page).toHaveURL(signIn);
  });
}

test('wiping the local data removes all customers and leaves no way back', async ({ page, openApp }) => {
  const customers = [{ id: 'local_1', shop_sign_name: '昆仑酒店' }];
  await openApp({ edition: 'offline', signedInAs: people.wangLei, customers, at: '/profile' });
  await press(page, '设置');
  await press(page, '清除本地数据');
  await expectMessage(page, '确定要继续吗？');
  await expectMessage(page, '此操作不可恢复');
  await expectMessage(page, '本地数据已清除，即将返回登录页');
  // The consent was deleted too, so the network sign-in asks for it again.
  await expect(page.getByText('同意后可进入登录页')).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(page.getByText('清除所有本地数据')).toHaveCount(0);
  expect(await page.evaluate(() => globalThis.__device.session.read('local_customers'))).toBeNull();
});
