import { expect, it } from 'vitest';

import { latestVisitTime } from './visitTime';

it('finds the latest visit even if a space separates its date and time', () => {
  expect(latestVisitTime([{ visitDate: '2026-03-01' }, { visit_date: '2026-03-05 09:00' }])).toBe(
    '2026-03-05 09:00',
  );
});
