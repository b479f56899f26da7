import { NO_SHARE_SHEET, shareNewFile } from '@/core/exchange/newFile';
import { XLSX_TYPE } from '@/core/exchange/spreadsheet';

/** Hands a written workbook to the share sheet; fails on a phone that has none. */
export async function shareWorkbook(name: string, content: Uint8Array): Promise<void> {
  const { isShared } = await shareNewFile({ name, content, type: XLSX_TYPE, title: '导出统计报表' });
  if (!isShared) throw new Error(NO_SHARE_SHEET);
}
