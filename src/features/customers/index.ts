/** Customers: what other features may use. */
export { handOverFilter, type StatsFilterHandover } from './list/filters/savedFilter';
export { recordBackupTime } from './transfer/backupReminder';
