import { gcm } from '@noble/ciphers/aes.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, hexToBytes, utf8ToBytes } from '@noble/hashes/utils.js';

export { randomBytes } from './randomBytes';
export { aesGcmTextDecryptor } from './textOpener';

/** Returns lower-case digits. */
export const toHex = (bytes: Uint8Array): string => bytesToHex(bytes);
/** Throws for a text that is not hexadecimal. */
export const fromHex = (text: string): Uint8Array => hexToBytes(text);

/** Returns the ciphertext, followed by its 16-byte tag. */
export const aesGcmEncrypt = (key: Uint8Array, nonce: Uint8Array, plain: Uint8Array): Uint8Array =>
  gcm(key, nonce).encrypt(plain);

export const sha256Hex = (text: string): string => bytesToHex(sha256(utf8ToBytes(text)));
