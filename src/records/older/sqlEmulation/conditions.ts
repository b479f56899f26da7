import { ANY_TOKEN, type ClosedSql, type Value } from './closedSql';
import type { Row } from './tables';

type Test = (row: Row) => boolean;

const valueOf = (row: Row, column: string): Value => row[column] ?? null;

const readsAsNumber = (value: Value): boolean =>
  value !== null && String(value).trim() !== '' && !Number.isNaN(Number(value));

/** Compares like SQL, where a number equals text with the same number. */
const isLooselyEqual = (one: Value, other: Value): boolean =>
  one === other ||
  (typeof one !== typeof other &&
    readsAsNumber(one) &&
    readsAsNumber(other) &&
    Number(one) === Number(other));

/** Compares two texts as text, everything else as numbers. What isn't a number passes no comparison. */
function compared(passes: (one: string | number, other: string | number) => boolean) {
  const number = (value: Value) => (value === null ? NaN : Number(value));
  return (one: Value, other: Value): boolean =>
    typeof one === 'string' && typeof other === 'string'
      ? passes(one, other)
      : passes(number(one), number(other));
}

const OPERATORS: Readonly<Record<string, (one: Value, other: Value) => boolean>> = {
  '!=': (one, other) => !isLooselyEqual(one, other),
  '<>': (one, other) => !isLooselyEqual(one, other),
  '>=': compared((one, other) => one >= other),
  '<=': compared((one, other) => one <= other),
  '>': compared((one, other) => one > other),
  '<': compared((one, other) => one < other),
  '=': isLooselyEqual,
};

/** Converts a LIKE pattern, in which "%" is any run of characters and "_" any one. */
function likePattern(pattern: string): RegExp {
  const source = pattern
    .replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')
    .replaceAll('%', '.*')
    .replaceAll('_', '.');
  return new RegExp(`^${source}$`, 'isu');
}

const NULL = /^(\w+)\s+IS\s+(NOT\s+)?NULL$/i;
const IN = /^(\w+)\s+IN\s*\((.*)\)/is;
const LIKE = new RegExp(`^(\\w+)\\s+LIKE\\s+(${ANY_TOKEN})`, 'i');
const COMPARISON = /^(\w+)\s*(!=|<>|>=|<=|>|<|=)(.*)$/s;

/** Returns the test for one condition. An unsupported condition lets every row pass. */
function evaluateCondition(sql: ClosedSql, condition: string): Test {
  const [, nullColumn, isNot] = NULL.exec(condition) ?? [];
  if (nullColumn) return (row) => (valueOf(row, nullColumn) === null) !== Boolean(isNot);

  const [, listColumn, list] = IN.exec(condition) ?? [];
  if (listColumn && list !== undefined) {
    const values = sql.parseValues(list);
    return (row) => row[listColumn] !== undefined && values.includes(row[listColumn]);
  }

  const [, textColumn, given = ''] = LIKE.exec(condition) ?? [];
  const pattern = sql.token(given);
  // Text in double quotes isn't a pattern.
  if (textColumn && typeof pattern?.value === 'string' && pattern.value && !pattern.source.startsWith('"')) {
    const wanted = likePattern(pattern.value);
    return (row) => wanted.test(String(valueOf(row, textColumn) ?? ''));
  }

  const [, column, operator, right] = COMPARISON.exec(condition) ?? [];
  const passes = operator && OPERATORS[operator];
  if (column && passes && right !== undefined) {
    const value = sql.parseValue(right);
    return (row) => passes(valueOf(row, column), value);
  }
  return () => true;
}

/** Returns the test for a WHERE clause. Conditions can be joined by AND; OR and nesting aren't supported. */
export function evaluateWhere(sql: ClosedSql, clause: string): Test {
  const conditions = clause
    .split(/\sAND\s/i)
    .map((condition) => condition.trim())
    .filter(Boolean)
    .map((condition) => evaluateCondition(sql, condition));
  return (row) => conditions.every((passes) => passes(row));
}
