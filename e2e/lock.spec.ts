import type { Page } from '@playwright/test';

import { expect, test } from './fixtures';

const PHONE = '13900000005';

const lockTitle = (page: Page) => page.getByRole('heading', { name: '已锁定' });
/** Confirms the system's fingerprint prompt. */
const touchSensor = (page: Page) => page.getByRole('button', { name: '按下指纹' }).tap();

async function leaveFor(page: Page, minutes: number) {
  await page.evaluate((ms) => {
    globalThis.__device.appState.set('background');
    const now = Date.now;
    Date.now = () => now() + ms;
    globalThis.__device.appState.set('active');
  }, minutes * 60_000);
}

test('locks the app at startup by the cached setting, without network', async ({
  page,
  openApp,
  company,
  shot,
}) => {
  company.faults.refuse(/./);
  const entries = { app_lock_cfg_cache: '{"enabled":true,"timeoutMinutes":5}', app_lock_cfg_at: '1000' };
  await openApp({ signedInAs: PHONE, entries });
  await expect(page.getByText('为保护客户资料，打开 App 需验证身份')).toBeVisible();
  await page.getByRole('button', { name: '取消' }).tap();
  await expect(page.getByText('验证未通过，请重试')).toBeVisible();
  await shot('lock');
  await page.keyboard.press('Escape');
  await page.keyboard.press('Tab');
  await expect(page.locator('[role=tab]:focus')).toHaveCount(0);
  await expect(lockTitle(page)).toBeVisible();

  await page.getByRole('button', { name: '指纹验证' }).tap();
  await touchSensor(page);
  await expect(lockTitle(page)).toHaveCount(0);
  await expect(page.getByRole('tab')).toHaveCount(3);
});

test('locks again after five minutes in the background, and allows signing out instead', async ({
  page,
  openApp,
  company,
}) => {
  company.setSetting('app_lock_enabled', true);
  await openApp({ signedInAs: PHONE });
  await touchSensor(page);
  await expect(page.getByRole('tab')).toHaveCount(3);
  await page.evaluate(() => globalThis.__device.biometrics.answer('fail'));

  await leaveFor(page, 4);
  await page.waitForTimeout(500);
  await expect(lockTitle(page)).toHaveCount(0);
  await leaveFor(page, 5);
  await expect(page.getByText('离开超过 5 分钟，需验证身份后继续')).toBeVisible();
  await page.getByRole('button', { name: '退出登录' }).tap();
  await expect(page).toHaveURL(/\/network-login/);
  await expect(lockTitle(page)).toHaveCount(0);
});

test('signing out from the lock leaves no way back to earlier screens', async ({ page, openApp }) => {
  const entries = { app_lock_user_enabled: '1' };
  await openApp({ edition: 'offline', signedInAs: PHONE, entries });
  await touchSensor(page);
  await page.getByRole('button', { name: '添加' }).first().tap();
  await expect(page).toHaveURL(/\/customer-create/);
  await page.evaluate(() => globalThis.__device.biometrics.answer('fail'));
  await leaveFor(page, 5);
  await page.getByRole('button', { name: '退出登录' }).tap();
  await expect(page).toHaveURL(/\/offline-login/);
  await expect(lockTitle(page)).toHaveCount(0);
  await page.keyboard.press('Escape');
  await page.goBack();
  await page.waitForTimeout(300);
  await expect(page).toHaveURL(/\/offline-login/);
});

test('never locks a phone without an enrolled fingerprint', async ({ page, openApp, company }) => {
  company.setSetting('app_lock_enabled', true);
  await page.addInitScript(() => {
    const enrol = setInterval(() => globalThis.__device?.biometrics?.set({ enrolled: false }), 1);
    setTimeout(() => clearInterval(enrol), 3000);
  });
  await openApp({ signedInAs: PHONE });
  await expect(page.getByRole('tab')).toHaveCount(3);
  await leaveFor(page, 60);
  await page.waitForTimeout(500);
  await expect(lockTitle(page)).toHaveCount(0);
});

test('shows the watermark in the network edition only, and lets touches through', async ({
  page,
  openApp,
  company,
  shot,
}) => {
  company.setSetting('watermark_config', { appEnabled: true });
  await openApp({ signedInAs: PHONE });
  const watermark = page.getByTestId('watermark');
  await expect(watermark).toContainText(/王磊 · \*\*\*\*0005 · \d{4}-\d{2}-\d{2}/);
  await page.getByRole('tab', { name: '我的' }).tap();
  await expect(page).toHaveURL(/\/network\/profile/);
  await shot('watermark');

  await openApp({ edition: 'offline', signedInAs: PHONE });
  await expect(page.getByRole('tab')).toHaveCount(3);
  await page.waitForTimeout(500);
  await expect(watermark).toHaveCount(0);
});
