import { people } from '~server/company/seed/people';
import { it } from 'vitest';

import { companyForTests } from '@/core/testing';
import { saveLocalCustomers } from '@/records/customers';

import { openApp, signInOffline } from './app';
import { printFigures, timed } from './figures';
import { customers, STATUSES, visits } from './samples';

const COUNT = 5000;
const company = await companyForTests();

it('ranking on the backend', async () => {
  const { db, time } = company;
  const owners = [people.wangLei, people.liNa, people.chenGang, people.sunTao, people.wuJing];
  db.transaction(() => {
    for (let index = 0; index < COUNT; index++) {
      const [id, owner] = [`c${index}`, owners[index % owners.length]];
      const made = { fields: {}, created_by: owner, updated_at: time.now() };
      const status = STATUSES[index % STATUSES.length];
      db.insert('customers', { id, ...made, owner_id: owner, status, searched: '', created_at: time.now() });
      for (let visit = 0; visit < 4; visit++) {
        db.insert('customer_timeline', {
          id: `${id}_${visit}`,
          ...made,
          customer_id: id,
          visited_at: time.now(),
        });
      }
    }
  });
  const ask = (phone: string) => timed(() => company.as(phone).get('/api/v1/ranking?period=month&dim=user'));
  printFigures('A ranking of 5,000 customers and 20,000 visits', [
    { what: 'for an administrator', ms: await ask(people.admin), limit: 300 },
    { what: 'for a team owner', ms: await ask(people.kashgarOwner), limit: 300 },
  ]);
});

it('detailed customer statistics', async () => {
  await signInOffline();
  await saveLocalCustomers(customers(COUNT));
  const app = await openApp();
  const { page } = app;
  await app.fillTable('customers.db', 'visits', visits(COUNT));
  const entry = page.getByText('客户状态与类型统计');
  // The first opening adds the indexes that the prefilled table lacks. Users never wait for that.
  await app.start('/customer-stats', page.getByText('总计'));
  // Once the tab shows its figures the data is read, and kept for the cards.
  await app.start('/stats', page.getByText(/共 [1-9]\d* 个客户/));
  await entry.scrollIntoViewIfNeeded();
  const ms = await app.until(`document.body.textContent.includes('拜访备注 (共${COUNT * 4}条)')`, () =>
    entry.tap(),
  );
  printFigures('Detailed statistics of 5,000 customers and 20,000 visits, processor slowed four times', [
    { what: 'the cards, from the tap on the tab', ms, limit: 1000 },
  ]);
});
