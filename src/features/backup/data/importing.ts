import { inTurn, mapInPool, withTimeout } from '@/core/lib/async';
import { currentAccount, OFFLINE } from '@/core/session/account';
import { getAppMode } from '@/core/session/connectionMode';
import { rescheduleAllNotifications } from '@/features/reminders';
import type { Fields } from '@/records/base/fields';
import { decryptList, isPiiKeyReady } from '@/records/base/piiCrypto';
import { withTimeForAllFields } from '@/records/base/fieldTimes';
import { markListsChanged } from '@/records/base/answers/networkListCache';
import type { Customer } from '@/records/base/types';
import { countVisitsAgain, idsOfOthersDrafts, isDraftLike, withoutMarks } from '@/records/customers';
import { leadIdMapping, markOutcallDirty } from '@/records/leads';

import { addressesOf, turnAddresses } from './addresses';
import { type BackupData, EXPORT_MEMBERS, LAST_MEMBERS, listOf, type Member } from './backupData';
import { prepareCalendarUpdate } from './calendar';
import { INVALID_DATA, isImportable } from './check';
import { isPrivateAddress } from './ownStorage';
import { isFile, isThere, withOwnPictures } from './pictures';
import { addingNew, firstCopies, type ImportStats, readableWins, type Rule, statsOf, sumOf } from './rules';
import { type Change, LIST_MS, MEMBERS, recordsIn, STORES } from './stores';

/** Imports data into the stores. Nothing is rolled back: running an interrupted import again completes it. */

export type ImportMode = 'overwrite' | 'merge' | 'append';

/** The import into one store. */
interface Task {
  member: Member;
  mode: ImportMode;
  records: readonly Fields[];
  /** How to combine the records; by default, as the mode says. */
  rule?: Rule;
}

/** Stores that every merge reads, even if the file has nothing for them. */
const MAIN: readonly Member[] = EXPORT_MEMBERS.slice(0, EXPORT_MEMBERS.indexOf('photoRecords'));

export const isWrittenHere = (member: Member, isNetwork: boolean): boolean =>
  !(isNetwork && STORES[member].isOfflineOnly);

const asText = (record: Fields, field: string): Fields =>
  typeof record[field] === 'number' ? { ...record, [field]: String(record[field]) } : record;

/**
 * Keeps the calendar event that each record has on this phone, since event ids differ from phone to phone.
 */
async function withOwnEvents(member: Member, records: readonly Fields[]): Promise<Fields[]> {
  const own = await readOwn(member, records).catch(() => []);
  const events = new Map(own.map(({ id, calendar_event_id }) => [String(id), calendar_event_id]));
  return records.map((record) => {
    const event = events.get(String(record.id)) || null;
    if ((record.calendar_event_id || null) === event) return record;
    const calendar_sync_status = event ? 'synced' : 'not_synced';
    return { ...record, calendar_event_id: event, ...(member === 'reminders' && { calendar_sync_status }) };
  });
}

const FILES_AT_ONCE = 16;

/** Adds to each record the pictures that its version on this phone has. */
function withPictures(
  member: Member,
  incoming: readonly Fields[],
  own: readonly Fields[],
  { replaces = false } = {},
): Promise<Fields[]> {
  const present = new Map(own.map((record) => [String(record.id), record]));
  return mapInPool(incoming, FILES_AT_ONCE, async (record) => {
    const version = record.id == null ? undefined : present.get(String(record.id));
    return version ? withOwnPictures(member, record, await withoutMarks(version), replaces) : record;
  });
}

const LEAD_IDS: Partial<Record<Member, string>> = {
  outcallCustomers: 'id',
  leadFollowups: 'customer_id',
  appointments: 'customerId',
};

/**
 * Replaces lead ids by those that the leads have on this phone. Otherwise they would be uploaded again as other
 * leads, and overwrite later entries.
 */
async function withMappedLeadIds(tasks: readonly Task[]): Promise<readonly Task[]> {
  if (!tasks.some(({ member, records }) => LEAD_IDS[member] && records.length > 0)) return tasks;
  const mappedId = await leadIdMapping();
  return tasks.map((task) => {
    const field = LEAD_IDS[task.member];
    if (!field) return task;
    const records = task.records.map((record) => {
      const id = record[field];
      const present = id && typeof id === 'string' ? mappedId(id) : id;
      // The id on the backend belongs to the follow-up of the other lead.
      return present === id ? record : { ...record, [field]: present, server_id: undefined };
    });
    return { ...task, records };
  });
}

/** Returns the records as this phone can store them. */
async function admitted({ member, records }: Task): Promise<Fields[]> {
  const isTable = STORES[member].columns !== undefined;
  // A backup that was made while the key could not be read holds what this phone can open now.
  const safe = (await decryptList([...records]))
    // What was waiting to be uploaded when the backup was made isn't waiting on this phone.
    .map(({ _pendingSync, _refused, ...record }): Fields => record)
    .map((record) => turnAddresses(member, record, (address) => (isPrivateAddress(address) ? null : address)))
    // A table would not find the number 7 again: it keeps ids as texts.
    .map((record) => (isTable ? ['id', 'customer_id', 'driver_id'].reduce(asText, record) : record));
  if (member === 'reminders') return withOwnEvents(member, safe);
  // Older backups name the edition instead of the account. Without the offline account, an offline photo would
  // be uploaded for the user who took it.
  if (member === 'photoRecords')
    return safe.map(({ edition, ...photo }) =>
      edition === OFFLINE ? { ...photo, account: OFFLINE } : photo,
    );
  if (member === 'customers') {
    const [customers, account] = [await withOwnEvents(member, safe), await currentAccount()];
    const ofOthers = new Set(await idsOfOthersDrafts());
    // Drafts of other accounts on this phone stay as they are. Any other is given the present account, or it
    // would be hidden.
    return customers
      .filter(({ id }) => !ofOthers.has(String(id)))
      .map(({ account: _, ...customer }) =>
        isDraftLike(customer as Customer) ? { ...customer, account } : customer,
      );
  }
  return safe;
}

async function readOwn(member: Member, incoming: readonly Fields[]): Promise<Fields[]> {
  const { read, readOwn, limitMs, label } = STORES[member];
  const reading = readOwn ? readOwn(incoming) : read({});
  return recordsIn(await (limitMs === LIST_MS ? withTimeout(reading, limitMs, `${label}读取超时`) : reading));
}

/** Reads everything that is needed for one store, and returns a function that writes the result. */
async function prepare(task: Task, isNetwork: boolean) {
  const { member } = task;
  // Leads of the backend aren't overwritten, since colleagues may have worked on them since the backup.
  const isShared = isNetwork && member === 'outcallCustomers';
  const mode = isShared && task.mode === 'overwrite' ? 'merge' : task.mode;
  const store = STORES[member];
  const isTable = store.columns !== undefined;
  let incoming = await admitted(task);
  const writing = async (change: Change) =>
    store.prepare ? store.prepare(change) : async () => store.save?.((await change.afresh()).list as never);

  if (mode === 'overwrite') {
    // The stored list only fills in what the file lacks, so one that can't be read is overwritten all the
    // same.
    const own = await readOwn(member, incoming).catch(() => []);
    const whole = await withPictures(member, incoming, own, { replaces: true });
    const given = isTable ? firstCopies(whole) : whole;
    const replacing: Rule = () => ({ list: given, taken: given, stats: statsOf(0, 0) });
    const { list } = readableWins(replacing, false)(own, given);
    const all = { list, taken: list };
    return {
      stats: statsOf(0, 0),
      write: await writing({ ...all, applyTo: () => list, afresh: async () => all, isNetwork }),
    };
  }
  const storeRule = (mode === 'merge' ? store.merge : store.append) ?? addingNew({ isTable });
  const rule = task.rule ?? readableWins(storeRule, isPiiKeyReady());
  const stored = await readOwn(member, incoming);
  const before = isShared ? stored.map(withTimeForAllFields) : stored;
  if (mode === 'merge') incoming = await withPictures(member, incoming, before);
  const { list, taken, stats } = rule(before, incoming);
  if (taken.length === 0 && list.length === before.length) return { stats };
  const applyTo = (present: readonly Fields[]) => rule(present, incoming).list;
  const afresh = async () => rule(await readOwn(member, incoming), incoming);
  return { stats, write: await writing({ before, list, taken, applyTo, afresh, isNetwork }) };
}

/** Carries out an import. All lists that it adds to are read before the first one is written. */
const carryOut = (tasks: readonly Task[], uncounted: readonly Member[] = []): Promise<ImportStats> =>
  inTurn('import of a backup', async () => {
    const isNetwork = (await getAppMode()) === 'network';
    const writes = [];
    let sum = statsOf(0, 0);
    const written = tasks.filter(({ member }) => isWrittenHere(member, isNetwork));
    for (const task of isNetwork ? await withMappedLeadIds(written) : written) {
      const { stats, write } = await prepare(task, isNetwork);
      if (write) writes.push(write);
      if (!uncounted.includes(task.member)) sum = sumOf(sum, stats);
    }
    const settleEvents = writes.length > 0 ? await prepareCalendarUpdate(isNetwork) : null;
    try {
      for (const write of writes) await write();
      await countVisitsAgain();
    } finally {
      await settleEvents?.();
      markListsChanged();
      markOutcallDirty();
      if (writes.length > 0) await rescheduleAllNotifications();
    }
    return sum;
  });

/** Returns the tasks for the stores in the data. Throws if the data can't be imported completely. */
function tasksFor(data: BackupData, members: readonly Member[], mode: ImportMode): Task[] {
  if (!isImportable(data)) throw new Error(INVALID_DATA);
  const isIncluded = (member: Member) =>
    mode === 'overwrite'
      ? data[member] != null
      : STORES[member].merge &&
        (listOf(data, member).length > 0 || (mode === 'merge' && MAIN.includes(member)));
  return members
    .filter((member) => !data.unread?.includes(member) && isIncluded(member))
    .map((member) => ({ member, mode, records: listOf(data, member) }));
}

/** Replaces each store for which the data has a list. */
export async function importAllLocalData(data: BackupData): Promise<void> {
  await carryOut(tasksFor(data, MEMBERS, 'overwrite'));
}

/** Merges the data into the stores. Records are matched by id, and the newer one stays. */
export const mergeLocalData = async (data: BackupData): Promise<ImportStats> =>
  carryOut(tasksFor(data, MEMBERS, 'merge'));

/** Adds only the records with new ids. */
export const appendLocalData = async (data: BackupData): Promise<ImportStats> =>
  carryOut(tasksFor(data, MEMBERS, 'append'));

const LAST: readonly Member[] = [...LAST_MEMBERS, 'customerFiles'];

/** Replaces all stores of an export, even those that it has no list for. Bills are only added. */
export async function replaceByExport(data: BackupData): Promise<void> {
  const whole = { ...data, ...Object.fromEntries(EXPORT_MEMBERS.map((one) => [one, listOf(data, one)])) };
  const tasks = tasksFor(whole, [...EXPORT_MEMBERS, 'drivingRecords', ...LAST], 'overwrite')
    .filter(({ member, records }) => member !== 'bills' || records.length > 0)
    .map((task): Task => (task.member === 'bills' ? { ...task, mode: 'append' } : task));
  await carryOut(tasks);
}

const relinking =
  (member: Member, moves: ReadonlyMap<string, string>): Rule =>
  (local) => {
    const list = local.map((one) => turnAddresses(member, one, (address) => moves.get(address) ?? address));
    return { list, taken: list.filter((one, place) => one !== local[place]), stats: statsOf(0, 0) };
  };

/**
 * Corrects file addresses in records that were once imported without their files, from a JSON backup or while
 * the disk was full; a merge wouldn't. `restored` is the same data with the present addresses of its files.
 */
export async function relinkMissingFiles(data: BackupData, restored: BackupData): Promise<void> {
  const moves = new Map<string, string>();
  const members = new Set<Member>();
  for (const member of MEMBERS) {
    for (const [place, record] of listOf(data, member).entries()) {
      const now = addressesOf(member, listOf(restored, member)[place] ?? record);
      for (const { address, field, index } of addressesOf(member, record)) {
        const moved = now.find((one) => one.field === field && one.index === index)?.address;
        if (!moved || moved === address || !isFile(address)) continue;
        if (!moves.has(address) && (await isThere(address))) continue;
        moves.set(address, moved);
        members.add(member);
      }
    }
  }
  await carryOut(
    tasksFor(data, [...members], 'append').map((task) => ({
      ...task,
      rule: relinking(task.member, moves),
    })),
  );
}

/** Replaces old addresses of files in this phone's records by the present ones. */
export async function relinkPhotos(moves: ReadonlyMap<string, string>): Promise<void> {
  if (moves.size === 0) return;
  const members = ['customers', 'visits', 'fuelRecords', 'photoRecords'] as const;
  await carryOut(
    members.map((member) => ({ member, mode: 'append', records: [], rule: relinking(member, moves) })),
  );
}

const ADDED_FROM_EXPORTS: readonly Member[] = [...MAIN, 'photoRecords', ...LAST];

/** Throws if a merge would fail before its first write. Called before the files of an archive are restored. */
export async function checkMerge(data: BackupData): Promise<void> {
  const isNetwork = (await getAppMode()) === 'network';
  for (const task of tasksFor(data, ADDED_FROM_EXPORTS, 'merge')) await prepare(task, isNetwork);
}

/** Adds the records of an export, except bills, messages and driving records. Photo records aren't counted. */
export const addFromExport = async (data: BackupData, mode: 'merge' | 'append'): Promise<ImportStats> =>
  carryOut(tasksFor(data, ADDED_FROM_EXPORTS, mode), ['photoRecords']);
