import { expect, it } from 'vitest';

import { sortCustomersByActivity, sortOutcallCustomersByActivity } from './activityOrder';

it('sorts customers with drafts first, then by latest activity', () => {
  const customers = [
    { id: 'no time' },
    { id: 'made first', updated_at: '2026-03-01T00:00:00Z', created_at: '2026-01-01T00:00:00Z' },
    { id: 'no time either', isDraft: 'true' },
    { id: 'made later', updated_at: '2026-03-01T00:00:00Z', createdAt: '2026-02-01T00:00:00Z' },
    { id: 'old draft', status: 'draft', isDraft: false, updatedAt: '2020-01-01T00:00:00Z' },
    { id: 'edited today', last_visit_at: '2026-03-04T12:00:00Z', updatedAt: '2026-03-05T01:00:00Z' },
    { id: 'new draft', status: '暂存', updatedAt: '2021-01-01T00:00:00Z' },
  ];
  const before = [...customers];
  expect(sortCustomersByActivity(customers).map(({ id }) => id)).toEqual([
    'new draft',
    'old draft',
    'edited today',
    'made later',
    'made first',
    'no time',
    'no time either',
  ]);
  expect(customers).toEqual(before);
});

it('sorts leads by latest contact or update and ignores invalid times', () => {
  const leads = [
    { id: 'a', last_contact_time: '下周', updated_at: '2026-03-01T00:00:00Z' },
    { id: 'b', last_contact_time: '2026-03-02T00:00:00Z', updated_at: '2026-01-01T00:00:00Z' },
  ];
  expect(sortOutcallCustomersByActivity(leads).map(({ id }) => id)).toEqual(['b', 'a']);
  expect(sortOutcallCustomersByActivity(null)).toEqual([]);
});
