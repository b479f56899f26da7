import { expect, test } from 'vitest';

import { timeOf } from './moments';

test.for([
  ['2026-03-05', '2026-03-05T00:00:00+08:00'],
  ['2026/3/5', '2026-03-05T00:00:00+08:00'],
  [' 2026.03.05 9:07 ', '2026-03-05T09:07:00+08:00'],
  ['2026-03-05T01:02:03.456Z', '2026-03-05T01:02:03.456Z'],
  ['2026-03-05 08:09:10+08', '2026-03-05T00:09:10Z'],
  ['2026-03-05 08:09:10 -0530', '2026-03-05T13:39:10Z'],
  ['2028-02-29T08:00:00Z', '2028-02-29T08:00:00Z'],
] as const)('parses the time %s', ([text, moment]) => {
  expect(timeOf(text)).toBe(Date.parse(moment));
});

test.for([
  '合同 2026',
  '2026',
  '2026-03-05 上午',
  '',
  null,
  // The phone's JavaScript engine would accept these and carry them over to the next day or month.
  '2026/13/5',
  '2026-02-30',
  '2026-02-30T08:00:00.000Z',
  '2026-03-05T25:00:00Z',
  '2026-03-05 9:60',
])('rejects "%s" as a time', (value) => {
  expect(timeOf(value)).toBeNaN();
});
