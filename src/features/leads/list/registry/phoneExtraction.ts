/** Finds mobile numbers in the registry's contact texts, which have numbers of all kinds and formats. */

const MOBILE = /1[3-9]\d{9}/g;
const BETWEEN_NUMBERS = /[,，、;；/|\\\s]+/;

const mobilesIn = (text: string): string[] => text.match(MOBILE) ?? [];

/** Returns the mobile numbers in a text, in order of appearance. */
export function extractMobiles(contact: unknown): string[] {
  const text = String(contact ?? '');
  const found = text.split(BETWEEN_NUMBERS).flatMap((piece) => mobilesIn(piece.replace(/\D/g, '')));
  // The number itself may contain spaces or dashes.
  return [...new Set(found.length > 0 ? found : mobilesIn(text.replace(/[\s\-()（）]/g, '')))];
}

export const pickPrimaryPhone = (contact: unknown): string => extractMobiles(contact)[0] ?? '';

/** Offered to screens; none calls it. */
export const hasMobile = (contact: unknown): boolean => extractMobiles(contact).length > 0;
