/** A list of calls puts the country before a number. Without its sign it only counts before a whole mobile number. */
export const withoutCountry = (number: string): string =>
  number.replace(/^(?:\+|00)86|^86(?=1[3-9]\d{9}$)/, '');

const WIDE_OFFSET = '０'.charCodeAt(0) - '0'.charCodeAt(0);
/** "１" → "1" */
const narrow = (wide: string) => String.fromCharCode(wide.charCodeAt(0) - WIDE_OFFSET);

/** Dashes of all kinds, and the marks for the writing direction that come along with a copied number. */
const BETWEEN_GROUPS = /[\s\u200b-\u2015\u202a-\u202e-]/g;

/** The one spelling in which numbers are compared. */
export const bareNumber = (text: string): string =>
  withoutCountry(text.replace(/[０-９＋－]/g, narrow).replace(BETWEEN_GROUPS, ''));

/** A number is found however it is written: "138 0013 8000" by "13800138000", and the other way round. */
export function holdsNumber(phone: unknown, keyword: string): boolean {
  const wanted = bareNumber(keyword);
  return /^\d+$/.test(wanted) && bareNumber(String(phone ?? '')).includes(wanted);
}
