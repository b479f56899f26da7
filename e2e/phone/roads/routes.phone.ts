import fs from 'node:fs';

import { people } from '../../../server/company/seed/people';
import { expect, test } from '../fixtures';

/** The path of every screen in `src/app`, so that a new one is opened without being named here. */
const routes = new Set(
  fs
    .readdirSync('src/app', { recursive: true, encoding: 'utf8' })
    .map((file) => `/${file.replaceAll('\\', '/')}`)
    .filter((file) => file.endsWith('.tsx') && !/\/[_+]/.test(file))
    .map((file) => file.replace(/\/\(\w+\)|(\/index)?\.tsx$/g, '') || '/'),
);

test.for([
  ['offline', 'wangLei'],
  ['network', 'wangLei'],
  ['network', 'admin'],
] as const)('%s, as %s: every route opens', async ([edition, person], { phone, openApp }) => {
  const failures: string[] = [];
  const screens = new Set<string>();
  const isAtList = () => phone.texts().includes('客户列表');
  // The sign-in screens change the edition.
  const isInEdition = () => phone.entries.get('app_mode') === edition;
  async function begin() {
    await openApp({ edition, signedInAs: people[person] });
    await phone.until(isAtList);
  }

  await begin();
  for (const route of routes) {
    try {
      await phone.open(route);
      await phone.wait(2_000);
      screens.add(phone.texts().join());
      if (isInEdition()) await phone.back();
      if (isInEdition() && isAtList()) continue;
    } catch (error) {
      failures.push(`${route}: ${(error as Error).message}`);
    }
    await begin();
  }
  expect(failures).toEqual([]);
  // Many routes lead on to one screen; all do when no link reaches the router.
  expect(screens.size, 'different screens').toBeGreaterThan(routes.size / 4);
});
