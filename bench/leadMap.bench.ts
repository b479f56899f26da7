import type { Page } from '@playwright/test';
import { startOutside } from '~server/testing';
import { it, onTestFinished } from 'vitest';

import { keyValue } from '@/platform/keyValue';

import { FROM_LAST_READ, openApp, signInOffline, SLOWER } from './app';
import { type Figure, printFigures } from './figures';
import { time } from './samples';

/** The lead map and the lead statistics of the built app in Chromium, offline. */

const COUNT = 5000;
const UNPLACED = 2000;

/** Returns leads within five kilometres. The last `unplaced` ones have an address, but no position. */
const leads = (unplaced: number) =>
  Array.from({ length: COUNT }, (_, at) => ({
    id: `lead_${at}`,
    customer_name: `线索 ${at} 号`,
    name: `线索 ${at} 号`,
    phone: `139${String(at).padStart(8, '0')}`,
    address: `喀什市解放北路${at}号`,
    region: '喀什市',
    customer_status: at % 2 ? '有意向' : '待跟进',
    follow_up_tag: '["重点跟进","已报价"]',
    electricity_usage: String(at * 100),
    fixed_price: String(at / 10_000),
    latitude: at < COUNT - unplaced ? 39.45 + ((at * 37) % 400) / 10_000 : null,
    longitude: at < COUNT - unplaced ? 75.965 + ((at * 53) % 501) / 10_000 : null,
    created_by: `业务员${at % 20}`,
    created_at: time(at),
    updated_at: time(at),
    next_contact_time: time(at - 500),
  }));

const followups = Array.from({ length: COUNT * 4 }, (_, at) => ({
  id: `followup_${at}`,
  customer_id: `lead_${at % COUNT}`,
  type: at % 2 ? '电话' : '实地拜访',
  content: '已介绍分时电价，客户要求下周给出报价单。',
  created_at: time(at / 4),
}));

const shows = (text: string) => `document.body.textContent.includes('${text}')`;
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last();

/** Runs in the map's frame. Records the first leads received, the first marker painted and long tasks. */
function watchFrame() {
  if (window.parent === window) return;
  const seen = { givenAt: 0, paintedAt: 0, longest: 0 };
  Object.assign(globalThis, { seen });
  const now = () => performance.timeOrigin + performance.now();
  const look = () =>
    document.querySelector('.tag') ? setTimeout(() => (seen.paintedAt = now())) : requestAnimationFrame(look);
  addEventListener('message', ({ data }) => {
    if (seen.givenAt || !String(data).includes('"customers":[{')) return;
    seen.givenAt = now();
    requestAnimationFrame(look);
    new PerformanceObserver((list) => {
      for (const { duration } of list.getEntries()) seen.longest = Math.max(seen.longest, duration);
    }).observe({ entryTypes: ['longtask'] });
  });
}

async function openList(unplaced: number) {
  const outside = await startOutside();
  onTestFinished(() => outside.stop());
  await signInOffline();
  await keyValue.set('outcall_followups_cache', JSON.stringify(followups));
  const app = await openApp({ outsideBase: outside.url });
  await app.page.addInitScript(watchFrame);
  // The leads' store makes its table at the first read.
  await app.start('/outcall-stats', app.page.getByText('总览'));
  await app.fillTable('local_outcall.db', 'outcall_customers', leads(unplaced));
  await app.start('/outcall-list', app.page.getByRole('article').first());
  return app;
}

it.each([0, UNPLACED])('lead map with %d leads to geocode', async (unplaced) => {
  const app = await openList(unplaced);
  const { page } = app;
  const figures: Figure[] = [];
  const add = (what: string, ms: number | number[], limit?: number) => figures.push({ what, ms, limit });

  const tappedAt = Date.now();
  await button(page, '客户地图').tap();
  const frame = (await (await page.waitForSelector('iframe')).contentFrame())!;
  await frame.waitForFunction('seen.paintedAt > 0');
  const first = await frame.evaluate<{ givenAt: number; paintedAt: number }>('seen');
  add('first markers, after leads and page were ready', first.paintedAt - first.givenAt, 1500);
  add('first markers, from the tap on 客户地图', first.paintedAt - tappedAt);
  if (unplaced === 0) {
    await frame.waitForFunction(`container.map.overlays.size > ${COUNT}`, undefined, {
      timeout: 120_000,
      polling: 200,
    });
    add("longest task of the map's page while it draws", await frame.evaluate<number>('seen.longest'), 200);
  }

  const keys: number[] = [];
  for (const digit of ['1', '2', '3']) {
    await page.getByRole('searchbox').fill('线索 29');
    keys.push(
      await app.until(`${shows(`线索 29${digit}0 `)} && !${shows('线索 29 ')}`, () =>
        page.keyboard.press(digit),
      ),
    );
  }
  add('a key stroke in the search', keys, 100);
  await button(page, '清空').tap();

  const sheets: number[] = [];
  for (let run = 0; run < 3; run++) {
    const tapMarker = async () => {
      await page.evaluate("dispatchEvent(new Event('pointerdown'))");
      await frame.evaluate(`document.querySelectorAll('.tag')[${run}].click()`);
    };
    sheets.push(await app.until(shows('联系信息'), tapMarker));
    await button(page, '关闭').tap();
    await page.waitForFunction(`!${shows('联系信息')}`);
  }
  add('the sheet after a tap', sheets, 200);

  await button(page, '筛选').tap();
  await button(page, '不限').tap();
  await app.rest();
  const chips: number[] = [];
  for (const chip of ['有意向', '无意向', '待跟进', '其他']) {
    const count = chips.length % 2 ? 0 : COUNT / 2;
    chips.push(await app.until(shows(`共筛选出 ${count} 个`), () => button(page, chip).tap()));
  }
  add('the counts after a filter chip', chips, 200);
  printFigures(
    `Lead map, ${COUNT} leads, ${unplaced} of them being geocoded, ${SLOWER} times slower`,
    figures,
  );
});

it('lead statistics', async () => {
  const app = await openList(0);
  const { page } = app;
  const opening = await app.until(shows('业务员明细'), () => button(page, '统计报表').tap());
  const ranges = async (from?: string) => {
    const took: number[] = [];
    for (const range of ['本年', '本月', '全部']) {
      const counted = `${shows(`统计范围：${range}`)} && ${shows('业务员明细')}`;
      took.push(await app.until(counted, () => button(page, range).tap(), from));
    }
    return took;
  };
  printFigures(`Lead statistics, ${COUNT} leads, ${followups.length} follow-ups, ${SLOWER} times slower`, [
    { what: 'a range, after the leads were read', ms: await ranges(FROM_LAST_READ), limit: 500 },
    { what: 'a range, from the tap', ms: await ranges() },
    { what: 'the opening, from the tap', ms: opening },
  ]);
});
