import type { Page } from '@playwright/test';
import { startOutside } from '~server/testing';
import { it, onTestFinished } from 'vitest';

import { DEFAULT_MAP_CENTER } from '@/features/maps/customerMap/drawing/page';
import { filterRows, FIRST_CONDITIONS } from '@/features/maps/customerMap/filters/conditions';
import { gatherRows } from '@/features/maps/customerMap/rows/gathering';
import { Placing } from '@/features/maps/customerMap/rows/Placing';
import { NO_VIEWER } from '@/features/maps/scope/viewer';
import { sortByNearestNeighbor, stopsOf } from '@/features/maps/today/stops';
import { saveLocalCustomers } from '@/records/customers';
import { leadRow } from '@/records/leads/store/rows';

import { type App, FROM_LAST_READ, openApp, signInOffline, SLOWER } from './app';
import { type Figure, printFigures, timed } from './figures';
import { customers, visits } from './samples';

/** The maps of the built app in Chromium, offline, with every customer within five kilometres. */

const COUNT = 5000;

const placed = (count: number) =>
  customers(count).map((customer, at) => ({
    ...customer,
    latitude: 39.445 + ((at * 37) % 500) / 10_000,
    longitude: 75.96 + ((at * 53) % 601) / 10_000,
  }));

const shows = (text: string) => `document.body.textContent.includes('${text}')`;
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last();

/**
 * Runs in the map's frame. Records when it first received customers, when it painted the first tags, and the
 * time spent in the map library.
 */
function watchFrame() {
  if (window.parent === window) return;
  const seen = { givenAt: 0, paintedAt: 0, libraryMs: 0 };
  Object.assign(globalThis, { seen });
  const now = () => performance.timeOrigin + performance.now();
  type Operations = Record<string, (...given: unknown[]) => unknown>;
  addEventListener('message', ({ data }) => {
    if (seen.givenAt || !String(data).includes('"customers":[{')) return;
    seen.givenAt = now();
    const { map } = document.getElementById('container') as unknown as {
      map: Operations & { markers: Operations };
    };
    for (const [owner, name] of [
      [map.markers, 'show'],
      [map, 'setFitView'],
    ] as const) {
      const plain = owner[name]!;
      owner[name] = (...given) => {
        const start = now();
        plain.apply(owner, given);
        seen.libraryMs += now() - start;
      };
    }
    requestAnimationFrame(() => setTimeout(() => (seen.paintedAt = now())));
  });
}

async function phone(): Promise<App> {
  const outside = await startOutside();
  onTestFinished(() => outside.stop());
  await signInOffline();
  await saveLocalCustomers(placed(COUNT));
  const app = await openApp({ outsideBase: outside.url });
  await app.page.addInitScript(watchFrame);
  return app;
}

it('customer map', async () => {
  const app = await phone();
  const { page } = app;
  await app.fillTable('customers.db', 'visits', visits(COUNT));
  const figures: Figure[] = [];
  const add = (what: string, ms: number | number[], limit?: number) => figures.push({ what, ms, limit });

  await app.start('/customer', page.getByRole('article').first());
  const tappedAt = Date.now();
  await button(page, '客户分布').tap();
  const frame = (await (await page.waitForSelector('iframe')).contentFrame())!;
  await frame.waitForFunction('seen.paintedAt > 0');
  const first = await frame.evaluate<{ givenAt: number; paintedAt: number }>('seen');
  add('first tags, from the tap on 客户分布', first.paintedAt - tappedAt);
  add('  of that, after the page was given the list', first.paintedAt - first.givenAt, 1500);
  await frame.waitForFunction(`container.map.overlays.size > ${COUNT}`, undefined, {
    timeout: 120_000,
    polling: 200,
  });
  add('all tags, after the page was given the list', Date.now() - first.givenAt);
  add("  of that, in the stand-in library's calls", await frame.evaluate<number>('seen.libraryMs'));
  await app.rest();

  const keys: number[] = [];
  for (const digit of ['1', '2', '3']) {
    await page.getByRole('searchbox').fill(`第 49`);
    keys.push(
      await app.until(`${shows(`第 49${digit}0 `)} && !${shows('第 49 ')}`, () => page.keyboard.press(digit)),
    );
  }
  add('a key stroke in the search', keys, 100);
  await button(page, '清空').tap();

  // The following steps are measured while the page redraws all tags.
  add(
    'the count after 附近',
    await app.until(shows(`找到 ${COUNT} 个`), () => button(page, '附近').tap()),
    200,
  );
  await button(page, '确定').tap();
  const cards: number[] = [];
  for (let run = 0; run < 3; run++) {
    const tapTag = async () => {
      await page.evaluate("dispatchEvent(new Event('pointerdown'))");
      await frame.evaluate(`document.querySelectorAll('.tag')[${run}].click()`);
    };
    cards.push(await app.until(shows('最后拜访日期'), tapTag));
    await button(page, '关闭').tap();
    await page.waitForFunction(`!${shows('最后拜访日期')}`);
  }
  add('the card after a tap', cards, 200);
  await button(page, '清除').tap();
  await button(page, '筛选').tap();
  await app.rest();
  const chips: number[] = [];
  for (const [chip, count] of [
    ['酒店', 2500],
    ['全部', COUNT],
    ['工厂', 2500],
    ['全部', COUNT],
  ] as const) {
    chips.push(await app.until(shows(`共筛选出 ${count} 个`), () => button(page, chip).tap()));
  }
  add('the count after a filter chip', chips, 200);
  printFigures(`Customer map, ${COUNT} customers, processor ${SLOWER} times slower`, figures);
});

it('placing and filtering the customers of the map', async () => {
  await signInOffline();
  const figures: Figure[] = [];
  for (const count of [COUNT, 2 * COUNT, 4 * COUNT]) {
    const listed = placed(count);
    const ms = await timed(async () => {
      const { customers } = await gatherRows(listed, true, NO_VIEWER);
      const rows = (await Placing.begin(true)).placed(customers);
      filterRows(rows, { ...FIRST_CONDITIONS, expiry: '30' }, DEFAULT_MAP_CENTER);
    });
    figures.push({ what: `${count} customers placed, merged and filtered`, ms });
  }
  printFigures('Customer map, in Node.js', figures);
});

it("today's route", async () => {
  const app = await phone();
  const add = button(app.page, '添加客户');
  const leads = placed(COUNT).map(({ latitude, longitude }, at) =>
    leadRow({ id: `lead_${at}`, name: `线索 ${at}`, latitude, longitude }),
  );
  await app.start('/today-route', add);
  // The leads' store makes its table at the first read.
  await app.until(shows('添加客户到路线'), () => add.tap());
  await app.fillTable('local_outcall.db', 'outcall_customers', leads);
  const open = async (from?: string) => {
    await app.start('/today-route', add);
    return app.until(shows('添加客户到路线'), () => add.tap(), from);
  };
  const stops = stopsOf(placed(200), [], () => true);
  const ordering = await timed(() => sortByNearestNeighbor(stops, { lat: 39.47, lng: 75.99 }));
  printFigures(`Today's route, ${COUNT} customers and as many leads, processor ${SLOWER} times slower`, [
    {
      what: `200 stops ordered (Node.js, times ${SLOWER})`,
      ms: ordering.map((ms) => ms * SLOWER),
      limit: 100,
    },
    { what: 'the add dialog, after the records were read', ms: await open(FROM_LAST_READ), limit: 500 },
    { what: 'the add dialog, from the tap', ms: await open() },
  ]);
});
