import { expect, it } from 'vitest';

import { latestVisitTime } from './visitTime';

it('counts a visit whose date has a time of day after a blank', () => {
  expect(latestVisitTime([{ visitDate: '2026-03-01' }, { visit_date: '2026-03-05 09:00' }])).toBe(
    '2026-03-05 09:00',
  );
});
