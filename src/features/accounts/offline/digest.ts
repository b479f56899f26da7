import { randomBytes, sha256Hex as digest, toHex } from '@/platform/crypto';

/** Returns the SHA-256 digest of the text's UTF-8 bytes in lower-case hexadecimal. */
export const sha256Hex = async (text: string): Promise<string> => digest(text);

/** Returns a random UUID (version 4). Offered to screens; none calls it. */
export function uuid(): string {
  const bytes = randomBytes(16);
  bytes[6] = (bytes[6]! & 0x0f) | 0x40;
  bytes[8] = (bytes[8]! & 0x3f) | 0x80;
  return toHex(bytes).replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-');
}
