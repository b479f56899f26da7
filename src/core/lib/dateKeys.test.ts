import { expect, it, vi } from 'vitest';

import { addDaysLocal, dateKeyToLocal, diffDays, toLocalDateKey, todayKeyPlus } from './dateKeys';
import { chineseDateWithWeekday, momentText } from './dateText';

it('uses the local day of a timestamp, not the UTC day', () => {
  expect(toLocalDateKey('2024-04-30T16:30:00Z')).toBe('2024-05-01');
  expect(toLocalDateKey('nonsense')).toBe('');
});

it.each([
  ['2024-03-01T08:00:00', -1, '2024-02-29'],
  ['2024-12-31T23:59:00', 1, '2025-01-01'],
])('adds days across month ends: %s %i', (now, days, expected) => {
  vi.setSystemTime(new Date(now));
  expect(todayKeyPlus(days)).toBe(expected);
  expect(addDaysLocal(now, days).getHours()).toBe(new Date(now).getHours());
  vi.useRealTimers();
});

it.each([
  [' 2024-05-01 ', '2024-05-01'],
  ['2024-02-30', '2024-03-01'],
  ['2024-13-01', '2025-01-01'],
  ['2024-5-1', null],
  ['2024-05-01T00:00', null],
  ['', null],
])('parses the date %j', (key, expected) => {
  const date = dateKeyToLocal(key);
  expect(date && toLocalDateKey(date)).toBe(expected);
});

it('counts the days between two dates', () => {
  expect(diffDays('2024-05-01', '2024-04-30')).toBe(-1);
  expect(diffDays('', '2024-04-30')).toBe(0);
});

it('formats a date with its weekday, and a date with its time', () => {
  expect(chineseDateWithWeekday('2026-03-05')).toBe('2026年3月5日 星期四');
  expect(momentText(new Date(2026, 2, 5, 9, 7))).toBe('2026-03-05 09:07');
  expect(momentText('x')).toBe('');
});
