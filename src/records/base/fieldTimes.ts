import { isRecord, parseJson } from '@/core/lib/json';

import type { Fields } from './fields';
import { stampOf } from './times';

/**
 * In the offline edition, two phones may edit the same record. So that merging their backups keeps both
 * people's changes, a record stores when each of its fields was changed, in epoch milliseconds.
 */
type FieldTimes = Readonly<Record<string, readonly number[]>>;

/** The key for all fields without a time of their own. */
const OTHERS = '*';

/**
 * Fields that hold a list to which both phones may add. They keep the times of all their changes, which show
 * whether one phone's list already includes the other's.
 */
const LISTS: readonly string[] = ['site_photos'];

const areTimes = (value: unknown): value is readonly number[] =>
  Array.isArray(value) && value.length > 0 && value.every(Number.isFinite);

/** Reads a record's field times, ignoring invalid ones: a backup may contain anything. */
function timesOf({ field_times: given }: Fields): FieldTimes {
  const times = typeof given === 'string' ? parseJson(given) : given;
  if (!isRecord(times)) return {};
  return Object.fromEntries(Object.entries(times).filter(([, value]) => areTimes(value))) as FieldTimes;
}

const updatedAt = (record: Fields): number => stampOf(record.updatedAt || record.updated_at) || 0;

/** Returns the field times of a record whose given fields are being changed now. */
export function timesAfterChange(record: Fields, changed: readonly string[]): FieldTimes {
  const [times, now] = [timesOf(record), Date.now()];
  const next = (field: string) => (LISTS.includes(field) ? [...(times[field] ?? []), now] : [now]);
  return {
    [OTHERS]: [updatedAt(record)],
    ...times,
    ...Object.fromEntries(changed.map((field) => [field, next(field)])),
  };
}

/**
 * Gives every field the time of the record's last change, since leads from the backend have no times by field.
 * A merge then only takes what the other version changed after that.
 */
export const withTimeForAllFields = (record: Fields): Fields => ({
  ...record,
  field_times: Object.fromEntries(Object.keys(record).map((field) => [field, [updatedAt(record)]])),
});

/** Returns when a field got its value, or 0 when that is unknown. */
export const valueTime = (record: Fields, field: string): number =>
  Math.min(...(timesOf(record)[field] ?? [0]));

/** Sets a field's time after its value was copied from another record, which has had it since `time`. */
export function withValueTime<Given extends Fields>(record: Given, field: string, time: number): Given {
  const times = timesOf(record);
  return { ...record, field_times: { ...times, [field]: [time, Math.max(time, ...(times[field] ?? []))] } };
}

/**
 * Merges two versions of a record: the newer one, with the fields that were changed later in the other. The
 * lists of the incoming version must already include the present entries.
 */
export function mergedByField(present: Fields, incoming: Fields, isNewer: boolean): Fields {
  const [newer, older] = isNewer ? [incoming, present] : [present, incoming];
  const [held, given] = [timesOf(newer), timesOf(older)];
  const known = (field: string) => held[field] ?? held[OTHERS] ?? [updatedAt(newer)];
  const isTaken = (field: string) =>
    LISTS.includes(field)
      ? !isNewer && given[field]!.some((time) => !known(field).includes(time))
      : Math.max(...given[field]!) > Math.max(...known(field));
  const ownTimes = Object.keys(given).filter((field) => field !== OTHERS);
  const taken = ownTimes.filter(isTaken);
  const lists = LISTS.filter((field) => given[field] && (isNewer || taken.includes(field)));
  if (taken.length + lists.length === 0) return newer;

  const all = (field: string) =>
    [...new Set([...(held[field] ?? []), ...given[field]!])].sort((a, b) => a - b);
  const times: FieldTimes = {
    [OTHERS]: [updatedAt(newer)],
    ...held,
    ...Object.fromEntries(taken.map((field) => [field, given[field]!])),
    ...Object.fromEntries(lists.map((field) => [field, all(field)])),
  };
  return {
    ...newer,
    ...Object.fromEntries(taken.map((field) => [field, older[field]])),
    // Database tables store the times as text.
    field_times: typeof older.field_times === 'string' ? JSON.stringify(times) : times,
  };
}
