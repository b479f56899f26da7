/** `npm run picture`: five screens of the running app side by side, for the README. */
import type { Locator } from '@playwright/test';

import { test } from '../../e2e/fixtures';
import { people } from '../../server/company/seed/people';

const PICTURE = 'docs/screens.png';
const SCREEN = { width: 412, height: 840 };
const GAP = 20;

test.use({
  viewport: SCREEN,
  geolocation: { latitude: 39.47, longitude: 75.989 },
  permissions: ['geolocation'],
});

test('the picture of the README', async ({ page, openApp }) => {
  const shots: Buffer[] = [];
  const keep = async (shown: Locator) => {
    await shown.waitFor();
    // Figures, pictures and tags appear after the first text.
    await page.waitForTimeout(2500);
    shots.push(await page.screenshot());
  };
  const firstCard = page.getByRole('article').first();

  await openApp({ signedInAs: people.wangLei });
  await keep(firstCard);
  await firstCard.tap({ position: { x: 300, y: 115 } });
  await keep(page.getByText('客户详情'));
  await page.goto('/customer-map');
  await keep(page.getByText(/地图共/));
  await page.goto('/outcall-list');
  await keep(firstCard);
  await page.goto('/network/stats');
  await keep(page.getByText('客户状态分布'));

  await page.goto('about:blank');
  await page.setViewportSize({
    width: shots.length * (SCREEN.width + GAP) + GAP,
    height: SCREEN.height + 2 * GAP,
  });
  await page.setContent(`
    <body style="margin: 0; padding: ${GAP}px; display: flex; gap: ${GAP}px; background: #4494CB">
      ${shots.map((shot) => `<img style="border-radius: 20px" src="data:image/png;base64,${shot.toString('base64')}">`).join('')}
    </body>`);
  await page.screenshot({ path: PICTURE });
});
