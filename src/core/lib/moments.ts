const DATE = /^(\d{4})[-/.](\d{1,2})[-/.](\d{1,2})(?:[T ]+(\S.*))?$/;
const TIME = /^(?:[01]\d|2[0-3]):[0-5]\d(?::[0-5]\d(?:\.\d+)?)?(?:Z|[+-]\d\d:\d\d)?$/;

/** Fast path for the usual format, since lists sort thousands of these. Every month has days 1 to 28. */
const PLAIN_ISO =
  /^\d{4}-(?:0[1-9]|1[0-2])-(?:0[1-9]|1\d|2[0-8])T(?:[01]\d|2[0-3]):[0-5]\d:[0-5]\d(?:\.\d+)?Z$/;

/** Converts a time of day to a form that every engine reads: two-digit hours, and a zone as "+08:00". */
const isoTime = (time: string): string =>
  time
    .replace(/^\d:/, '0$&')
    .replace(/ ?([+-]\d\d):?(\d\d)?$/, (_, hours, minutes = '00') => `${hours}:${minutes}`);

const isDay = (year: number, month: number, day: number): boolean =>
  month >= 1 && month <= 12 && day >= 1 && day <= new Date(Date.UTC(year, month, 0)).getUTCDate();

/**
 * Converts a stored time to milliseconds: an ISO text, a date alone (midnight in the phone's time zone) or
 * milliseconds. NaN for anything else, since engines read other texts differently: "合同 2026" is no date, and
 * the phone would take 30 February for 2 March.
 */
export function timeOf(value: unknown): number {
  if (typeof value === 'number') return value;
  if (value == null) return Number.NaN;
  if (typeof value === 'string' && PLAIN_ISO.test(value)) return Date.parse(value);
  const [, year = '', month = '', day = '', given = '00:00:00'] = DATE.exec(String(value).trim()) ?? [];
  const time = isoTime(given);
  return isDay(Number(year), Number(month), Number(day)) && TIME.test(time)
    ? Date.parse(`${year}-${month.padStart(2, '0')}-${day.padStart(2, '0')}T${time}`)
    : Number.NaN;
}

export type Moment = Date | number | string;

/** Returns a new `Date`; an invalid one for a text that `timeOf` can't read. */
export const toDate = (value: Moment): Date => new Date(typeof value === 'string' ? timeOf(value) : value);
