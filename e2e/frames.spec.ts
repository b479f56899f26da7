import { expect, test } from './fixtures';

for (const { edition, signedInAs } of [
  { edition: 'network', signedInAs: '13900000005' },
  { edition: 'offline', signedInAs: '13800138000' },
] as const) {
  test(`${edition}: shows the three tabs`, async ({ page, openApp, shot }) => {
    await openApp({ edition, signedInAs });
    await expect(page.getByRole('tab')).toHaveText([/客户/, /统计/, /我的/]);
    await shot(`tabs-${edition}`);
    await page.getByRole('tab', { name: '我的' }).tap();
    await expect(page.getByRole('heading', { name: '我的' })).toBeVisible();
    expect(new URL(page.url()).pathname).toBe(edition === 'network' ? '/network/profile' : '/profile');
  });
}

test('offline: redirects to the sign-in when nobody is signed in', async ({ page, openApp }) => {
  await openApp({ edition: 'offline', at: '/stats' });
  await expect(page).toHaveURL(/\/offline-login/);
});

for (const { who, signedInAs, at, leadsTo } of [
  { who: 'a signed-out user', at: '/network/stats', leadsTo: '/network-login' },
  {
    who: 'an account without a name',
    signedInAs: '13900000011',
    at: '/network',
    leadsTo: '/network/realname',
  },
  {
    who: 'an account with a password to change',
    signedInAs: '13900000012',
    at: '/network/users',
    leadsTo: '/network/change-password',
  },
]) {
  test(`network: redirects ${who} to ${leadsTo}`, async ({ page, openApp }) => {
    await openApp({ signedInAs, at });
    await expect(page).toHaveURL(new RegExp(`${leadsTo}\\b`));
  });
}

test('network: a forced password change also blocks screens outside the tabs', async ({ page, openApp }) => {
  await openApp({ signedInAs: '13900000005' });
  await page
    .getByRole('article')
    .first()
    .tap({ position: { x: 100, y: 20 } });
  const edit = page.getByRole('button', { name: /编辑/ }).first();
  await expect(edit).toBeVisible();
  await page.evaluate(() => globalThis.__device.session.store({ entries: { force_change_password: '1' } }));
  await edit.tap();
  await expect(page).toHaveURL(/\/network\/change-password\b/);
});
