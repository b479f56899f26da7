import type { Fields } from '@/records/base/fields';

/** The data formats of backups and exports. */

/** The lists of a snapshot, in the order of its file. */
export const SNAPSHOT_MEMBERS = [
  'customers',
  'visits',
  'outcallCustomers',
  'outcallFollowups',
  'fuelRecords',
  'fuelDrivers',
  'fuelDeletedRecords',
  'reminders',
  'drivingRecords',
  'deletedDrivingRecords',
  'photoRecords',
  'bills',
  'messages',
] as const;

/** The lists of an export, in the order of its file. In an archive, `drivingRecords` follows. */
export const EXPORT_MEMBERS = [
  'customers',
  'visits',
  'outcallCustomers',
  'outcallFollowups',
  'fuelRecords',
  'fuelDrivers',
  'reminders',
  'photoRecords',
  'bills',
  'messages',
] as const;

/** Lists at the end of every backup, left out when empty. So is `customerFiles` in an archive. */
export const LAST_MEMBERS = ['leadFollowups', 'appointments', 'listedLines'] as const;

export type Member = (typeof SNAPSHOT_MEMBERS)[number] | (typeof LAST_MEMBERS)[number] | 'customerFiles';

export type Lists = { [Name in Member]?: readonly Fields[] | null };

/** What any backup may hold. */
export interface BackupData extends Lists {
  /** The entries of an archive, by the file addresses of bills, contracts, photo records and trips. */
  fileEntries?: Readonly<Record<string, string>> | null;
  /** Whether the next follow-up was in the phone's calendar, by customer id. Missing in older backups. */
  inCalendar?: Readonly<Record<string, boolean>> | null;
  /** Stores that couldn't be read. Their lists are empty, but there may have been records. */
  unread?: readonly Member[] | null;
  /** Stores of which the backend gave only the newest records. */
  cut?: readonly Member[] | null;
}

/** The JSON backup of the data screen. */
export interface LocalDataSnapshot extends BackupData {
  /** Epoch milliseconds. */
  timestamp: number;
}

/** The JSON export, and `data.json` of the full archive. */
export interface ExportData extends BackupData {
  version: string;
  /** An ISO time. */
  exportDate: string;
}

/** Imports only check that there is a version. */
export const FORMAT_VERSION = '1.0.0';

export const listOf = (data: Lists, member: Member): readonly Fields[] => data[member] ?? [];

export const countOf = (data: Lists, ...members: Member[]): number =>
  members.reduce((sum, member) => sum + listOf(data, member).length, 0);

/** Offered to screens; none calls it. */
export const checkDataChanged = (one: LocalDataSnapshot, other: LocalDataSnapshot): boolean =>
  one.timestamp !== other.timestamp;
