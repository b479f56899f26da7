import { beforeEach, expect, it } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { sqliteFaults } from '@/platform/sqlite/index.node';
import { saveDeletedFuelRecords, saveFuelRecords } from '@/records/driving';

import { setToday, trip } from '../testing';
import { filterHistory, type HistoryFilter, loadHistory } from './items';
import { deletedLines, formatValue, getMileageDiff, summaryLine } from './wording';

beforeEach(async () => {
  setToday('2026-03-04');
  await setAppMode('offline');
  const change_history = [
    { timestamp: '2026-01-01T08:00:00Z', action: '创建', changes: '创建记录', user: 'offline_guest' },
    { timestamp: '昨天', action: '修改', fieldName: '里程数', oldValue: 10, newValue: 25.5, user: '未知' },
    null,
  ];
  await saveFuelRecords([
    trip({ id: 'a', change_history, created_at: '2026-01-02T08:00:00Z', created_by: 'user_9' }),
    trip({ id: 'b', record_date: '2026-02-01', created_at: '2026-03-04T08:00:00Z' }),
  ]);
  const deleted = { deleted_at: '2026-02-02T08:00:00Z', deleted_by: '李娜', fuel_cost: null };
  await saveDeletedFuelRecords([{ id: 'c', record_date: '2026-03-03', mileage: 7, ...deleted }]);
});

it('lists all kinds of entries, the newest first and unreadable times last', async () => {
  const { items } = await loadHistory();
  expect(items.map((item) => `${item.changed_by} ${summaryLine(item)}`)).toEqual([
    '管理员 创建了 一条记录',
    '李娜 删除了 一条记录',
    'user_9  一条记录',
    '离线用户 创建了 创建记录',
    '管理员 编辑了 公里数',
  ]);
  expect(deletedLines(items[1]!)!.flat().join(' ')).toBe(
    '日期: 2026-03-03 驾驶员: 未知 公里数: 7 公里 油费: 无',
  );
  expect(getMileageDiff(items[4]!)).toBe(15.5);
});

it.each<[Partial<HistoryFilter>, string[]]>([
  [{ action: 'edit' }, ['h_a_1']],
  [{ range: 'today' }, ['h_a_2', 'h_a_0', 'h_a_1']],
  [{ range: 'custom', start: '2026-02-01', end: '2026-03-03' }, ['h_b_create', 'h_c_delete']],
  [{ action: 'delete', range: 'custom', start: '2026-12-01' }, ['h_c_delete']],
])('filters by action and trip date: %o', async (filter, ids) => {
  const shown = filterHistory((await loadHistory()).items, {
    action: '',
    range: '',
    start: '',
    end: '',
    ...filter,
  });
  expect(shown.map(({ id }) => id)).toEqual(ids);
});

it("fails when the trips can't be read, instead of showing an empty history", async () => {
  sqliteFaults.fail = (sql) => sql.includes('FROM fuel_records ');
  await expect(loadHistory()).rejects.toThrow();
});

it.each([
  ['{"fuel_cost":null,"note":"","mileage":12.5}', '里程: 12.5km, 备注: 无, 油费: 无'],
  ['{"destination":null}', '{"destination":"无"}'],
  ['null', '无'],
  ['{}', '无'],
  ['0', '0'],
  ['里程: 1 → 2', '里程: 1 → 2'],
])('formats the value %s', (text, shown) => expect(formatValue(text)).toBe(shown));
