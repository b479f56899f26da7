import type { Condition, Store } from '../base/store';
import { badInput } from './refusal';

const DEFAULT_SIZE = 20;
const MAX_SIZE = 500;
const FARTHEST = 1e9;

const whole = (text: string | undefined, otherwise: number, max: number) => {
  const number = Math.floor(Number(text || otherwise));
  return Number.isFinite(number) ? Math.min(Math.max(number, 1), max) : otherwise;
};

/** Parses a position in a list, counted from `first`. */
function placeOf(text: string | undefined, first: number): number {
  const place = Math.floor(Number(text ?? first));
  if (!(place >= first && place <= FARTHEST)) throw badInput('分页参数超出范围');
  return place;
}

/** Parses `offset`, the number of entries to skip. */
export const offsetOf = (text: string | undefined) => placeOf(text, 0);

/** Converts `page` and `pageSize` (or `size`) of a query to `limit` and `offset`. */
export function pageOf(query: Partial<Record<string, string>>): { limit: number; offset: number } {
  const limit = whole(query.pageSize ?? query.size, DEFAULT_SIZE, MAX_SIZE);
  return { limit, offset: (placeOf(query.page, 1) - 1) * limit };
}

/** Parses `limit`, the maximum number of entries. */
export const limitOf = (text: string | undefined, max = MAX_SIZE) => whole(text, max, max);

interface Listing {
  /** Columns; all of them if not given. */
  select?: string;
  /** Table, with its joins. */
  from: string;
  where: Condition;
  /** Has to end with the id, so that the order is unambiguous and no row appears on two pages. */
  order: string;
}

/** Returns one page of rows and the total number of matches. */
export function listPage<Row>(
  db: Store,
  query: Partial<Record<string, string>>,
  { select = '*', from, where, order }: Listing,
): { rows: Row[]; total: number } {
  const { limit, offset } = pageOf(query);
  return {
    rows: db.all<Row>(
      `SELECT ${select} FROM ${from} WHERE ${where.sql} ORDER BY ${order} LIMIT ? OFFSET ?`,
      ...where.values,
      limit,
      offset,
    ),
    total: db.count(from, where),
  };
}
