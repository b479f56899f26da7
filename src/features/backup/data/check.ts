import { isRecord } from '@/core/lib/json';
import { type Fields, hasValue } from '@/records/base/fields';
import { LIST_KINDS } from '@/records/files/fileLists';

import type { BackupData, ExportData, Member } from './backupData';
import { MEMBERS, STORES } from './stores';

/** Checks whether a file can be imported completely, before the first record or picture is written. */

export const INVALID_DATA = '备份文件已损坏，或不是本应用导出的备份';

const isPlain = (value: unknown) => typeof value === 'string' || typeof value === 'number';
const hasId = ({ id }: Fields) => isPlain(id) && hasValue(id);

const FURTHER: Partial<Record<Member, (record: Fields) => boolean>> = {
  customers: hasId,
  visits: hasId,
  listedLines: ({ id, line }) => typeof id === 'string' && typeof line === 'string',
  customerFiles: ({ customerId, kind, files }) =>
    typeof customerId === 'string' &&
    LIST_KINDS.some((known) => known === kind) &&
    Array.isArray(files) &&
    files.every(isRecord),
};

/** Returns a test for records that the store can save. */
function takenBy(member: Member): (record: unknown) => boolean {
  const { columns } = STORES[member];
  const plain = columns === undefined ? [] : `id ${columns}`.trim().split(/\s+/);
  const tests = plain.map((column) => ({ field: column.replace('!', ''), isNeeded: column.endsWith('!') }));
  return (record) =>
    isRecord(record) &&
    tests.every(({ field, isNeeded }) => (record[field] == null ? !isNeeded : isPlain(record[field]))) &&
    (FURTHER[member]?.(record) ?? true);
}

const isListOf = (value: unknown, passes: (element: unknown) => boolean) =>
  value == null || (Array.isArray(value) && value.every(passes));

export const isImportable = (value: unknown): value is BackupData =>
  isRecord(value) &&
  MEMBERS.every((member) => isListOf(value[member], takenBy(member))) &&
  isListOf(value.unread, isPlain) &&
  [value.fileEntries, value.inCalendar].every((entries) => entries == null || isRecord(entries));

const TELLING: readonly Member[] = [
  'customers',
  'visits',
  'outcallCustomers',
  'outcallFollowups',
  'fuelRecords',
  'reminders',
  'drivingRecords',
];

/** Tells whether the value is a JSON backup of the data screen, or an export. */
export const isBackup = (value: unknown): value is BackupData =>
  isImportable(value) && TELLING.some((member) => value[member]);

export function checkedExportData(value: unknown): ExportData {
  if (!isImportable(value) || !(value as ExportData).version || !value.customers)
    throw new Error(INVALID_DATA);
  return value as ExportData;
}
