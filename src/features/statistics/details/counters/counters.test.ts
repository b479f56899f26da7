import { expect, it } from 'vitest';

import { toLocalDateKey } from '@/core/lib/dateKeys';
import { setAppMode } from '@/core/session/connectionMode';
import { saveLocalCustomers, saveLocalVisits } from '@/records/customers';
import { saveLocalOutcallCustomers } from '@/records/leads';

import { readCounters, spanOf } from './counters';

const march = { start: new Date(2026, 2, 1), end: new Date(2026, 2, 31) };

it.each([
  ['week', '2026-03-25'],
  ['month', '2026-03-03'],
  ['yesterday', '2026-03-30'],
] as const)('on 31 March the %s begins on %s', (range, day) => {
  expect(toLocalDateKey(spanOf(range, march, march.end).start)).toBe(day);
});

it('counts leads and customers of the period once each', async () => {
  await setAppMode('offline');
  const createdAt = '2026-03-05T10:00:00';
  await saveLocalOutcallCustomers([
    { id: 'both', name: '线索', status: '已拒绝', created_at: createdAt, updated_at: createdAt },
  ]);
  await saveLocalCustomers([
    { id: 'both', status: '待跟进', createdAt },
    { id: 'visited', customer_status: '需要二次拜访', createdAt },
    { id: 'later', status: '待跟进', createdAt, last_follow_up_at: '2026-04-02' },
    { id: 'timeless', status: '待跟进' },
  ]);
  await saveLocalVisits(
    ['实地拜访', '实地拜访', '电话拜访'].map((visit_type, index) => ({
      id: `v${index}`,
      customer_id: 'visited',
      visit_type,
    })),
  );
  expect((await readCounters('custom', march)).counters).toMatchObject({
    rejectedCount: 1,
    pendingFollowUpCount: 0,
    secondVisitCount: 1,
    onsiteVisitCount: 1,
    phoneVisitCount: 1,
    totalCount: 2,
  });
});
