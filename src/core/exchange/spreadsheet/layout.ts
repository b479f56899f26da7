import type { Range } from '@e965/xlsx';

import { type Cell, cellDigits, EMPTY_CELL, isAside, isFilled } from './cells';

/** Not "制表：王磊" */
const mayBeTitle = (cell: Cell): boolean => isFilled(cell) && !/[:：]./.test(cellDigits(cell));

/** "客户名称", "9月" and "10月", but not "12月28日" alone */
function areTitles(row: readonly Cell[]): boolean {
  const titles = row.filter(mayBeTitle);
  return titles.length > 1 && titles.some((cell) => !/\d/.test(cellDigits(cell)));
}

/** The titles may stand under a heading, and under who has drawn up the list. A single one stands first. */
export function titlesRow(rows: readonly (readonly Cell[])[]): number {
  const several = rows.findIndex(areTitles);
  return several < 0 ? rows.findIndex((row) => row.some(isFilled)) : several;
}

/** Offices merge cells for headings, for titles that belong together, and for what holds for several lines. */
export function applyMerges(rows: Cell[][], merges: readonly Range[]): void {
  const titlesAt = titlesRow(rows);
  joinTitles(rows, merges, titlesAt);
  const titles = rows[titlesAt] ?? [];
  markHeadings(rows, merges, titles);
  fillLines(rows, merges, titles);
}

/** "联系方式" may stand over "联系人" and "电话", beside "客户名称" that is as high as both. Under "月用量" may stand its unit. */
function joinTitles(rows: Cell[][], merges: readonly Range[], titlesAt: number): void {
  const ofTitles = merges.filter(({ s: first }) => first.r === titlesAt);
  if (!ofTitles.some(({ e: last }) => last.r > titlesAt)) return;
  const [titles, below] = [rows[titlesAt]!, rows[titlesAt + 1] ?? []];
  for (const { s: first, e: last } of ofTitles)
    if (last.r === titlesAt)
      for (let column = first.c; column <= last.c; column++) titles[column] = below[column] ?? EMPTY_CELL;
  rows[titlesAt + 1] = [];
}

const filledIn = (row: readonly Cell[]): number => row.filter(isFilled).length;

/** "一、东村" stands alone over several columns. So may a customer's name, but under one title. */
function markHeadings(rows: readonly Cell[][], merges: readonly Range[], titles: readonly Cell[]): void {
  for (const { s: first, e: last } of merges) {
    const row = rows[first.r] ?? [];
    const cell = row[first.c] ?? EMPTY_CELL;
    if (isFilled(cell) && filledIn(row) === 1 && filledIn(titles.slice(first.c, last.c + 1)) > 1)
      row[first.c] = { ...cell, isHeading: true };
  }
}

/** A merged amount or remark may mean all of the lines together. */
const OF_ALL = /[量价费额]|里程|备注/;

/** The merged cells often reach below the last customer, over lines that are numbered at most. */
const isNumber = (cell: Cell): boolean => /^\d{0,3}$/.test(cellDigits(cell));

/**
 * Offices merge the cells of a village's address over all who live there, and a landlord's name and contract over his shops:
 * each of these lines has it. But under his meters a subtotal may stand: with his name it would pass for one more.
 */
function fillLines(rows: readonly Cell[][], merges: readonly Range[], titles: readonly Cell[]): void {
  const isLine = (row: readonly Cell[]) => !row.every(isNumber) && !isAside(cellDigits(row.find(isFilled)));
  const lines = rows.map((row) => (isLine(row) ? row : null));
  for (const { s: first, e: last } of merges) {
    const cell = rows[first.r]?.[first.c];
    if (!cell || OF_ALL.test(cellDigits(titles[first.c]))) continue;
    for (const row of lines.slice(first.r + 1, last.r + 1)) {
      while (row && row.length < first.c) row.push(EMPTY_CELL);
      if (row) row[first.c] = cell;
    }
  }
}
