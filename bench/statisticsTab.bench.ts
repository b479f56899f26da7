import { expect, it } from 'vitest';

import { todayKey } from '@/core/lib/dateKeys';
import { saveLocalCustomers } from '@/records/customers';

import { FROM_LAST_READ, openApp, signInOffline, SLOWER } from './app';
import { type Figure, printFigures, runs } from './figures';
import { customers, STATUSES, time, visits } from './samples';

/** The statistics tab of the built app in Chromium, offline, with the records of some years. */

const CUSTOMERS = 5000;
const VISITED_THIS_MONTH = 1000;

const labelled = (label: string) => `document.querySelector('[aria-label="${label}"]')`;
const says = (text: string) => `document.body.textContent.includes('${text}')`;

const leads = Array.from({ length: 5000 }, (_, index) => ({
  id: `lead_${index}`,
  company_name: `第 ${index} 线索`,
  status: STATUSES[index % STATUSES.length],
  updated_at: time(index),
}));

it('statistics tab', async () => {
  await signInOffline();
  await saveLocalCustomers(customers(CUSTOMERS));
  const app = await openApp();
  const { page } = app;
  // Without this permission the app copies the text from a field, whose layout would dominate the measurement.
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
  const rows = visits(CUSTOMERS).map((visit, index) => ({
    ...visit,
    visit_date: index < VISITED_THIS_MONTH ? todayKey() : time(index + 24 * 31).slice(0, 10),
  }));
  await app.fillTable('customers.db', 'visits', rows);
  await app.fillTable('local_outcall.db', 'outcall_customers', leads);
  // The stores migrate their tables on the first opening. On a busy disk this exceeds their timeout, so the tab
  // is refreshed until it shows the data.
  await page.goto('/stats');
  while (!(await page.getByText(`共 ${VISITED_THIS_MONTH} 个客户`).isVisible())) {
    await page.getByRole('button', { name: '刷新' }).tap({ timeout: 120_000 });
    await app.rest();
  }
  const figures: Figure[] = [];
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).last();
  const pressed = async (name: string | RegExp, shown: string) => {
    await button(name).scrollIntoViewIfNeeded();
    await app.rest();
    return app.until(shown, () => button(name).tap());
  };

  const tab = page.getByRole('tab', { name: '统计' });
  const opened = async (from?: string) => {
    await app.start('/profile', tab);
    const ms = await app.until(says(`共 ${VISITED_THIS_MONTH} 个客户`), () => tab.tap(), from);
    // The visits follow once their customers are decrypted.
    await page.getByLabel(`总拜访 ${VISITED_THIS_MONTH}`).waitFor({ timeout: 120_000 });
    return ms;
  };
  figures.push({ what: 'first figures, from the tap', ms: await opened() });
  figures.push({
    what: 'first figures, after the data was read',
    ms: await opened(FROM_LAST_READ),
    limit: 1000,
  });

  const all = labelled(`总拜访 ${VISITED_THIS_MONTH}`);
  const none = labelled('总拜访 0');
  const half = labelled(`总拜访 ${VISITED_THIS_MONTH / 2}`);
  const periods = [
    await pressed('昨天', none),
    await pressed('今天', all),
    await pressed('昨天', none),
    await pressed('本月', all),
  ];
  figures.push({ what: 'another visit period', ms: periods, limit: 200 });
  const types = [
    await pressed(/^电话拜访/, half),
    await pressed(/^总拜访/, all),
    await pressed(/^实地拜访/, half),
    await pressed(/^总拜访/, all),
  ];
  figures.push({ what: 'another visit type', ms: types, limit: 200 });

  const allOpen = await runs(async () => {
    await pressed('切换汇总', labelled('切换明细'));
    return pressed('切换明细', `document.querySelector('[role=article]')`);
  });
  figures.push({ what: `${VISITED_THIS_MONTH} groups opened`, ms: allOpen, limit: 300 });
  expect(await page.getByRole('article').count(), 'visits drawn').toBeLessThan(60);
  figures.push({
    what: 'longest task while scrolling',
    ms: await app.longestTaskWhileScrolling(),
    limit: 50,
  });

  await app.slowDown(1);
  await button('切换汇总').tap();
  await page.mouse.move(200, 400);
  while ((await page.getByRole('button', { name: /^1000\. / }).count()) === 0)
    await page.mouse.wheel(0, 2000);
  await app.slowDown();
  figures.push({ what: 'their share text', ms: await pressed('分享统计', says('分享成功')), limit: 500 });
  await app.slowDown(1);
  figures.push({
    what: `${CUSTOMERS} customers exported, not slowed`,
    ms: await pressed('导出数据', says('导出成功')),
    limit: 3000,
  });

  await page.getByRole('button', { name: '确定' }).tap();
  await opened();
  await page.getByRole('button', { name: '本月', exact: true }).first().tap();
  await app.rest();
  const choose = () => page.getByRole('radio', { name: '全部' }).tap();
  figures.push({
    what: 'another status period, from the tap',
    ms: await app.until(says('共 10000 个客户'), choose),
    limit: 200,
  });

  printFigures(`Statistics tab, ${CUSTOMERS} customers and leads, processor ${SLOWER} times slower`, figures);
});
