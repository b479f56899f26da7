import { type Fields, hasValue } from '@/records/base/fields';
import { mergedByField } from '@/records/base/fieldTimes';
import { isEncrypted } from '@/records/base/piiCrypto';
import { stampOf } from '@/records/base/times';

/** How stored and imported records are combined. Nothing here reads or writes. */

export interface ImportStats {
  added: number;
  updated: number;
  /** Includes skipped records. */
  unchanged: number;
  total: number;
}

export interface Outcome {
  list: readonly Fields[];
  /** The incoming records that the list has taken over. */
  taken: readonly Fields[];
  stats: ImportStats;
}

export type Rule = (local: readonly Fields[], incoming: readonly Fields[]) => Outcome;

export const statsOf = (total: number, added: number, updated = 0): ImportStats => ({
  added,
  updated,
  unchanged: total - added - updated,
  total,
});

export const sumOf = (one: ImportStats, other: ImportStats): ImportStats =>
  statsOf(one.total + other.total, one.added + other.added, one.updated + other.updated);

/** Returns the key to match records by. One without an id matches only itself. */
const keyOf = (record: Fields): unknown => record.id ?? record;

/** Returns only the first record of each id. */
export function firstCopies(records: readonly Fields[]): Fields[] {
  const seen = new Set<unknown>();
  return records.filter((record) => !seen.has(keyOf(record)) && seen.add(keyOf(record)));
}

/** Adds the records whose id the list lacks. `isTable`: it holds each id once. */
export const addingNew =
  ({ isTable = false }): Rule =>
  (local, incoming) => {
    const known = new Set(local.map(keyOf));
    const taken = (isTable ? firstCopies(incoming) : incoming).filter((one) => !known.has(keyOf(one)));
    return { list: [...local, ...taken], taken, stats: statsOf(incoming.length, taken.length) };
  };

/** Returns the time of the last change: the later of both spellings, or `otherwise` if there is neither. */
function changedAt(record: Fields, otherwise: (record: Fields) => unknown): number {
  const given = [record.updated_at, record.updatedAt].filter(Boolean);
  if (given.length === 0) return stampOf(otherwise(record));
  const times = given.map(stampOf).filter((time) => !Number.isNaN(time));
  return times.length > 0 ? Math.max(...times) : Number.NaN;
}

/**
 * Takes over an incoming record only if it is strictly newer, which an unreadable time never is. If records
 * tell when their fields were changed, the later change of each field is kept.
 */
export const newerWins =
  (otherwise: (record: Fields) => unknown = () => undefined): Rule =>
  (local, incoming) => {
    const records = new Map(local.map((record) => [keyOf(record), record]));
    const taken = new Map<unknown, Fields>();
    let added = 0;
    let updated = 0;
    for (const record of incoming) {
      const present = records.get(keyOf(record));
      const isNewer = !present || changedAt(record, otherwise) > changedAt(present, otherwise);
      const next = present ? mergedByField(present, record, isNewer) : record;
      if (next === present) continue;
      if (present) updated++;
      else added++;
      records.set(keyOf(record), next);
      taken.set(keyOf(record), next);
    }
    const stats = statsOf(incoming.length, added, updated);
    return { list: [...records.values()], taken: [...taken.values()], stats };
  };

/** Replaces values that this phone can't decrypt by the other record's, under all names of the field. */
function filledFrom(record: Fields, other: Fields = {}): Fields {
  const readable = new Map(
    Object.entries(other)
      .filter(([field, value]) => isEncrypted(record[field]) && hasValue(value) && !isEncrypted(value))
      .map(([field, value]) => [record[field], value]),
  );
  if (readable.size === 0) return record;
  return Object.fromEntries(
    Object.entries(record).map(([field, value]) => [field, readable.get(value) ?? value]),
  );
}

/**
 * Never replaces a readable value by one that can't be decrypted, whichever record is kept. Stored values count
 * as unreadable only if `isFinal`: otherwise the next start may decrypt them, and they may be newer.
 */
export const readableWins =
  (rule: Rule, isFinal: boolean): Rule =>
  (local, incoming) => {
    const { list, taken, stats } = rule(local, incoming);
    const [own, given] = [local, incoming].map((records) => new Map(records.map((one) => [keyOf(one), one])));
    const isTaken = new Set(taken);
    const filled = new Map<Fields, Fields>();
    for (const record of list) {
      const other = isTaken.has(record)
        ? own!.get(keyOf(record))
        : isFinal
          ? given!.get(keyOf(record))
          : undefined;
      const next = filledFrom(record, other);
      if (next !== record) filled.set(record, next);
    }
    if (filled.size === 0) return { list, taken, stats };
    const present = (record: Fields) => filled.get(record) ?? record;
    const updated = [...filled].filter(([record]) => !isTaken.has(record)).map(([, next]) => next);
    return {
      list: list.map(present),
      taken: [...taken.map(present), ...updated],
      stats: sumOf(stats, statsOf(0, 0, updated.length)),
    };
  };

/** The incoming record always wins, and all that comes counts as added. Records without an id are left out. */
export const incomingWins: Rule = (local, incoming) => {
  const hasId = (record: Fields) => record.id != null;
  const all = [...local, ...incoming].filter(hasId);
  return {
    list: incoming.length > 0 ? [...new Map(all.map((one) => [String(one.id), one])).values()] : local,
    taken: incoming,
    stats: statsOf(incoming.length, incoming.length),
  };
};

const textKeyOf = (record: Fields): unknown => (record.id == null ? record : String(record.id));

/** Keeps stored records and counts them as unchanged. `fill` adds what one lacks, or returns it as it is. */
export const storedWins =
  (fill: (present: Fields, record: Fields) => Fields): Rule =>
  (local, incoming) => {
    const records = new Map(local.map((record) => [textKeyOf(record), record]));
    const taken = new Map<unknown, Fields>();
    let added = 0;
    for (const record of incoming.filter(({ id }) => id != null)) {
      const present = records.get(textKeyOf(record));
      const next = present ? fill(present, record) : record;
      if (next === present) continue;
      if (!present) added++;
      records.set(textKeyOf(record), next);
      taken.set(textKeyOf(record), next);
    }
    return {
      list: [...records.values()],
      taken: [...taken.values()],
      stats: statsOf(incoming.length, added),
    };
  };

/** Fields that a photo record can gain, in groups that only make sense together. */
const PHOTO_GAINS = [
  ['photoUri', 'remoteUri'],
  ['boundCustomerId', 'boundCustomerName'],
];

/** Adds the picture and the customer that a photo record lacks. */
export function filledPhoto(present: Fields, record: Fields): Fields {
  const gains = PHOTO_GAINS.filter(
    (fields) => !fields.some((field) => present[field]) && fields.some((field) => record[field]),
  ).flat();
  if (gains.length === 0) return present;
  return { ...present, ...Object.fromEntries(gains.map((field) => [field, record[field]])) };
}

/** Marks a message as read if it was read on either phone. */
export const filledMessage = (present: Fields, { is_read }: Fields): Fields =>
  is_read && !present.is_read ? { ...present, is_read } : present;

/** Adds lines of imported lists, of which a customer may have several. They aren't counted. */
export const addingNewLines: Rule = (local, incoming) => {
  const keyOfLine = ({ id, line }: Fields) => `${id} ${line}`;
  const known = new Set(local.map(keyOfLine));
  const taken = incoming.filter((one) => !known.has(keyOfLine(one)));
  return { list: [...local, ...taken], taken, stats: statsOf(0, 0) };
};

/** Adds bills and contracts with new ids to the lists of their customers. They aren't counted. */
export const addingNewFiles: Rule = (local, incoming) => {
  const nameOf = ({ kind, customerId }: Fields) => `${kind} ${customerId}`;
  const lists = new Map(local.map((list) => [nameOf(list), list]));
  const grown = new Map<string, Fields>();
  for (const list of incoming) {
    const present = (lists.get(nameOf(list))?.files ?? []) as Fields[];
    const { list: files, taken } = addingNew({})(present, list.files as Fields[]);
    if (taken.length === 0) continue;
    for (const target of [lists, grown]) target.set(nameOf(list), { ...list, files });
  }
  return { list: [...lists.values()], taken: [...grown.values()], stats: statsOf(0, 0) };
};
