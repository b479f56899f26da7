import { expect, test } from './fixtures';

const EDITIONS = [
  { edition: 'network', signIn: '网络版本 · 数据云端同步', path: '/network-login' },
  { edition: 'offline', signIn: '离线版本 · 数据本地存储', path: '/offline-login' },
] as const;

for (const { edition, signIn, path } of EDITIONS) {
  test(`the first start of the ${edition} edition asks for consent and leads to its sign-in`, async ({
    page,
    openApp,
    shot,
  }) => {
    await openApp({ edition, agreed: false });
    await expect(page.getByText('Kelvane', { exact: true })).toBeVisible();
    const agree = page.getByRole('button', { name: /请阅读至底部|同意并继续/ });
    await expect(agree).toHaveText('请阅读至底部 (3s)');
    await shot(`agreement-${edition}`);

    page.once('dialog', (dialog) => dialog.accept());
    await page.getByRole('button', { name: '不同意' }).tap();
    await expect(agree).toHaveText('请阅读至底部 (0s)');
    await expect(agree).toBeDisabled();

    await page
      .getByText(/对本(协议|说明)/)
      .last()
      .scrollIntoViewIfNeeded();
    await page.mouse.move(200, 500);
    await page.mouse.wheel(0, 20_000);
    await expect(agree).toHaveText('同意并继续');
    await agree.tap();
    await expect(page.getByText(signIn)).toBeVisible();
    expect(new URL(page.url()).pathname).toBe(path);

    await page.goto('/');
    await expect(page.getByText(signIn)).toBeVisible();
  });
}

test('shows the splash image at startup', async ({ page, openApp, shot }) => {
  await openApp({ signedInAs: '13900000005' });
  await expect(page.locator('img[src*="splash-window"]')).toBeVisible();
  await page.waitForTimeout(500);
  await shot('start-image');
  await expect(page.getByRole('tab', { name: '客户' })).toBeVisible();
});

test('an unknown path shows a page that leads back to the app', async ({ page, openApp }) => {
  await openApp({ at: '/no/such/page' });
  await page.getByRole('link', { name: '返回首页' }).tap();
  await expect(page.getByText('网络版本 · 数据云端同步')).toBeVisible();
});

test("the release build doesn't open the component gallery", async ({ page, openApp }) => {
  await openApp({ at: '/dev-gallery' });
  await expect(page).not.toHaveURL(/dev-gallery/);
});
