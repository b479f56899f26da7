import { logDataExit } from '@/core/exchange/dataExitAudit';
import { writeSpreadsheet } from '@/core/exchange/spreadsheet';
import { todayKey } from '@/core/lib/dateKeys';
import { showAlert } from '@/ui/dialogs';

import { type Figures, NOT_WHOLE } from '../counting/figures';
import { shareWorkbook } from './shareWorkbook';
import { customerSheet, visitSheet } from './sheets';

/**
 * Hands a spreadsheet to the share sheet: `all`, `interested` or `signed` customers of the scope, the period's
 * `visits`, or for any other kind all customers in short.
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
