export { openSqlite } from './shared';
