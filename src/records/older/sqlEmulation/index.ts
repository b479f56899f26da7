import { registerMemoryCache } from '@/core/storage/memoryCaches';
import { keyValue } from '@/platform/keyValue';

import { ClosedSql } from './closedSql';
import { parseSelect } from './select';
import { runStatement, type TableStore } from './statements';
import type { Row, TableSchema } from './tables';

const PREFIX = 'sqlitedb:';
const SCHEMAS_KEY = `${PREFIX}_schemas`;

/**
 * Runs the few statements of the older offline database, with each table as one list in the key-value store.
 * Meant for a platform without SQLite, so nothing calls it at present. There are no transactions, keys or
 * joins, and an unsupported statement changes nothing. Callers run their statements one after the other.
 */
export class WebSQLiteDatabase implements TableStore {
  schemas: Record<string, TableSchema> = {};
  private loaded = false;

  async loadSchemas(): Promise<void> {
    if (this.loaded) return;
    const text = await keyValue.get(SCHEMAS_KEY);
    if (text) this.schemas = JSON.parse(text) as typeof this.schemas;
    this.loaded = true;
  }

  saveSchemas(): Promise<void> {
    return keyValue.set(SCHEMAS_KEY, JSON.stringify(this.schemas));
  }

  async setSchema(table: string, schema?: TableSchema): Promise<void> {
    const { [table]: _, ...others } = this.schemas;
    this.schemas = schema ? { ...others, [table]: schema } : others;
    await this.saveSchemas();
    if (!schema) await keyValue.remove(PREFIX + table);
  }

  async getTableData(table: string): Promise<Row[]> {
    return JSON.parse((await keyValue.get(PREFIX + table)) || '[]') as Row[];
  }

  setTableData(table: string, rows: readonly Row[]): Promise<void> {
    return keyValue.set(PREFIX + table, JSON.stringify(rows));
  }

  /** Runs a script. It is split at every ";", so no text in it may contain one. */
  async execAsync(script: string): Promise<void> {
    await this.loadSchemas();
    for (const statement of script.split(';')) await this.execSingle(statement);
  }

  execSingle(statement: string, ...parameters: unknown[]): Promise<void> {
    return runStatement(this, new ClosedSql(statement.trim(), parameters));
  }

  /** Returns the same result whatever the statement has done. */
  async runAsync(statement: string, ...parameters: unknown[]) {
    await this.loadSchemas();
    await this.execSingle(statement, ...parameters);
    return { changes: 1, lastInsertRowId: 0 };
  }

  async getAllAsync(query: string, ...parameters: unknown[]): Promise<Row[]> {
    const selection = parseSelect(new ClosedSql(query, parameters));
    return selection ? selection.choose(await this.getTableData(selection.table)) : [];
  }

  async getFirstAsync(query: string, ...parameters: unknown[]): Promise<Row | undefined> {
    return (await this.getAllAsync(query, ...parameters))[0];
  }
}

let shared: WebSQLiteDatabase | null = null;
registerMemoryCache(() => (shared = null));

export const getWebDB = (): WebSQLiteDatabase => (shared ??= new WebSQLiteDatabase());
