import type { Condition, Store } from '../base/store';
import { badInput } from './refusal';

const DEFAULT_SIZE = 20;
const MAX_SIZE = 500;
const FARTHEST = 1e9;

const whole = (text: string | undefined, otherwise: number, max: number) => {
  const number = Math.floor(Number(text || otherwise));
  return Number.isFinite(number) ? Math.min(Math.max(number, 1), max) : otherwise;
};

/** A place in a list, counted from `first`. */
function placeOf(text: string | undefined, first: number): number {
  const place = Math.floor(Number(text ?? first));
  if (!(place >= first && place <= FARTHEST)) throw badInput('分页参数超出范围');
  return place;
}

/** How many entries are passed over with `offset`. */
export const offsetOf = (text: string | undefined) => placeOf(text, 0);

/** `limit` and `offset` for `page` and `pageSize` (or `size`) of a query. */
export function pageOf(query: Partial<Record<string, string>>): { limit: number; offset: number } {
  const limit = whole(query.pageSize ?? query.size, DEFAULT_SIZE, MAX_SIZE);
  return { limit, offset: (placeOf(query.page, 1) - 1) * limit };
}

/** A number of entries asked for with `limit`. */
export const limitOf = (text: string | undefined, max = MAX_SIZE) => whole(text, max, max);

interface Listing {
  /** Columns; all of them if not given. */
  select?: string;
  /** Table, with its joins. */
  from: string;
  where: Condition;
  /** The stated key, then the id, so that no row changes its page. */
  order: string;
}

/** One page of rows, and how many match in all. */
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
