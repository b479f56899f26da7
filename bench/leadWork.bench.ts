import { it } from 'vitest';

import { storedEntries } from '@/platform/keyValue/index.node';
import { leadRow } from '@/records/leads/store/rows';

import { openApp, signInOffline, SLOWER } from './app';
import { type Figure, printFigures, runs } from './figures';
import { many } from './phoneCustomers';
import { COUNTIES, time } from './samples';

const LEADS = 5000;
const FOLLOWUPS = 20_000;

const lead = (index: number) =>
  leadRow({
    id: `lead_${index}`,
    name: `线索门头 ${index} 号`,
    phone: `139${String(index).padStart(8, '0')}`,
    address: `解放北路 ${index} 号`,
    region: COUNTIES[index % COUNTIES.length],
    customer_status: ['待跟进', '有意向', '无意向'][index % 3],
    follow_up_tag: '["重点跟进","已报价"]',
    updated_at: time(index),
  });

const followup = (index: number) => ({
  id: `followup_${index}`,
  customer_id: `lead_${index % LEADS}`,
  type: '电话',
  visit_type: '电话',
  call_status: '已打电话联系',
  content: '已介绍分时电价，客户要求下周给出报价单。',
  created_at: time(index),
  updated_at: time(index),
});

const shows = (text: string) => `document.body.textContent.includes('${text}')`;
const holds = (text: string) =>
  `[...document.querySelectorAll('input')].some((field) => field.value === '${text}')`;

it('screens for working on a lead', async () => {
  await signInOffline();
  storedEntries.set('outcall_followups_cache', JSON.stringify(many(FOLLOWUPS, followup)));
  const app = await openApp();
  const { page } = app;
  const tap = (name: string | RegExp) => () => page.getByRole('button', { name, exact: true }).last().tap();
  const key = (letter: string) => () => page.keyboard.press(letter);
  const figures: Figure[] = [];
  const measure = async (what: string, shown: string, press: () => Promise<unknown>, limit?: number) =>
    void figures.push({ what, ms: await app.until(shown, press), limit });
  const search = async (where: string) => {
    await page.getByRole('searchbox').last().focus();
    await measure(`${where}: a key, until it shows`, holds('4'), key('4'), 100);
    await measure(`${where}: a key, until the rows follow`, shows('门头 147 号'), key('7'), 200);
  };

  await app.start('/outcall-customer-detail?id=none', page.getByText('未找到该客户'));
  await app.fillTable('local_outcall.db', 'outcall_customers', many(LEADS, lead));

  await app.start('/followup-records', page.getByRole('article').first());
  await measure('detail', shows('联系信息'), () => page.getByText('线索门头 0 号').tap(), 500);
  await measure('edit', holds('线索门头 0 号'), tap('编辑'), 500);
  await tap('返回')();
  await app.rest();
  await measure('follow-up entry', shows('高价客户'), tap('添加跟进记录'), 500);
  await page.getByLabel('跟进内容', { exact: true }).fill('明天再打');
  await measure('a follow-up saved', shows('跟进记录已添加'), tap('保存'));

  await app.start('/followup-records', page.getByRole('article').first());
  await measure('records: next page', shows('已显示 40'), tap(/^加载更多/), 200);
  await tap('筛选')();
  const filters = await runs(async () => {
    await tap(/^全部状态/)();
    await app.rest();
    const ms = await app.until(shows('1667 家'), () => page.getByRole('radio', { name: '有意向' }).tap());
    await tap(/^有意向/)();
    await page.getByRole('radio', { name: '全部状态' }).tap();
    await app.rest();
    return ms;
  });
  figures.push({ what: 'records: a filter', ms: filters, limit: 200 });
  await tap('收起筛选')();
  await app.rest();
  await search('records');

  await app.start('/outcall-appointment', page.getByText('暂无预约记录'));
  await tap('新建预约')();
  await measure('appointment: the picker opens', shows('线索门头'), tap(/点击选择客户/));
  await search('appointment');

  await app.start('/outcall-company-search', page.getByText('还没有查询记录'));
  await page.getByRole('tab', { name: '选客户查' }).tap();
  await page.getByRole('checkbox').first().waitFor();
  await app.rest();
  await search('registry');

  await app.start('/outcall-followup-all', page.getByText('未知客户').first());
  figures.push({
    what: 'all follow-ups: longest task while scrolling',
    ms: await app.longestTaskWhileScrolling(),
    limit: 50,
  });
  printFigures(`Work on a lead, ${LEADS} leads, ${FOLLOWUPS} follow-ups, ${SLOWER} times slower`, figures);
});
