import { logDataExit } from '@/core/exchange/dataExitAudit';
import { NO_SHARE_SHEET, shareNewFile } from '@/core/exchange/newFile';
import { writeSpreadsheet, type WrittenValue, XLSX_TYPE } from '@/core/exchange/spreadsheet';
import { todayKey } from '@/core/lib/dateKeys';
import { failureMessage } from '@/core/lib/errors';
import { UNKNOWN_FIGURE } from '@/core/lib/figures';
import { showAlert } from '@/ui/dialogs';

import type { Dimension } from './dimensions';
import type { OutcallStats } from './outcallStats';

export interface CountedLeads {
  stats: OutcallStats;
  /** Name of the range that was counted; another may be selected by now. */
  label: string;
  /** False if the backend hasn't answered: cached leads were counted then. */
  isWhole: boolean;
}

const TITLE = '线索客户统计报表';

const DIMENSIONS: readonly [Dimension, string][] = [
  ['entry', '入市状态'],
  ['status', '客户状态'],
  ['tags', '跟进标签'],
  ['regions', '所属地区'],
  ['stations', '供电所'],
  ['usage', '电量区间'],
  ['price', '价格区间'],
];

export const FOLLOWUP_LABELS: Readonly<Record<keyof OutcallStats['followups'], string>> = {
  total: '跟进记录总数',
  phone: '电话',
  wechat: '微信',
  onsite: '实地拜访',
  failed: '无法接通',
  dueToday: '今日待跟进',
  overdue: '已逾期',
};

const overviewRows = ({ stats, label }: CountedLeads): WrittenValue[][] => [
  [TITLE, `统计范围：${label}${stats.hasAllFollowups ? '' : '（跟进仅含本机记录）'}`],
  [],
  ['维度', '项目', '数量', '占比'],
  ...DIMENSIONS.flatMap(([dimension, name]) =>
    stats[dimension].map((row) => [name, row.label, row.count, `${row.pct}%`]),
  ),
  [],
  ...Object.entries(FOLLOWUP_LABELS).map(([figure, item]) => [
    '跟进统计',
    item,
    stats.followups[figure as keyof typeof FOLLOWUP_LABELS],
    '',
  ]),
];

const salespeopleRows = ({ users }: OutcallStats): WrittenValue[][] => [
  ['业务员', '客户数', '已入市', '有意向', '电话', '实地', '跟进数', '入市率'],
  ...users.map(({ name, total, marketed, interested, phone, onsite, followups, rate }) => [
    name,
    ...[total, marketed, interested, phone, onsite, followups].map((count) => count ?? UNKNOWN_FIGURE),
    `${rate}%`,
  ]),
];

/** Opens the share sheet with the statistics as a spreadsheet. Never fails: errors are shown to the user. */
export async function shareReport(counted: CountedLeads): Promise<void> {
  try {
    const name = `${TITLE}_${todayKey().replaceAll('-', '')}.xlsx`;
    const [overview, salespeople] = [overviewRows(counted), salespeopleRows(counted.stats)];
    const content = await writeSpreadsheet([
      { name: '统计总览', widths: [16, 18, 10, 10], rows: overview },
      { name: '业务员明细', widths: [15, 10, 10, 10, 10, 10, 10, 10], rows: salespeople },
    ]);
    const count = overview.length + salespeople.length;
    void logDataExit({ module: TITLE, kind: 'export', count, fileName: name, entity: 'lead_stats_export' });
    const { isShared } = await shareNewFile({ name, content, type: XLSX_TYPE, title: '导出统计报表' });
    if (!isShared) showAlert('提示', NO_SHARE_SHEET);
  } catch (error) {
    console.error('[OutcallStats] export failed:', error);
    showAlert('导出失败', failureMessage(error, '导出统计报表时发生错误'));
  }
}
