import { withTimeout } from '@/core/lib/async';
import type { Fields } from '@/records/base/fields';

import {
  type BackupData,
  EXPORT_MEMBERS,
  type ExportData,
  FORMAT_VERSION,
  LAST_MEMBERS,
  type Lists,
  type LocalDataSnapshot,
  type Member,
  SNAPSHOT_MEMBERS,
} from './backupData';
import { followUpsInCalendar } from './restoredEvents';
import { recordsIn, STORES } from './stores';

/** Stores without which no backup is made. */
const ESSENTIAL: readonly Member[] = ['customers', 'visits'];

interface Reading {
  /** Stores to leave out. They are listed in `unread`. */
  withheld?: readonly Member[];
  /** Whether to give up on stores that take too long. */
  isLimited?: boolean;
  /**
   * Whether to read marks in place of the visits' pictures, which don't all fit into memory.
   * `withMarkedPictures` replaces them when the file is written.
   */
  isMarked?: boolean;
  onUnread(member: Member, error: unknown): void;
}

/**
 * Reads the stores. One that can't be read gives an empty list and is added to `unread`. Throws only if it is
 * an essential one.
 */
export async function readLists(
  members: readonly Member[],
  { withheld, isLimited, isMarked, onUnread }: Reading,
) {
  const lists: Lists = {};
  const unread: Member[] = [];
  const cut: Member[] = [];
  for (const member of members) {
    const { read, readMarked, limitMs } = STORES[member];
    lists[member] = [];
    if (withheld?.includes(member)) {
      unread.push(member);
      continue;
    }
    try {
      // This list shares a file with the driving records, which have just failed, and would delay the backup
      // again.
      if (member === 'deletedDrivingRecords' && unread.includes('drivingRecords')) throw new Error('Skipped');
      const reading = isMarked && readMarked ? readMarked() : read(lists, () => cut.push(member));
      lists[member] = recordsIn(
        await (isLimited && limitMs ? withTimeout(reading, limitMs, 'Timeout') : reading),
      );
    } catch (error) {
      if (ESSENTIAL.includes(member)) throw error;
      unread.push(member);
      onUnread(member, error);
    }
  }
  return { ...lists, inCalendar: await followUpsInCalendar(lists.customers ?? []), unread, cut };
}

const AT_THE_END = [...LAST_MEMBERS, 'customerFiles', 'fileEntries', 'inCalendar', 'unread', 'cut'] as const;

/** Returns the last part of a file, without empty members. */
const lastMembers = (data: BackupData): BackupData =>
  Object.fromEntries(
    AT_THE_END.filter((name) => Object.keys(data[name] ?? {}).length > 0).map((name) => [name, data[name]]),
  );

const listsOf = (data: Lists, members: readonly Member[]): Record<string, readonly Fields[]> =>
  Object.fromEntries(members.map((member) => [member, data[member] ?? []]));

/** Reads all stores of the edition. Throws only if customers or visits can't be read. */
export async function getAllLocalData(
  withheld?: readonly Member[],
  { isMarked = false } = {},
): Promise<LocalDataSnapshot> {
  const data = await readLists([...SNAPSHOT_MEMBERS, ...LAST_MEMBERS], {
    withheld,
    isLimited: true,
    isMarked,
    onUnread: (member, error) => console.error('[getAllLocalData]', member, error),
  });
  return { ...listsOf(data, SNAPSHOT_MEMBERS), timestamp: Date.now(), ...lastMembers(data) };
}

export const asExportData = (data: BackupData, members: readonly Member[]): ExportData => ({
  version: FORMAT_VERSION,
  exportDate: new Date().toISOString(),
  ...listsOf(data, members),
  ...lastMembers(data),
});

export async function collectExportData(): Promise<ExportData> {
  const data = await readLists([...EXPORT_MEMBERS, ...LAST_MEMBERS], {
    onUnread: (member, error) => console.warn('[exportToJSON]', member, error),
  });
  return asExportData(data, EXPORT_MEMBERS);
}
