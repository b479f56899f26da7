const LETTERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/';
const VALUES = new Uint8Array(128).fill(255);
for (let index = 0; index < LETTERS.length; index++) VALUES[LETTERS.charCodeAt(index)] = index;

/** Characters given to `String.fromCharCode` at once: more would exhaust the argument stack. */
const SLICE = 8190;

export function encodeBase64(bytes: Uint8Array): string {
  let text = '';
  for (let start = 0; start < bytes.length; start += SLICE) {
    const end = Math.min(start + SLICE, bytes.length);
    const codes: number[] = [];
    for (let index = start; index < end; index += 3) {
      const [a = 0, b = 0, c = 0] = [bytes[index], bytes[index + 1], bytes[index + 2]];
      codes.push(
        LETTERS.charCodeAt(a >> 2),
        LETTERS.charCodeAt(((a & 3) << 4) | (b >> 4)),
        index + 1 < bytes.length ? LETTERS.charCodeAt(((b & 15) << 2) | (c >> 6)) : 61,
        index + 2 < bytes.length ? LETTERS.charCodeAt(c & 63) : 61,
      );
    }
    text += String.fromCharCode(...codes);
  }
  return text;
}

/** Accepts text without padding. Throws for any character that is not of the standard alphabet. */
export function decodeBase64(text: string): Uint8Array {
  const length = text.endsWith('==') ? text.length - 2 : text.endsWith('=') ? text.length - 1 : text.length;
  if (length % 4 === 1) throw new Error('not Base64');
  const bytes = new Uint8Array(Math.floor((length * 3) / 4));
  let held = 0;
  let bits = 0;
  let at = 0;
  for (let index = 0; index < length; index++) {
    const value = VALUES[text.charCodeAt(index)] ?? 255;
    if (value === 255) throw new Error('not Base64');
    held = ((held << 6) | value) & 0xffffff;
    bits += 6;
    if (bits >= 8) {
      bits -= 8;
      bytes[at++] = (held >> bits) & 255;
    }
  }
  return bytes;
}

export const textToBase64 = (text: string): string => encodeBase64(new TextEncoder().encode(text));
export const base64ToText = (text: string): string => new TextDecoder().decode(decodeBase64(text));
