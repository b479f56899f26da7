/** A registry's contact text holds landlines and mobile numbers in any spelling; a lead wants one mobile number. */

const MOBILE = /1[3-9]\d{9}/g;
const BETWEEN_NUMBERS = /[,，、;；/|\\\s]+/;

const mobilesIn = (text: string): string[] => text.match(MOBILE) ?? [];

/** In the order of their first appearance. */
export function extractMobiles(contact: unknown): string[] {
  const text = String(contact ?? '');
  const found = text.split(BETWEEN_NUMBERS).flatMap((piece) => mobilesIn(piece.replace(/\D/g, '')));
  // A number that is itself written with blanks.
  return [...new Set(found.length > 0 ? found : mobilesIn(text.replace(/[\s\-()（）]/g, '')))];
}

export const pickPrimaryPhone = (contact: unknown): string => extractMobiles(contact)[0] ?? '';

/** Offered to screens; none calls it. */
export const hasMobile = (contact: unknown): boolean => extractMobiles(contact).length > 0;
