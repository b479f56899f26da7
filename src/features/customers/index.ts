/** Customers: what other features may use. */
export { handOverFilter, type StatsFilterHandover } from './list/filters/savedFilter';
export { knownCustomers } from './list/listedCustomers';
export { getLastBackupTime, recordBackupTime } from './transfer/backupReminder';
