import { it } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { condenseFollowups } from '@/records/activity/followupSnapshot';
import { buildLastFollowupSnapshot } from '@/records/activity/lastFollowup';
import type { Visit } from '@/records/base/types';
import { invalidateVisitsCache, saveLocalVisits } from '@/records/customers/visits';

import { type Figure, printFigures, timed } from './figures';

/**
 * Measures reading the last follow-ups, which the customer map waits for whenever it is opened, with four
 * visits and two lead follow-ups per customer.
 */
const time = (index: number) => new Date(Date.UTC(2026, 0, 1) + index * 60_000).toISOString();

const visit = (customers: number, index: number): Visit => ({
  id: `v${index}`,
  customer_id: `c${(index * 7919) % customers}`,
  visit_date: index % 2 ? time(index) : time(index).slice(0, 10),
  visit_type: '实地拜访',
  content: `第 ${index} 次拜访，客户要求下周给出报价单。`,
  status: index % 3 ? null : '有意向',
  created_at: time(index),
});

const followup = (customers: number, index: number) => ({
  customer_id: `c${(index * 7919) % customers}`,
  type: index % 2 ? '状态' : '电话',
  content: index % 2 ? '客户状态：有意向' : '已电话联系',
  created_at: time(index),
});

it('last follow-up of every customer', async () => {
  await setAppMode('offline');
  const figures: Figure[] = [];
  for (const customers of [1250, 2500, 5000, 10_000]) {
    const limit = customers === 5000 ? 300 : undefined;
    const visits = Array.from({ length: customers * 4 }, (_, index) => visit(customers, index));
    const cachedFollowups = Array.from({ length: customers * 2 }, (_, index) => followup(customers, index));
    await saveLocalVisits(visits);
    figures.push(
      {
        what: `${customers} customers, visits read anew`,
        ms: await timed(buildLastFollowupSnapshot, 5, invalidateVisitsCache),
        limit,
      },
      {
        what: `${customers} customers, with lead follow-ups`,
        ms: await timed(() => condenseFollowups({ cachedFollowups, followupRows: [], visits }), 5),
        limit,
      },
    );
  }
  printFigures('Last follow-up of every customer', figures);
});
