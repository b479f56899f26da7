import type { Range } from '@e965/xlsx';

import { type Cell, cellDigits, EMPTY_CELL, isFilled, isAside } from './cells';

/** Offices merge cells for headings, for titles that belong together, and for what holds for several lines. */

/** "门头名称", "联系人", "用电户号(必填)", "详细地址", "客户状态", "合同到期日期": what holds for each line. */
const TITLE =
  /(?:[名称人员号码址]|客户|公司|单位|电话|手机|联系方式|地区|区域|路线|状态|类型|(?:签约|到期|续约)日期)\d?$/;
const LINE_NUMBER = /^(?:序号|编号|行号|no\.?)?$/i;

const titleIn = (cell: Cell): string => cellDigits(cell).replace(/[\s*＊:：]|[(（【].*$/g, '');

export function applyMerges(rows: Cell[][], merges: readonly Range[]): void {
  const wide = merges.filter(({ s: first, e: last }) => last.c > first.c && isAlone(rows[first.r], first.c));
  const hasTitles = (row: readonly Cell[], at: number) =>
    row.some((cell) => TITLE.test(titleIn(cell))) && !wide.some(({ s: first }) => first.r === at);
  const titlesAt = rows.findIndex(hasTitles);
  if (titlesAt < 0) return;
  joinTitles(rows, merges, titlesAt);
  markHeadings(rows, wide, titlesAt);
  fillLines(rows, merges, titlesAt);
}

const isAlone = (row: readonly Cell[] = [], column: number): boolean =>
  row.every((cell, at) => isFilled(cell) === (at === column)) && row.length > column;

/** A customer's name may be merged, too, over two columns that have one title. */
function markHeadings(rows: readonly Cell[][], wide: readonly Range[], titlesAt: number): void {
  for (const { s: first, e: last } of wide) {
    const row = rows[first.r]!;
    const titles = rows[titlesAt]!.slice(first.c, last.c + 1).filter(isFilled);
    if (titles.length > 1) row[first.c] = { ...row[first.c]!, isHeading: true };
  }
}

/** "联系方式" may stand over "联系人" and "电话", beside "客户名称" that is as high as both. Under "月用量" may stand its unit. */
function joinTitles(rows: Cell[][], merges: readonly Range[], titlesAt: number): void {
  const ofTitles = merges.filter(({ s: first }) => first.r === titlesAt);
  if (!ofTitles.some(({ e: last }) => last.r === titlesAt + 1)) return;
  const [above, below] = [rows[titlesAt]!, rows[titlesAt + 1] ?? []];
  const isOverSeveral = (column: number) =>
    ofTitles.some(({ s: first, e: last }) => last.c > first.c && first.c <= column && column <= last.c);
  rows[titlesAt] = Array.from({ length: Math.max(above.length, below.length) }, (_, column) => {
    const title = below[column] ?? EMPTY_CELL;
    return isOverSeveral(column) && isFilled(title) ? title : (above[column] ?? EMPTY_CELL);
  });
  rows[titlesAt + 1] = [];
}

/**
 * Offices merge the cells of a village's address over all who live there, and a landlord's name and contract over his shops:
 * each of these lines has it. A merged amount or remark may mean all of them together, and stays in the first.
 */
function fillLines(rows: readonly Cell[][], merges: readonly Range[], titlesAt: number): void {
  const titles = rows[titlesAt]!.map(titleIn);
  // The merged cells often reach below the last customer, over lines that are numbered at most.
  const tells = (cell: Cell, column: number) => isFilled(cell) && !LINE_NUMBER.test(titles[column] ?? '');
  // Under a landlord's meters his subtotal may stand: with his name it would pass for one more.
  const isOfOthers = (row: readonly Cell[]) => {
    const first = row.find(isFilled);
    return first?.isHeading || isAside(cellDigits(first));
  };
  const lines = rows.map((row, at) => (at > titlesAt && row.some(tells) && !isOfOthers(row) ? row : null));

  for (const { s: first, e: last } of merges) {
    const cell = rows[first.r]?.[first.c];
    if (first.r <= titlesAt || !cell || !TITLE.test(titles[first.c] ?? '')) continue;
    for (const row of lines.slice(first.r + 1, last.r + 1)) {
      if (!row || isFilled(row[first.c] ?? EMPTY_CELL)) continue;
      while (row.length < first.c) row.push(EMPTY_CELL);
      row[first.c] = cell;
    }
  }
}
