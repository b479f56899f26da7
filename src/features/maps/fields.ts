import type { Fields } from '@/records/base/fields';

/** A personal field as it is stored: it reaches a map when it could not be decrypted, or was never meant to be. */
export const looksEncrypted = (value: unknown): boolean =>
  typeof value === 'string' && /^\s*enc:v\d+:/.test(value);

/** The first of the fields that says something, as text; else the empty text. */
export function textOf(row: Fields, ...fields: string[]): string {
  for (const field of fields) {
    const value = row[field];
    if (value && !looksEncrypted(value)) return String(value);
  }
  return '';
}

/** As a customer is called on maps; it may have none. */
export const signNameOf = (row: Fields): string =>
  textOf(row, 'shop_sign_name', 'shop_name', 'name', 'company_name');

export const phoneOf = (row: Fields): string => textOf(row, 'contact_phone', 'phone');
