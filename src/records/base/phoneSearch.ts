/**
 * Removes the country code 86, which call logs put before a number. Without "+" or "00" it is only removed
 * before a complete mobile number.
 */
export const withoutCountry = (number: string): string =>
  number.replace(/^(?:\+|00)86|^86(?=1[3-9]\d{9}$)/, '');

const WIDE_OFFSET = '０'.charCodeAt(0) - '0'.charCodeAt(0);
/** Converts a full-width character to its ASCII form: "１" → "1". */
const narrow = (wide: string) => String.fromCharCode(wide.charCodeAt(0) - WIDE_OFFSET);

/**
 * Spaces, dashes of all kinds, and the invisible marks for writing direction that are copied along with a
 * number.
 */
const BETWEEN_GROUPS = /[\s\u200b-\u2015\u202a-\u202e-]/g;

/** Returns a number in the form used for comparison: ASCII digits without separators or country code. */
export const bareNumber = (text: string): string =>
  withoutCountry(text.replace(/[０-９＋－]/g, narrow).replace(BETWEEN_GROUPS, ''));

/**
 * Tells whether a phone number contains the digits searched for, however either is written: "138 0013 8000"
 * matches "13800138000".
 */
export function holdsNumber(phone: unknown, keyword: string): boolean {
  const wanted = bareNumber(keyword);
  return /^\d+$/.test(wanted) && bareNumber(String(phone ?? '')).includes(wanted);
}
