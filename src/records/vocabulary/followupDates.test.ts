import { afterEach, expect, it, vi } from 'vitest';

import { quickFollowUpDate } from './followupDates';

afterEach(() => void vi.restoreAllMocks());

it.each([
  ['tomorrow', '2026-03-04T23:30:00', '2026-03-05'],
  ['tomorrow', '2026-03-06T09:00:00', '2026-03-09'],
  ['nextWeek', '2026-03-07T09:00:00', '2026-03-16'],
  ['nextMonth', '2027-01-31T09:00:00', '2027-03-03'],
  ['someday', '2026-03-04T09:00:00', '2026-03-04'],
])('the quick follow-up option %s chosen at %s gives %s', (kind, now, day) => {
  expect(quickFollowUpDate(kind, now)).toBe(day);
});

it.each([
  // The present time, and the earliest and latest day that can result.
  ['2026-03-04T09:00:00', '2026-10-12', '2026-12-30'],
  ['2026-11-17T09:00:00', '2026-11-18', '2026-12-30'],
  ['2026-12-30T09:00:00', '2026-12-31', '2026-12-31'],
  ['2026-12-31T23:00:00', '2027-01-01', '2027-01-01'],
  // 30 December is a Saturday.
  ['2028-11-17T09:00:00', '2028-11-20', '2029-01-01'],
])('an end-of-year follow-up chosen at %s falls between %s and %s', (now, earliest, latest) => {
  vi.spyOn(Math, 'random').mockReturnValueOnce(0).mockReturnValueOnce(0.9999);
  expect([quickFollowUpDate('yearEnd', now), quickFollowUpDate('yearEnd', now)]).toEqual([earliest, latest]);
});
