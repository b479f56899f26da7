import { companies } from '~server/shared/companies';
import { expect, it } from 'vitest';

import { outsideForTests } from '@/core/testing';
import { offlineWithModel } from '@/features/lookup/testing';
import { leadRow } from '@/records/leads/store/rows';

import { FROM_LAST_READ, openApp, signInOffline, SLOWER } from './app';
import { type Figure, printFigures, runs } from './figures';
import { day, many } from './phoneCustomers';

const LEADS = 5000;
const outside = await outsideForTests();

/** Returns a lead. The first five are companies of the registry. */
const lead = (index: number) =>
  leadRow({
    id: `lead_${index}`,
    name: index < 5 ? companies[index]!.name : `线索门头 ${index}`,
    phone: `139${String(index).padStart(8, '0')}`,
    address: `新疆喀什地区喀什市解放北路 ${index} 号`,
    region: '喀什市',
    customer_status: '待跟进',
    entry_status: '未入市',
    updated_at: index < 5 ? '2099-01-01T00:00:00.000Z' : day(index),
  });

const shows = (text: string) => `document.body.textContent.includes('${text}')`;

/**
 * Records when all leads have been read. This isn't the worker's last response, because filling in the data
 * writes to the table afterwards.
 */
function noteLeadsRead() {
  const { postMessage } = Worker.prototype;
  const note = ({ data }: MessageEvent) => {
    if (Object.values(data).some((part) => Array.isArray(part) && part.length > 1000)) {
      Object.assign(globalThis, { leadsReadAt: performance.now() });
    }
  };
  Worker.prototype.postMessage = function (this: Worker, ...given: unknown[]) {
    this.addEventListener('message', note);
    Reflect.apply(postMessage, this, given);
  };
}

it('company lookup', async () => {
  await signInOffline();
  await offlineWithModel();
  const app = await openApp({ outsideBase: outside.url });
  const { page } = app;
  const button = (name: string) => page.getByRole('button', { name, exact: true }).last();
  const figures: Figure[] = [];
  const note = (what: string, ms: Figure['ms'], limit?: number) => figures.push({ what, ms, limit });

  await app.start('/batch-company-search', page.getByText('暂无客户数据'));
  await app.fillTable('local_outcall.db', 'outcall_customers', many(LEADS, lead));
  await app.start('/company-search', page.getByRole('searchbox'));

  const openBatch = () => app.until(shows('线索门头'), () => button('批量查询').tap());
  note('batch screen, the table opened for the first time', await openBatch());
  await button('返回').tap();
  await app.rest();

  await page.getByRole('searchbox').pressSequentially(companies[0]!.name, { delay: 60 });
  await button(companies[0]!.name).tap();
  expect(outside.requests.filter(({ body }) => JSON.stringify(body).includes('关键词'))).toHaveLength(1);
  const fill = () => button('一键填写到线索客户').tap();
  await page.evaluate(noteLeadsRead);
  note('fill into a lead', await app.until(shows('填写成功'), fill));
  note('  after the leads are read', await page.evaluate('seen.shownAt - leadsReadAt'), 500);
  await button('确定').tap();
  await app.rest();

  note('batch screen: first rows', await openBatch());
  note('  after the leads are read', await page.evaluate(`seen.shownAt - ${FROM_LAST_READ}`), 500);
  const tick = () => page.getByRole('checkbox', { name: companies[1]!.name }).tap();
  note('a tick', await app.until(shows('已选 1/'), tick), 100);
  await page.getByRole('checkbox', { name: '全选' }).tap();
  const filtered = `!document.querySelector('[role=checkbox][aria-checked=true]')`;
  const firstKeys = await runs(async () => {
    await page.getByPlaceholder('搜索客户名称...').fill('');
    await app.rest();
    return app.until(filtered, () => page.keyboard.press('7'));
  }, 5);
  note('a key in the filter, until the rows follow', firstKeys, 100);
  const typed = `[...document.querySelectorAll('input')].some((field) => field.value === '77')`;
  note('a key in the filter, until it shows', await app.until(typed, () => page.keyboard.press('7')), 100);
  await page.getByPlaceholder('搜索客户名称...').fill('');
  await app.rest();
  note('longest task while scrolling', await app.longestTaskWhileScrolling(), 50);

  outside.faults.delay(/chat/, 1000);
  const allFound = `document.body.textContent.split('已查到').length > 5`;
  note('five leads at one second an answer', await app.until(allFound, () => button('查询(5)').tap()), 2500);
  printFigures(`Company lookup, ${LEADS} leads, ${SLOWER} times slower`, figures);
});
