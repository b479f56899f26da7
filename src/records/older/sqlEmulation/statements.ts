import { type ClosedSql, splitAtCommas } from './closedSql';
import { evaluateWhere } from './conditions';
import { newRow, parseCreateTable, type Row, type TableSchema, withColumn } from './tables';

/** Where tables and their schemas are kept. */
export interface TableStore {
  schemas: Readonly<Record<string, TableSchema>>;
  /** Stores a table's schema. Without one, the table is removed with its rows. */
  setSchema(table: string, schema?: TableSchema): Promise<void>;
  getTableData(table: string): Promise<Row[]>;
  setTableData(table: string, rows: readonly Row[]): Promise<void>;
}

/** Returns the columns that an INSERT names, with their values. */
export function parseInsert(sql: ClosedSql, columns: string, values: string): Row {
  const given = sql.parseValues(values);
  return Object.fromEntries(splitAtCommas(columns).map((column, index) => [column, given[index]]));
}

type Run = (store: TableStore, sql: ClosedSql, ...parts: (string | undefined)[]) => Promise<void>;

async function changeRows(store: TableStore, table: string, change: (rows: Row[]) => Row[]): Promise<void> {
  await store.setTableData(table, change(await store.getTableData(table)));
}

function parseUpdate(sql: ClosedSql, assignments: string): Row {
  const changes: Row = {};
  for (const assignment of splitAtCommas(assignments)) {
    const [, column, value] = /^(\w+)\s*=(.*)$/s.exec(assignment) ?? [];
    if (column && value !== undefined) changes[column] = sql.parseValue(value);
  }
  return changes;
}

/** The supported statements that change something, with the function that runs each. */
const STATEMENTS: readonly (readonly [RegExp, Run])[] = [
  [
    /^CREATE\s+TABLE\s+(?:IF\s+NOT\s+EXISTS\s+)?(\w+)\s*\((.*)\)/is,
    async (store, sql, table = '', definitions = '') => {
      if (!store.schemas[table]) await store.setSchema(table, parseCreateTable(sql, definitions));
    },
  ],
  [
    /^ALTER\s+TABLE\s+(\w+)\s+ADD\s+COLUMN\s+(\w+)(.*)$/is,
    async (store, sql, table = '', column = '', rest = '') => {
      const schema = store.schemas[table];
      if (schema && !schema.columns.includes(column)) {
        await store.setSchema(table, withColumn(sql, schema, column, rest));
      }
    },
  ],
  [
    /^INSERT\s+(?:OR\s+\w+\s+)?INTO\s+(\w+)\s*\(([^)]*)\)\s*VALUES\s*\((.*)\)/is,
    async (store, sql, table = '', columns = '', values = '') => {
      const row = { ...newRow(store.schemas[table]), ...parseInsert(sql, columns, values) };
      await changeRows(store, table, (rows) => [...rows, row]);
    },
  ],
  [
    /^UPDATE\s+(\w+)\s+SET\s+(.*?)(?:\bWHERE\b(.*))?$/is,
    async (store, sql, table = '', assignments = '', where = '') => {
      const changes = parseUpdate(sql, assignments);
      const passes = evaluateWhere(sql, where);
      await changeRows(store, table, (rows) =>
        rows.map((row) => (passes(row) ? { ...row, ...changes } : row)),
      );
    },
  ],
  [
    /^DELETE\s+FROM\s+(\w+)\s*(?:\bWHERE\b(.*))?$/is,
    async (store, sql, table = '', where = '') => {
      const passes = evaluateWhere(sql, where);
      await changeRows(store, table, (rows) => rows.filter((row) => !passes(row)));
    },
  ],
  [/^DROP\s+TABLE\s+(?:IF\s+EXISTS\s+)?(\w+)/i, async (store, _, table = '') => store.setSchema(table)],
];

/** Runs one statement. An unsupported statement changes nothing. */
export async function runStatement(store: TableStore, sql: ClosedSql): Promise<void> {
  for (const [form, run] of STATEMENTS) {
    const match = form.exec(sql.text);
    if (match) return run(store, sql, ...match.slice(1));
  }
}
