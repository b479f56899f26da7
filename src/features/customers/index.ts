/** Customers: what other features may use. */
export { askToLeave } from './form/askToLeave';
export type { KeptInput } from './form/keptInput';
export { handOverFilter, type StatsFilterHandover } from './list/filters/savedFilter';
export { recordBackupTime } from './transfer/backupReminder';
