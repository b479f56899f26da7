const LETTERS = '0123456789abcdefghijklmnopqrstuvwxyz';

export function randomLetters(count: number): string {
  let text = '';
  while (text.length < count) text += LETTERS[Math.floor(Math.random() * LETTERS.length)];
  return text;
}

/** Returns an id such as `local_1767225600000_k3x9ab`: prefix, timestamp and random letters. */
export function makeId(prefix: string, letters = 6, separator = '_'): string {
  return [prefix, Date.now(), randomLetters(letters)].join(separator);
}
