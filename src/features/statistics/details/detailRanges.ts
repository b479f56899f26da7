import { periodWindow } from '@/core/lib/dayWindows';
import { timeOf } from '@/core/lib/moments';
import type { Fields } from '@/records/base/fields';

import { lastChangeOf } from './statCards';

export const RANGE_LABELS = {
  all: '全部',
  year: '本年',
  month: '本月',
  week: '本周',
  today: '今天',
  yesterday: '昨天',
};

export type DetailRange = keyof typeof RANGE_LABELS;

/** Keeps the records last changed within the range. Those without a date only pass for `all`. */
export function filterByRange(records: readonly Fields[], range: DetailRange): readonly Fields[] {
  if (range === 'all') return records;
  const [firstDay] = periodWindow(range);
  const [start, end] = [
    timeOf(firstDay),
    range === 'yesterday' ? timeOf(`${firstDay} 23:59:59`) : Date.now(),
  ];
  return records.filter((record) => {
    const time = timeOf(lastChangeOf(record));
    return time >= start && time <= end;
  });
}
