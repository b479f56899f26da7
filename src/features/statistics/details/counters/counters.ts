import { logDataExit } from '@/core/exchange/dataExitAudit';
import { writeSpreadsheet } from '@/core/exchange/spreadsheet';
import { toLocalDateKey } from '@/core/lib/dateKeys';
import { failureMessage } from '@/core/lib/errors';
import { timeOf } from '@/core/lib/moments';
import { type Fields, firstText } from '@/records/base/fields';
import { countVisits, NO_VISITS, type VisitFigures } from '@/records/customers';
import { readLeadList } from '@/records/leads';
import { showAlert } from '@/ui/dialogs';

import { readCountedCustomers, uniqueById } from '../../counting/customers';
import { NOT_WHOLE } from '../../counting/figures';
import { readCountedVisits } from '../../counting/sources';
import { statusOf } from '../../counting/statusStats';
import { shareWorkbook } from '../../export/shareWorkbook';

type Test = (record: Fields, visits: VisitFigures) => boolean;

const hasStatus =
  (status: string): Test =>
  (record) =>
    statusOf(record) === status;

/** Counters with the label of their card and the name of their row in the spreadsheet. */
export const COUNTERS = [
  {
    field: 'onsiteVisitCount',
    label: '实地拜访',
    row: '实地拜访数量',
    counts: (_, { onsite }) => onsite > 0,
  },
  {
    field: 'phoneVisitCount',
    label: '电话拜访',
    row: '电话拜访数量',
    counts: (_, { phone }) => phone > 0,
  },
  { field: 'rejectedCount', label: '已拒绝', row: '已拒绝数量', counts: hasStatus('已拒绝') },
  { field: 'unreachableCount', label: '联系不上', row: '联系不上数量', counts: hasStatus('联系不上') },
  { field: 'notInterestedCount', label: '暂无意向', row: '暂无意向', counts: hasStatus('客户暂无意向') },
  {
    field: 'signedOtherCount',
    label: '已签约其他',
    row: '已签约其他售电公司',
    counts: hasStatus('已签约其他售电公司'),
  },
  { field: 'pendingFollowUpCount', label: '待跟进', row: '待跟进', counts: hasStatus('待跟进') },
  { field: 'secondVisitCount', label: '二次拜访', row: '二次拜访', counts: hasStatus('需要二次拜访') },
  {
    field: 'quotedPendingCount',
    label: '已报价待回复',
    row: '已报价待回复',
    counts: hasStatus('已报价待回复'),
  },
  { field: 'totalCount', label: '总计', row: '总计', counts: () => true },
] as const satisfies readonly { field: string; label: string; row: string; counts: Test }[];

export type LeadStatsCounters = Record<(typeof COUNTERS)[number]['field'], number>;

const countersOf = (count: (test: Test) => number) =>
  Object.fromEntries(COUNTERS.map(({ field, counts }) => [field, count(counts)])) as LeadStatsCounters;

export const COUNTER_RANGES = {
  today: '今日',
  yesterday: '昨天',
  week: '本周',
  month: '本月',
  year: '本年',
  custom: '自定义',
};

export type CounterRange = keyof typeof COUNTER_RANGES;

/** Both moments are included. */
export interface Span {
  start: Date;
  end: Date;
}

/**
 * Returns the time span of a range. Week and month are the last seven days and the last month here, not
 * calendar periods.
 */
export function spanOf(range: CounterRange, custom: Span, now = new Date()): Span {
  const [year, month, day] = [now.getFullYear(), now.getMonth(), now.getDate()];
  const today = new Date(year, month, day);
  return {
    today: { start: today, end: now },
    yesterday: { start: new Date(year, month, day - 1), end: today },
    week: { start: new Date(year, month, day - 6), end: now },
    month: { start: new Date(year, month - 1, day), end: now },
    year: { start: new Date(year, 0, 1), end: now },
    custom,
  }[range];
}

export interface ReadCounters {
  counters: LeadStatsCounters;
  /** False when the backend didn't answer and cached records were counted. */
  isWhole: boolean;
}

/** Counts leads and customers together. Throws when they can't be read. */
export async function readCounters(range: CounterRange, custom: Span): Promise<ReadCounters> {
  const sources = await Promise.all([
    readCountedCustomers(),
    readLeadList({}, { counts: true }),
    readCountedVisits(),
  ]);
  const [{ customers }, { leads }, { visits }] = sources;
  const figures = countVisits(visits);
  const { start, end } = spanOf(range, custom);
  const records = uniqueById<Fields>([...leads, ...customers]).filter((record) => {
    const time = timeOf(firstText(record, 'last_follow_up_at', 'updated_at', 'created_at', 'createdAt'));
    return time >= start.getTime() && time <= end.getTime();
  });
  const counters = countersOf(
    (test) => records.filter((record) => test(record, figures.get(String(record.id)) ?? NO_VISITS)).length,
  );
  return { counters, isWhole: sources.every(({ isWhole }) => isWhole) };
}

/** Exports the counters as a spreadsheet and tells the user whether it worked. */
export async function exportCounters(read: ReadCounters | null, { start, end }: Span): Promise<void> {
  if (!read?.isWhole) return showAlert('导出失败', NOT_WHOLE);
  const { counters } = read;
  try {
    const records = COUNTERS.map(({ field, row }) => ({ 统计项: row, 数量: counters[field] }));
    const content = await writeSpreadsheet([{ name: '统计报表', widths: [22, 10], records }]);
    const fileName = `线索客户统计_${toLocalDateKey(start)}_${toLocalDateKey(end)}.xlsx`;
    void logDataExit({
      module: '线索客户统计',
      kind: 'export',
      count: records.length,
      fileName,
      entity: 'lead_stats_export',
    });
    await shareWorkbook(fileName, content);
    showAlert('导出成功', '统计报表已导出');
  } catch (error) {
    console.error('Export failed:', error);
    showAlert('导出失败', failureMessage(error, '请稍后重试'));
  }
}
