/** Customers: what other features may use. */
export { askToLeave } from './form/askToLeave';
export { handOverFilter, type StatsFilterHandover } from './list/filters/savedFilter';
export { recordBackupTime } from './transfer/backupReminder';
