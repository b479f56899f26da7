/** Names of entries and of restored files. They come from ids and from strangers' archives. */

export const PHOTOS = 'photos/';
/** For what is no photo of a customer, a visit or an odometer. */
export const FILES = 'files/';

/** File systems take 255 bytes. Of a longer name the end stays, where its number and its ending stand. */
const LONGEST = 200;

/** A name that can neither lead into another folder nor hide. */
export const safeName = (name: string): string =>
  name
    .slice(-LONGEST)
    .replace(/[^\w.-]/g, '_')
    .replace(/^\.+|\.+$/g, (dots) => '_'.repeat(dots.length)) || '_';

/** The name itself at the first attempt, then "a_2.jpg", "a_3.jpg" and so on. */
export const numberedName = (name: string, attempt: number): string =>
  attempt === 1 ? name : name.replace(/(\.\w+)?$/, `_${attempt}$1`);

/** Gives each name that it is asked for in a safe form, and none twice. */
export function nameGiver(): (wanted: string) => string {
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
