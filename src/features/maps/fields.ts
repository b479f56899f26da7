import type { Fields } from '@/records/base/fields';

/**
 * Returns whether a value is an encrypted personal field. Maps get these if they couldn't be decrypted, or were
 * never meant to be.
 */
export const looksEncrypted = (value: unknown): boolean =>
  typeof value === 'string' && /^\s*enc:v\d+:/.test(value);

/** Returns the first field with a readable value, as text; empty if there is none. */
export function textOf(row: Fields, ...fields: string[]): string {
  for (const field of fields) {
    const value = row[field];
    if (value && !looksEncrypted(value)) return String(value);
  }
  return '';
}

/** Returns the customer's name for maps; it may be empty. */
export const signNameOf = (row: Fields): string =>
  textOf(row, 'shop_sign_name', 'shop_name', 'name', 'company_name');

export const phoneOf = (row: Fields): string => textOf(row, 'contact_phone', 'phone');
