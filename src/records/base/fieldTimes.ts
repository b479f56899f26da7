import { isRecord, parseJson } from '@/core/lib/json';

import type { Fields } from './fields';
import { stampOf } from './times';

/**
 * Two phones of the offline edition may both go on working on one record. So that a merge loses neither's work, the
 * record tells when its fields were changed, in epoch milliseconds.
 */
type FieldTimes = Readonly<Record<string, readonly number[]>>;

/** Stands for all fields without a time of their own. */
const OTHERS = '*';

/** Both phones add to them. Every change is remembered: by that a list is known that was there before. */
const LISTS: readonly string[] = ['site_photos'];

const areTimes = (value: unknown): value is readonly number[] =>
  Array.isArray(value) && value.length > 0 && value.every(Number.isFinite);

/** A backup may hold anything. */
function timesOf({ field_times: given }: Fields): FieldTimes {
  const times = typeof given === 'string' ? parseJson(given) : given;
  if (!isRecord(times)) return {};
  return Object.fromEntries(Object.entries(times).filter(([, value]) => areTimes(value))) as FieldTimes;
}

const updatedAt = (record: Fields): number => stampOf(record.updatedAt || record.updated_at) || 0;

/** Of a record whose fields are changed now. */
export function timesAfterChange(record: Fields, changed: readonly string[]): FieldTimes {
  const [times, now] = [timesOf(record), Date.now()];
  const next = (field: string) => (LISTS.includes(field) ? [...(times[field] ?? []), now] : [now]);
  return {
    [OTHERS]: [updatedAt(record)],
    ...times,
    ...Object.fromEntries(changed.map((field) => [field, next(field)])),
  };
}

/** A lead of the backend tells only when it was changed last: of a newer version counts what was changed after that. */
export const withWholeTime = (record: Fields): Fields => ({
  ...record,
  field_times: Object.fromEntries(Object.keys(record).map((field) => [field, [updatedAt(record)]])),
});

/** When a field got its value; 0 when that is not known. */
export const valueTime = (record: Fields, field: string): number =>
  Math.min(...(timesOf(record)[field] ?? [0]));

/** Of a record that has just taken the value over from another one, which had it since then. */
export function withValueTime<Given extends Fields>(record: Given, field: string, time: number): Given {
  const times = timesOf(record);
  return { ...record, field_times: { ...times, [field]: [time, Math.max(time, ...(times[field] ?? []))] } };
}

/**
 * The newer of both with what has been changed later in the other. The lists of an incoming record have what the present
 * ones have too.
 */
export function joinedByField(present: Fields, incoming: Fields, isNewer: boolean): Fields {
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
    // Tables hold the text.
    field_times: typeof older.field_times === 'string' ? JSON.stringify(times) : times,
  };
}
