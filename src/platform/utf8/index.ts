/** Arguments that a call may have. */
const SLICE = 4096;

/** Where a slice ends, so that no letter of up to four bytes is cut. */
function endFrom(start: number, bytes: Uint8Array): number {
  let end = Math.min(start + SLICE, bytes.length);
  for (let rest = 0; rest < 3 && (bytes[end]! & 0xc0) === 0x80; rest++) end--;
  return end;
}

/**
 * The phone's `TextDecoder` is written in JavaScript and takes seconds for a long list on an old phone. The engine's own
 * functions for addresses read the same letters ten times as fast.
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
    // Not UTF-8 throughout: then with a mark for each letter that cannot be read.
    return new TextDecoder().decode(bytes);
  }
}
