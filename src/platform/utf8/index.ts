/** Bytes decoded at once: each is an argument of the same call, whose number is limited. */
const SLICE = 4096;

/** Returns the end of a slice that doesn't split a character, which has up to four bytes. */
function endFrom(start: number, bytes: Uint8Array): number {
  let end = Math.min(start + SLICE, bytes.length);
  for (let rest = 0; rest < 3 && (bytes[end]! & 0xc0) === 0x80; rest++) end--;
  return end;
}

/**
 * Decodes UTF-8. The phone's `TextDecoder` is written in JavaScript and takes seconds for a long list on an old
 * phone. The engine's own URL functions are ten times as fast.
 */
export function textOf(bytes: Uint8Array): string {
  let text = '';
  try {
    for (let start = 0, end; start < bytes.length; start = end) {
      end = endFrom(start, bytes);
      const asLatin = String.fromCharCode.apply(null, bytes.subarray(start, end) as unknown as number[]);
      text += decodeURIComponent(escape(asLatin));
    }
    return text;
  } catch {
    // The text isn't valid UTF-8: `TextDecoder` replaces each invalid character by a mark.
    return new TextDecoder().decode(bytes);
  }
}
