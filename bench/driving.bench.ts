import { expect, it } from 'vitest';

import { todayKeyPlus } from '@/core/lib/dateKeys';

import { FROM_LAST_READ, openApp, signInOffline, SLOWER } from './app';
import { type Figure, printFigures, runs } from './figures';
import { many } from './phoneCustomers';

const TRIPS = 5000;
const IMPORTED = 1000;

/** Returns a trip with three entries in its history. There are 200 trips a day. */
function trip(index: number) {
  const day = todayKeyPlus(-Math.floor(index / 200));
  const entry = { timestamp: `${day}T08:00:00.000Z`, user: '王磊' };
  const edit = {
    ...entry,
    action: 'edit',
    changes: '里程: 10 → 12',
    before: { mileage: 10 },
    after: { mileage: 12 },
  };
  return {
    id: `record_${index}`,
    record_date: day,
    driver_id: 'default',
    driver_name: `司机 ${index % 7}`,
    mileage: 12 + (index % 300),
    note: `走访客户 ${index}`,
    fuel_cost: 30,
    per_person_cost: 15,
    created_at: entry.timestamp,
    change_history: JSON.stringify([{ ...entry, action: 'create', changes: '创建记录' }, edit, edit]),
  };
}

const shows = (text: string) => `document.body.textContent.includes('${text}')`;
const holds = (text: string) =>
  `[...document.querySelectorAll('input')].some(({ value }) => value === '${text}')`;

it('driving costs', async () => {
  await signInOffline();
  const app = await openApp();
  const { page } = app;
  const button = (name: string) => page.getByRole('button', { name, exact: true }).last();
  const tap = (name: string) => () => button(name).tap();
  const key = (name: string) => () => page.keyboard.press(name);
  const figures: Figure[] = [];
  const note = (what: string, ms: Figure['ms'], limit?: number) => figures.push({ what, ms, limit });
  const afterRead = () => page.evaluate<number>(`seen.shownAt - ${FROM_LAST_READ}`);
  const goBack = async () => {
    await button('返回').tap();
    await page.waitForTimeout(4000);
  };

  await app.start('/fuel-cost', page.getByText('暂无记录'));
  await app.fillTable('fuel-cost.db', 'fuel_records', many(TRIPS, trip));
  // Without an id this screen reads nothing, and its way back opens the list.
  await app.start('/fuel-cost-record-detail', page.getByText('记录不存在'));
  note('first rows and summary', await app.until(shows('走访客户'), tap('返回')));
  note('  after the trips are read', await afterRead(), 500);
  note('longest task while scrolling', await app.longestTaskWhileScrolling(), 50);
  const ranges = (name: string) =>
    runs(async () => {
      await app.until(shows('今日统计'), tap('今日'));
      return app.until(shows(`${name}统计`), tap(name));
    }, 5);
  note('another range', await ranges('昨日'), 100);
  note('the range of all trips', await ranges('自定义'), 100);
  expect(await page.getByRole('article').count(), 'rows drawn').toBeLessThan(40);
  await page.getByPlaceholder('结束日期 (YYYY-MM-DD)').fill('2999');
  await page.getByPlaceholder('开始日期 (YYYY-MM-DD)').focus();
  await app.rest();
  note('a key in a custom date', await app.until(holds('2'), key('2')), 100);

  await button('添加行车记录').tap();
  await page.getByLabel('行驶里程 (km)').focus();
  await app.rest();
  note('a key in the mileage', await app.until(holds('7'), key('7')), 100);
  await button('关闭').tap();
  await app.rest();

  note(
    'a trip opens',
    await app.until(shows('费用信息'), () => page.getByRole('article').first().tap()),
    300,
  );
  await goBack();
  note('the history opens', await app.until(shows('编辑了'), tap('变更记录')));
  note('  after the trips are read', await afterRead());
  note('a chip of the history', await app.until(`!${shows('创建了')}`, tap('编辑记录')), 200);
  await goBack();

  await app.slowDown(1);
  await button('本年').tap();
  let start = performance.now();
  await Promise.all([page.waitForEvent('download'), button('导出').tap()]);
  note('the year exported, not slowed', performance.now() - start, 3000);

  const lines = many(IMPORTED, (index) => `2020-01-05,司机 ${index},${index}`);
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), button('导入').tap()]);
  start = performance.now();
  const buffer = Buffer.from(['日期,驾驶员,里程', ...lines].join('\n'));
  await chooser.setFiles({ name: 'trips.csv', mimeType: 'text/csv', buffer });
  await page.getByText(`成功导入 ${IMPORTED} 条记录`).waitFor({ timeout: 120_000 });
  note(`${IMPORTED} rows imported, not slowed`, performance.now() - start, 10_000);
  printFigures(`Driving costs, ${TRIPS} trips, ${SLOWER} times slower`, figures);
});
