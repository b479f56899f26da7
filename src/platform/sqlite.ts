export { openSqlite } from './sqlite.shared';
