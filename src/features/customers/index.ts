/** Customers: what other features may use. */
export { getLastBackupTime, recordBackupTime } from './transfer/backupReminder';
