import { people } from '~server/company/seed/people';
import { it } from 'vitest';

import { BASE } from '@/core/backend/apiClient';
import { companyForTests, signInOnPhone } from '@/core/testing';

import { openApp } from './app';
import { type Figure, printFigures } from './figures';
import { many } from './phoneCustomers';
import { slowLine } from './slowLine';

const LEFT_ALONE_MS = 300_000;
const MOST_KB = 50;

/** 2,000 customers with four visits each, and 500 leads, all of one account. */
const company = await companyForTests();
company.setSetting('app_lock_enabled', false);
const person = company.as(people.wangLei);
for (let first = 0; first < 2000; first += 500) {
  const customers = many(500, (at) => ({
    shopSignName: `第 ${first + at} 号酒店`,
    companyName: `喀什市第 ${first + at} 号酒店管理有限责任公司`,
    contactName: '买买提·艾力',
    contactPhone: `139${String(first + at).padStart(8, '0')}`,
    region: '喀什市',
    address: `喀什地区喀什市人民东路 ${first + at} 号`,
    businessType: '酒店',
    notes: '用电量大，年底合同到期，需要再次拜访并报价。',
  }));
  await person.post('/api/v1/customers/import', { customers });
}
company.db.transaction(() => {
  const { db } = company;
  const customers = db.all<{ id: string }>('SELECT id FROM customers WHERE owner_id = ?', people.wangLei);
  customers.forEach(({ id }, index) =>
    many(4, (visit) => {
      const time = Date.now() - (index * 4 + visit) * 3_600_000;
      const content = `第 ${visit} 次：已介绍分时电价，客户要求下周给出报价单，并和老板商量。`;
      const fields = { type: visit % 2 ? '电话拜访' : '实地拜访', title: '跟进', content };
      const times = { visited_at: time, updated_at: time };
      const entry = { id: `${id}_${visit}`, customer_id: id, fields, created_by: people.wangLei };
      db.insert('customer_timeline', { ...entry, ...times });
    }),
  );
});
for (const index of many(500, (at) => at)) await person.post('/api/v1/leads', { name: `线索 ${index}` });

it('start on a slow connection, then traffic of the idle app', async () => {
  const line = await slowLine(BASE, 40 * 1024, 600);
  await signInOnPhone(company, people.wangLei);
  const { page } = await openApp({ apiBase: line.url });
  const figures: Figure[] = [];
  const began = Date.now();
  const note = (what: string, limit: number) =>
    figures.push({ what, ms: Date.now() - began, limit, note: `${Math.round(line.down / 1024)} KB so far` });
  await page.goto('/network');
  await page.getByRole('article').first().waitFor({ timeout: 0 });
  note('first customers', 15_000);
  const isReading = page.getByText('读取跟进记录…');
  await isReading.waitFor();
  await isReading.waitFor({ state: 'detached', timeout: 0 });
  note('all last follow-ups', 60_000);

  line.down = line.requests.length = 0;
  await page.waitForTimeout(LEFT_ALONE_MS);
  const kilobytes = Math.round(line.down / 1024);
  const lists = line.requests.filter((request) => /\/(customers|leads|customer-timeline)/.test(request));
  figures.push({
    what: 'left alone after that',
    ms: LEFT_ALONE_MS,
    note: `${kilobytes} KB (${kilobytes <= MOST_KB ? 'ok' : 'MUCH'}, limit ${MOST_KB} KB), lists read: ${lists.length}`,
  });
  printFigures('2,000 customers, 8,000 visits and 500 leads at 40 KB a second and 600 ms', figures);
});
