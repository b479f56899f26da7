import type { Page } from '@playwright/test';

import { people } from '../server/company/seed/people';
import { expect, press, test } from './fixtures';

test.use({ geolocation: { latitude: 39.47, longitude: 75.989 }, permissions: ['geolocation'] });

const markersOf = (page: Page) => page.frameLocator('iframe').locator('.tag');

test("places a lead by its address, hides markers outside the view, and opens a marker's details", async ({
  page,
  openApp,
  outside,
}) => {
  outside.faults.refuse(/GET \/maps$/);
  await openApp({ signedInAs: people.wangLei, at: '/outcall-map' });
  await expect(page.getByRole('alert')).toContainText('地图组件加载失败');
  await press(page, '筛选');
  await press(page, '重置');
  await press(page, '确认');
  outside.faults.clear();
  await press(page, '重试');
  // Far from the map's initial position, so this marker only appears after the view has been fitted.
  const faraway = markersOf(page).filter({ hasText: '光明眼镜店' });
  const found = markersOf(page).filter({ hasText: '华盛汽修厂' });
  await expect(faraway).toHaveCount(1);
  await expect(found).toHaveCount(1);

  await page.getByRole('searchbox').fill('华盛');
  await press(page, '华盛汽修厂');
  await expect(faraway).toHaveCount(0);
  await found.tap();
  const sheet = page.getByRole('dialog').last();
  await expect(sheet).toContainText('距您');
  await expect(sheet).toContainText('0.42 元/kWh');
  await press(page, '详情');
  await expect(page).toHaveURL(/outcall-customer-detail/);
});
