import { logDataExit } from '@/core/exchange/dataExitAudit';
import { writeSpreadsheet } from '@/core/exchange/spreadsheet';
import { todayKey } from '@/core/lib/dateKeys';
import { showAlert } from '@/ui/dialogs';

import { type Figures, NOT_WHOLE } from '../counting/figures';
import { shareWorkbook } from './shareWorkbook';
import { customerSheet, visitSheet } from './sheets';

/**
 * Exports a spreadsheet through the share sheet. `kind` is `all`, `interested` or `signed` for customers,
 * `visits` for those of the period, and anything else for a short list of all customers.
 */
export async function exportSpreadsheet(kind: string, figures: Figures): Promise<void> {
  const { sources, groups } = figures;
  const { all, isWhole } = await sources.customersToExport();
  if (!isWhole || (kind === 'visits' && !figures.isWhole)) throw new Error(NOT_WHOLE);
  const { title, name, headers, rows } = kind === 'visits' ? visitSheet(groups) : customerSheet(kind, all);
  if (rows.length === 0) return showAlert('提示', '没有数据可导出');

  const content = await writeSpreadsheet([{ name, rows: [headers, ...rows] }]);
  const fileName = `${title}_${todayKey()}.xlsx`;
  const count = rows.length;
  await logDataExit({
    module: '客户拜访统计',
    kind: 'export',
    count,
    fileName,
    entity: 'visit_stats_export',
  });
  await shareWorkbook(fileName, content);
  showAlert('导出成功', `已导出 ${count} 条数据`);
}
