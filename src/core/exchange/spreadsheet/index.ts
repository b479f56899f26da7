/**
 * Tables that enter and leave the app.
 *
 *     const [sheet] = await readSpreadsheet(await readBytes(uri));
 *     const days = recordsOf(sheet).map((record) => cellDay(record['日期']));
 *
 *     await shareNewFile({ name: '名单.xlsx', content: await writeSpreadsheet(sheets), type: XLSX_TYPE });
 */
export { type Cell, cellDay, cellDigits, cellTime, digitsOf, isNonDataRow } from './cells';
export { decodeUtf8 } from './csv';
export { titlesRow } from './layout';
export { readSpreadsheet, recordOf, recordsOf, type Sheet, type SheetRecord, titlesOf } from './reading';
export { encodingAdvice, SpreadsheetRefusal } from './refusal';
export { amountCell, type NewSheet, writeSpreadsheet, type WrittenValue, XLSX_TYPE } from './writing';
