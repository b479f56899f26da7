import type { Page } from '@playwright/test';

import { expect, test } from './fixtures';

const PHONE = '13900000005';

/** Moves the app to the background and back, after which it sends a request to the backend. */
const comeBack = (page: Page) =>
  page.evaluate(() => {
    globalThis.__device.appState.set('background');
    globalThis.__device.appState.set('active');
  });

test.describe('session ended by the backend', () => {
  for (const { title, end } of [
    { title: '已被强制下线', end: 'revoke' },
    { title: '账号已被禁用', end: 'disable' },
    { title: '系统维护中', end: 'maintenance' },
  ] as const) {
    test(`shows "${title}" and the sign-in`, async ({ page, openApp, company, shot }) => {
      await openApp({ signedInAs: PHONE });
      await expect(page.getByRole('tab')).toHaveCount(3);
      if (end === 'revoke') company.revokeSessions(PHONE);
      if (end === 'disable') company.db.update('users', PHONE, { status: 'disabled' });
      if (end === 'maintenance') company.setSetting('maintenance', true);
      await comeBack(page);
      await expect(page.getByRole('dialog')).toContainText(title);
      await expect(page).toHaveURL(/\/network-login/);
      await shot(`session-${end}`);
      await page.getByRole('button', { name: '确定' }).tap();
      await expect(page.getByRole('dialog')).toHaveCount(0);
    });
  }
});

test.describe('position and app start', () => {
  test.use({ geolocation: { latitude: 39.4677, longitude: 75.9938 }, permissions: ['geolocation'] });

  test('are reported to the backend when the app opens', async ({ page, openApp, company }) => {
    await openApp({ signedInAs: PHONE });
    await expect(page.getByRole('tab')).toHaveCount(3);
    const bodies = (path: string) =>
      company.requests.filter((seen) => seen.path === path).map(({ body }) => body);
    await expect
      .poll(() => bodies('/api/v1/auth/location-heartbeat'))
      .toEqual([{ gpsLng: 75.996768, gpsLat: 39.467938 }]);
    await expect.poll(() => bodies('/api/v1/auth/app-open')).toEqual([{}]);
  });
});

test('reports pending exports at the next start, in batches of 50', async ({ openApp, company }) => {
  const waiting = Array.from({ length: 120 }, (_, count) => ({
    module: '线索客户',
    kind: 'export',
    count,
    entity: 'leads_export',
    occurredAt: '2026-03-05T01:00:00.000Z',
  }));
  await openApp({ signedInAs: PHONE, entries: { data_exit_audit_queue_v1: JSON.stringify(waiting) } });
  const received = () =>
    company.db
      .all<{ count: number }>('SELECT count FROM data_exits ORDER BY rowid')
      .map(({ count }) => count);
  await expect.poll(received).toEqual(waiting.map(({ count }) => count));
  const posts = company.requests.filter(({ path }) => path === '/api/v1/client-data-exit/log');
  expect(posts).toHaveLength(3);
});

test("a forced update signs out, can't be dismissed, and opens the installer", async ({
  page,
  openApp,
  company,
  shot,
}) => {
  company.publishVersion({
    version: '9.0.0',
    code: 900,
    force: true,
    notes: '更快',
    apk: Buffer.alloc(400_000),
  });
  const release = company.faults.hold('GET /uploads/');
  await openApp({ signedInAs: PHONE });
  const dialog = page.getByRole('dialog');
  await expect(dialog).toContainText('必须升级到 9.0.0 后才能继续使用');
  await expect(page).toHaveURL(/\/network-login/);
  await page.keyboard.press('Escape');
  await expect(dialog).toHaveCount(0);
  await expect(dialog).toContainText('必须升级到 9.0.0 后才能继续使用');

  await page.getByRole('button', { name: '立即更新' }).tap();
  await expect(dialog).toContainText('正在下载新版本');
  await page.waitForTimeout(300);
  await shot('update-download');
  release();
  await expect(dialog).toContainText('正在安装更新');
  await expect.poll(() => page.evaluate(() => globalThis.__device.appUpdater.installed.length)).toBe(1);
  await expect(dialog).toHaveCount(0);
});

test('an optional update is offered once a day', async ({ page, openApp, company, shot }) => {
  company.publishVersion({ version: '9.0.0', code: 900, notes: '更快', apk: Buffer.alloc(1000) });
  await openApp({ signedInAs: PHONE });
  await expect(page.getByRole('dialog')).toContainText('有新版本 9.0.0 可下载。', { timeout: 15_000 });
  await shot('update-offer');
  await page.getByRole('button', { name: '稍后再说' }).tap();

  const asked = () => company.requests.filter(({ path }) => path === '/api/v1/app/check-update').length;
  const before = asked();
  await page.reload();
  // One request comes from the guard, the other from the daily update offer.
  await expect.poll(asked, { timeout: 20_000 }).toBe(before + 2);
  await page.waitForTimeout(300);
  await expect(page.getByRole('tab')).toHaveCount(3);
  await expect(page.getByRole('dialog')).toHaveCount(0);
});
