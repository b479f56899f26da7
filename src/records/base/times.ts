import { toLocalDateKey } from '@/core/lib/dateKeys';

import { trimmedText } from './fields';

const DATE = /^(\d{4})[-/.](\d{1,2})[-/.](\d{1,2})(?:[T ]+(\S.*))?$/;

/**
 * Records hold times as ISO texts, as bare days, which are days of this phone, and as milliseconds. NaN for anything
 * else: what the engines make of other texts differs, and "合同 2026" is no date.
 */
export function timeOf(value: unknown): number {
  if (typeof value === 'number') return value;
  const [, year, month = '', day = '', time = '00:00:00'] = DATE.exec(trimmedText(value)) ?? [];
  return year ? Date.parse(`${year}-${month.padStart(2, '0')}-${day.padStart(2, '0')}T${time}`) : Number.NaN;
}

/** The day key of such a time on this phone; the empty text when there is none. */
export const dayOf = (value: unknown): string => toLocalDateKey(timeOf(value));
