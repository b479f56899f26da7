import { type ClosedSql, CURRENT_TIME, currentTime, splitAtCommas, type Value } from './closedSql';

/** The time of the insert, which each row takes anew. */
const NOW = { now: true } as const;

export interface TableSchema {
  columns: string[];
  defaults: Record<string, Value | typeof NOW>;
  /** Stored only: no key is enforced. */
  primaryKey: string;
}

export type Row = Record<string, Value | undefined>;

const CONSTRAINT = /^(?:PRIMARY\s+KEY|UNIQUE|CHECK|FOREIGN|CONSTRAINT)\b/i;
const COLUMN = /^(\w+)\s+(\w+)(.*)$/s;
/** A quoted text, a word or the beginning of a call; parentheses around it don't count. */
const DEFAULT = /\bDEFAULT\s+\(*\s*([^\s()]+\s*\(?)/i;

function defaultOf(sql: ClosedSql, type: string, rest: string): TableSchema['defaults'][string] {
  const given = DEFAULT.exec(rest)?.[1];
  if (given === undefined) return /^(?:INTEGER|REAL)$/i.test(type) ? 0 : '';
  return CURRENT_TIME.test(given) ? NOW : sql.parseValue(given);
}

/** What the parentheses of a CREATE TABLE define. */
export function parseCreateTable(sql: ClosedSql, definitions: string): TableSchema {
  const schema: TableSchema = { columns: [], defaults: {}, primaryKey: 'id' };
  for (const definition of splitAtCommas(definitions)) {
    const [, name, type, rest] = (!CONSTRAINT.test(definition) && COLUMN.exec(definition)) || [];
    if (name === undefined || type === undefined || rest === undefined) continue;
    schema.columns.push(name);
    schema.defaults[name] = defaultOf(sql, type, rest);
    if (/\bPRIMARY\s+KEY\b/i.test(rest)) schema.primaryKey = name;
  }
  return schema;
}

/** The schema with one more column, whose default stays text. */
export function withColumn(sql: ClosedSql, schema: TableSchema, name: string, rest: string): TableSchema {
  const given = /\bDEFAULT\s+(\S+)/i.exec(rest)?.[1];
  const token = given === undefined ? undefined : sql.token(given);
  const text = given === undefined ? {} : { [name]: token ? token.value : sql.sourceOf(given) };
  return { ...schema, columns: [...schema.columns, name], defaults: { ...schema.defaults, ...text } };
}

export function newRow(schema: TableSchema | undefined): Row {
  const defaults = Object.entries(schema?.defaults ?? {});
  return Object.fromEntries(
    defaults.map(([column, value]) => [
      column,
      value !== null && typeof value === 'object' ? currentTime() : value,
    ]),
  );
}
