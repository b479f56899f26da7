import { type ClosedSql, CURRENT_TIME, currentTime, splitAtCommas, type Value } from './closedSql';

/** Default that stands for the time of each insert. */
const NOW = { now: true } as const;

export interface TableSchema {
  columns: string[];
  defaults: Record<string, Value | typeof NOW>;
  /** Name of the key column. It is only stored: no key is enforced. */
  primaryKey: string;
}

export type Row = Record<string, Value | undefined>;

const CONSTRAINT = /^(?:PRIMARY\s+KEY|UNIQUE|CHECK|FOREIGN|CONSTRAINT)\b/i;
const COLUMN = /^(\w+)\s+(\w+)(.*)$/s;
/** Matches a quoted text, a word or the beginning of a call. Parentheses around it are ignored. */
const DEFAULT = /\bDEFAULT\s+\(*\s*([^\s()]+\s*\(?)/i;

function defaultOf(sql: ClosedSql, type: string, rest: string): TableSchema['defaults'][string] {
  const given = DEFAULT.exec(rest)?.[1];
  if (given === undefined) return /^(?:INTEGER|REAL)$/i.test(type) ? 0 : '';
  return CURRENT_TIME.test(given) ? NOW : sql.parseValue(given);
}

/** Reads the definitions in the parentheses of a CREATE TABLE. */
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

/** Adds a column to a schema. Its default stays text. */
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
