import { type ClosedSql, splitAtCommas, type Value } from './closedSql';
import { evaluateWhere } from './conditions';
import type { Row } from './tables';

/** What a SELECT does to the rows of its table. */
interface Selection {
  table: string;
  choose: (rows: readonly Row[]) => Row[];
}

const SELECT = /\bSELECT\b(.*?)\bFROM\s+(\w+)(.*)$/is;
const WHERE = /\bWHERE\b(.*?)(?:\b(?:ORDER\s+BY|LIMIT)\b.*)?$/is;
const ORDER = /\bORDER\s+BY\s+(\w+)(?:\s+(ASC|DESC)\b)?/i;
const LIMIT = /\bLIMIT\s+(\S+)/i;
const RENAMED = /^(.+?)\s+AS\s+(\S+)$/is;

const rank = (value: Value | undefined): string | number => value ?? '';

/** Sorts by one column; equal rows keep their order. */
function order(rows: readonly Row[], column: string, isDescending: boolean): Row[] {
  const sign = isDescending ? -1 : 1;
  return [...rows].sort((one, other) => {
    const [left, right] = [rank(one[column]), rank(other[column])];
    if (left < right) return -sign;
    return right < left ? sign : 0;
  });
}

/** Selects columns by name. Functions and expressions have no value. */
function projection(sql: ClosedSql, list: string): (row: Row) => Row {
  if (list.trim() === '*') return (row) => row;
  const items = splitAtCommas(list).map((item) => {
    const [, column = item, name = item] = RENAMED.exec(item) ?? [];
    return { column: sql.sourceOf(column), name: sql.sourceOf(name) };
  });
  return (row) => Object.fromEntries(items.map(({ column, name }) => [name, row[column]]));
}

/** Returns null when the statement reads no table. */
export function parseSelect(sql: ClosedSql): Selection | null {
  const [, list, table, rest] = SELECT.exec(sql.text) ?? [];
  if (list === undefined || table === undefined || rest === undefined) return null;
  const passes = evaluateWhere(sql, WHERE.exec(rest)?.[1] ?? '');
  const [, column, direction = 'ASC'] = ORDER.exec(rest) ?? [];
  const limit = sql.parseValue(LIMIT.exec(rest)?.[1] ?? '');
  const project = projection(sql, list);
  return {
    table,
    choose(rows) {
      const found = rows.filter(passes);
      const ordered = column ? order(found, column, direction.toUpperCase() === 'DESC') : found;
      const count = typeof limit === 'number' && limit >= 0 ? limit : ordered.length;
      return ordered.slice(0, count).map(project);
    },
  };
}
