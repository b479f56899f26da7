const DATE = /^(\d{4})[-/.](\d{1,2})[-/.](\d{1,2})(?:[T ]+(\S.*))?$/;

/** As nearly all times are stored; lists sort thousands of them. */
const PLAIN_ISO = /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d(?:\.\d+)?Z$/;

/** A time of day as every engine reads it: two digits for the hour, and a zone as "+08:00". */
const isoTime = (time: string): string =>
  time
    .replace(/^\d:/, '0$&')
    .replace(/ ?([+-]\d\d):?(\d\d)?$/, (_, hours, minutes = '00') => `${hours}:${minutes}`);

/**
 * Records hold times as ISO texts, as bare days, which are days of this phone, and as milliseconds. NaN for anything
 * else: what the engines make of other texts differs, and "合同 2026" is no date.
 */
export function timeOf(value: unknown): number {
  if (typeof value === 'number') return value;
  if (value == null) return Number.NaN;
  if (typeof value === 'string' && PLAIN_ISO.test(value)) return Date.parse(value);
  const [, year, month = '', day = '', time = '00:00:00'] = DATE.exec(String(value).trim()) ?? [];
  return year
    ? Date.parse(`${year}-${month.padStart(2, '0')}-${day.padStart(2, '0')}T${isoTime(time)}`)
    : Number.NaN;
}

export type Moment = Date | number | string;

/** A date of its own; an invalid one for a text that `timeOf` cannot read. */
export const toDate = (value: Moment): Date => new Date(typeof value === 'string' ? timeOf(value) : value);
