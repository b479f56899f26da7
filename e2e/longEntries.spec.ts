import type { Page } from '@playwright/test';

import { expect, test } from './fixtures';

const KEY = 'local_customers';
/** Returns a value so long that the browser stores it as a file. */
const listOf = (name: string) =>
  JSON.stringify([{ id: 'local_1', shop_sign_name: name, notes: '用电'.repeat(600_000) }]);
const isStored = (page: Page, text: string) =>
  page.evaluate(
    async ([key, wanted]) => (await globalThis.__device.session.read(key)) === wanted,
    [KEY, text],
  );

test('every browser tab reads the latest version of a long list', async ({ page, context, openApp }) => {
  await openApp({ edition: 'offline', entries: { [KEY]: listOf('甲') }, at: '/nowhere' });
  await page.waitForFunction(() => globalThis.__device?.session);
  expect(await isStored(page, listOf('甲'))).toBe(true);

  const other = await context.newPage();
  await other.goto('/nowhere');
  await other.waitForFunction(() => globalThis.__device?.session);
  await other.evaluate((entries) => globalThis.__device.session.store({ entries }), { [KEY]: listOf('乙') });
  expect(await isStored(page, listOf('乙'))).toBe(true);
  await page.evaluate((entries) => globalThis.__device.session.store({ entries }), { [KEY]: '[]' });
  expect(await isStored(other, '[]')).toBe(true);
});
