/** Names of archive entries and restored files, made from ids and from archives that can't be trusted. */

export const PHOTOS = 'photos/';
/** Folder for everything but photos of customers, visits and odometers. */
export const FILES = 'files/';

/**
 * Maximum length of a name, as file systems allow 255 bytes. Longer names keep their end, with the number and
 * the extension.
 */
const LONGEST = 200;

/** Returns a name that can neither lead into another folder nor be that of a hidden file. */
export const safeName = (name: string): string =>
  name
    .slice(-LONGEST)
    .replace(/[^\w.-]/g, '_')
    .replace(/^\.+|\.+$/g, (dots) => '_'.repeat(dots.length)) || '_';

/** Returns the name itself for the first attempt, then "a_2.jpg", "a_3.jpg" and so on. */
export const numberedName = (name: string, attempt: number): string =>
  attempt === 1 ? name : name.replace(/(\.\w+)?$/, `_${attempt}$1`);

/** Returns a function that makes names safe and unique. */
export function uniqueNamer(): (wanted: string) => string {
  const given = new Set<string>();
  const attempts = new Map<string, number>();
  return (wanted) => {
    const safe = safeName(wanted);
    let attempt = attempts.get(safe) ?? 1;
    while (given.has(numberedName(safe, attempt))) attempt++;
    attempts.set(safe, attempt);
    given.add(numberedName(safe, attempt));
    return numberedName(safe, attempt);
  };
}
