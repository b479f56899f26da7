import type { Range } from '@e965/xlsx';

import { type Cell, cellDigits, EMPTY_CELL, isFilled, isNonDataRow } from './cells';

/** Returns false for a remark such as "制表：王磊". */
const mayBeTitle = (cell: Cell): boolean => isFilled(cell) && !/[:：]./.test(cellDigits(cell));

/** Tells whether a row holds column titles: "客户名称", "9月" and "10月", but not "12月28日" alone. */
function areTitles(row: readonly Cell[]): boolean {
  const titles = row.filter(mayBeTitle);
  return titles.length > 1 && titles.some((cell) => !/\d/.test(cellDigits(cell)));
}

/**
 * Returns the index of the row with the column titles, which may follow a heading and the author's name. If no
 * row has several titles, it is the first filled row.
 */
export function titlesRow(rows: readonly (readonly Cell[])[]): number {
  const several = rows.findIndex(areTitles);
  return several < 0 ? rows.findIndex((row) => row.some(isFilled)) : several;
}

/** Resolves merged cells, which offices use for headings, grouped titles, and values that rows share. */
export function applyMerges(rows: Cell[][], merges: readonly Range[]): void {
  const titlesAt = titlesRow(rows);
  joinTitles(rows, merges, titlesAt);
  const titles = rows[titlesAt] ?? [];
  markHeadings(rows, merges, titles);
  fillLines(rows, merges, titles);
}

/**
 * Combines two rows of titles. "联系方式" may stand above "联系人" and "电话", next to a "客户名称" of double height; below
 * "月用量" may stand its unit.
 */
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

/**
 * Marks headings such as "一、东村", which are alone in their row and span several titles. A customer's name may
 * span columns too, but only one title.
 */
function markHeadings(rows: readonly Cell[][], merges: readonly Range[], titles: readonly Cell[]): void {
  for (const { s: first, e: last } of merges) {
    const row = rows[first.r] ?? [];
    const cell = row[first.c] ?? EMPTY_CELL;
    if (isFilled(cell) && filledIn(row) === 1 && filledIn(titles.slice(first.c, last.c + 1)) > 1)
      row[first.c] = { ...cell, isHeading: true };
  }
}

/** Titles whose merged cells may hold one value for all rows together, such as an amount or a remark. */
const SHARED_BY_ALL = /[量价费额]|里程|备注/;

/**
 * Returns whether a cell is blank or a row number. Merged cells often reach below the last customer, over
 * rows with nothing else.
 */
const isBlankOrNumber = (cell: Cell): boolean => /^\d{0,3}$/.test(cellDigits(cell));

/**
 * Copies the value of merged cells into each of their rows: a village's address for everyone who lives there, a
 * landlord's name and contract for each of his shops. Subtotals are skipped, since with his name they would
 * look like another customer.
 */
function fillLines(rows: readonly Cell[][], merges: readonly Range[], titles: readonly Cell[]): void {
  const isLine = (row: readonly Cell[]) =>
    !row.every(isBlankOrNumber) && !isNonDataRow(cellDigits(row.find(isFilled)));
  const lines = rows.map((row) => (isLine(row) ? row : null));
  for (const { s: first, e: last } of merges) {
    const cell = rows[first.r]?.[first.c];
    if (!cell || SHARED_BY_ALL.test(cellDigits(titles[first.c]))) continue;
    for (const row of lines.slice(first.r + 1, last.r + 1)) {
      while (row && row.length < first.c) row.push(EMPTY_CELL);
      if (row) row[first.c] = cell;
    }
  }
}
