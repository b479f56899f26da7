import { sqliteKeyValue } from './sqliteKeyValue';

/**
 * Unlike the usual Android store it reads entries of many megabytes. The file is that of
 * `expo-sqlite/kv-store`.
 */
export const keyValue = sqliteKeyValue('ExpoSQLiteStorage');
