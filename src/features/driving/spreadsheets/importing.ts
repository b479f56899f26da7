import { NO_SHARE_SHEET, shareNewFile } from '@/core/exchange/newFile';
import { encodingAdvice, readSpreadsheet, writeSpreadsheet, XLSX_TYPE } from '@/core/exchange/spreadsheet';
import { reasonOf } from '@/core/lib/errors';
import { pickDocuments } from '@/platform/documentPicker';
import { readPicked } from '@/platform/documentPicker/pickedCopy';
import type { PickedFile } from '@/platform/documentPicker/types';
import { isUnanswered } from '@/records/base/requests';
import { addFuelRecords } from '@/records/driving';
import { writtenReason } from '@/records/base/writtenReason';
import { showAlert } from '@/ui/dialogs';

import { sayFailed } from '../messages';
import { importRows, TEMPLATE_ROWS } from './importRows';

const FILE_TYPES = [
  'text/csv',
  'text/comma-separated-values',
  'application/vnd.ms-excel',
  XLSX_TYPE,
  '.csv',
  '.xlsx',
  '.xls',
];
const MOST_LISTED = 5;

const addedText = (count: number) => `成功导入 ${count} 条记录`;

function report(count: number, skipped: readonly number[]): string {
  if (skipped.length === 0) return addedText(count);
  const lines = skipped
    .slice(0, MOST_LISTED)
    .map((row) => `第 ${row} 行: 数据不完整（缺少日期或驾驶员），已跳过`);
  if (skipped.length > MOST_LISTED) lines.push(`...还有 ${skipped.length - MOST_LISTED} 行`);
  return [addedText(count), '', '以下行已跳过:', ...lines].join('\n');
}

/** Explains a failed import. The second argument has the numbers of the failed row and of those after it. */
function failureReport(count: number, [failed, next]: readonly number[], error: unknown): string {
  if (!isUnanswered(error)) return `${addedText(count)}\n第 ${failed} 行起未导入：${writtenReason(error)}`;
  const doubt = `第 ${failed} 行未收到服务器应答，可能已导入，请先在列表中核对`;
  return [addedText(count), doubt, ...(next ? [`第 ${next} 行起未导入`] : [])].join('\n');
}

/**
 * Adds the rows. Stops at the first one that fails and says where, so that the user doesn't import the whole
 * file again and duplicate trips.
 */
async function addRows(rows: ReturnType<typeof importRows>, operator: string): Promise<void> {
  const complete = rows.filter(({ trip }) => trip);
  const skipped = rows.filter(({ trip }) => !trip).map(({ number }) => number);
  const trips = complete.map(({ trip }) => ({ ...trip!, created_by: operator }));
  let count = 0;
  try {
    await addFuelRecords(trips, (added) => (count = added));
    showAlert('导入完成', report(count, skipped));
  } catch (error) {
    const rest = complete.slice(count).map(({ number }) => number);
    sayFailed('Import error:', error, failureReport(count, rest, error), '导入失败');
  }
}

const sayUnreadable = (error: unknown) =>
  sayFailed('Import error:', error, `请检查文件格式是否为 Excel 或 CSV${encodingAdvice(error)}`, '导入失败');

/** Lets the user pick the file to import. Never throws. */
export const pickImport = async (): Promise<PickedFile | undefined> =>
  (await pickDocuments({ types: FILE_TYPES }).catch(sayUnreadable))?.[0];

/**
 * Adds the trips of a picked file, without looking for duplicates. Never throws. Returns whether the file could
 * be read.
 */
export async function handleImport(file: PickedFile, operator: string): Promise<boolean> {
  try {
    const [sheet] = await readSpreadsheet(await readPicked(file));
    await addRows(importRows(sheet), operator);
    return true;
  } catch (error) {
    sayUnreadable(error);
    return false;
  }
}

/** Offered to screens; none calls it. */
export async function handleDownloadTemplate(): Promise<void> {
  const title = '油费记录导入模板';
  try {
    const content = await writeSpreadsheet([{ name: '油费记录', rows: TEMPLATE_ROWS }]);
    const { isShared } = await shareNewFile({ name: `${title}.xlsx`, content, type: XLSX_TYPE, title });
    if (!isShared) showAlert('提示', NO_SHARE_SHEET);
  } catch (error) {
    showAlert('错误', `下载模板失败: ${reasonOf(error)}`);
  }
}
