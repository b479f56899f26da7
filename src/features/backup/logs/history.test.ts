import { expect, it } from 'vitest';

import { storedEntries } from '@/platform/keyValue/index.node';

import { addBackupRecord, formatBackupTime, getBackupHistory, type NewBackupRecord } from './history';

it('keeps the last twenty backup records, even after the stored history was damaged', async () => {
  storedEntries.set('@backup_history', '[{');
  for (let visits = 0; visits <= 20; visits++) {
    await addBackupRecord({ recordCount: { customers: 100, visits, photos: -1 } } as NewBackupRecord);
  }
  const totals = (await getBackupHistory()).map(({ totalRecords }) => totalRecords);
  expect([totals.length, totals[0], totals.at(-1)]).toEqual([20, 120, 101]);
});

it.each([
  [-5, /^刚刚$/],
  [59, /^59 分钟前$/],
  [60, /^1 小时前$/],
  [7 * 1440 - 1, /^6 天前$/],
  [7 * 1440, /^\d{4}-\d\d-\d\d \d\d:\d\d$/],
])('formats the time of a backup made %i minutes ago', (minutes, text) => {
  expect(formatBackupTime(new Date(Date.now() - minutes * 60_000).toISOString())).toMatch(text);
});
