import { unsafe } from '@noble/ciphers/aes.js';

/**
 * Fast AES-GCM decryption for lists with thousands of short texts, all under one key. What depends only on the
 * key is computed once: repeated for each text, it would take most of the time.
 */

/** Lengths in hexadecimal digits. */
const WORD = 8;
const BLOCK = 4 * WORD;
const TAG = BLOCK;

/** Invalid digits are read as some other number, which then fails the check of the tag. */
const wordAt = (digits: string, at: number): number => Number.parseInt(digits.slice(at, at + WORD), 16) | 0;

/** Reverses the byte order, since the cipher works with little-endian words. */
const turned = (word: number): number =>
  (word << 24) | ((word & 0xff00) << 8) | ((word >>> 8) & 0xff00) | (word >>> 24);

/** Returns the products of the hash key with every value of each of a block's 16 bytes, four words each. */
function productsOf(hashKey: readonly number[]): Int32Array {
  const products = new Int32Array(16 * 256 * 4);
  let [a = 0, b = 0, c = 0, d = 0] = hashKey;
  for (let bit = 0; bit < 128; bit++) {
    products.set([a, b, c, d], ((bit >> 3) * 256 + (0x80 >> (bit & 7))) * 4);
    const carry = d & 1 ? 0xe1000000 : 0;
    d = (d >>> 1) | (c << 31);
    c = (c >>> 1) | (b << 31);
    b = (b >>> 1) | (a << 31);
    a = (a >>> 1) ^ carry;
  }
  for (let at = 0; at < products.length; at++) {
    const value = (at >> 2) & 0xff;
    const lowestBit = value & -value;
    const others = value - lowestBit;
    if (others > 0) products[at] = products[at - lowestBit * 4]! ^ products[at - others * 4]!;
  }
  return products;
}

/**
 * Returns a function that decrypts a text. It takes the nonce (12 bytes) and the ciphertext with its tag, both
 * in hexadecimal, and throws if the tag is wrong.
 */
export function aesGcmTextDecryptor(key: Uint8Array): (nonce: string, sealed: string) => string {
  const roundKeys = unsafe.expandKeyLE(key);
  const { s0, s1, s2, s3 } = unsafe.encrypt(roundKeys, 0, 0, 0, 0);
  const products = productsOf([s0, s1, s2, s3].map(turned));
  const hash = new Int32Array(4);
  const addToHash = (w0: number, w1: number, w2: number, w3: number) => {
    hash[0]! ^= w0;
    hash[1]! ^= w1;
    hash[2]! ^= w2;
    hash[3]! ^= w3;
    let a = 0;
    let b = 0;
    let c = 0;
    let d = 0;
    for (let place = 0; place < 16; place++) {
      const byte = (hash[place >> 2]! >>> (24 - 8 * (place & 3))) & 0xff;
      const at = (place * 256 + byte) * 4;
      a ^= products[at]!;
      b ^= products[at + 1]!;
      c ^= products[at + 2]!;
      d ^= products[at + 3]!;
    }
    hash[0] = a;
    hash[1] = b;
    hash[2] = c;
    hash[3] = d;
  };
  // Keeps a byte order mark, so that the text is exactly the one that was encrypted.
  const decoder = new TextDecoder('utf-8', { ignoreBOM: true });
  /** Reused, because creating a buffer takes longer than filling it. */
  let plain = new DataView(new ArrayBuffer(1024));

  return (nonce, sealed) => {
    const end = sealed.length - TAG;
    if (end < 0) throw new Error('no tag');
    const digits = sealed.slice(0, end).padEnd(Math.ceil(end / BLOCK) * BLOCK, '0');
    if (plain.byteLength < digits.length / 2) plain = new DataView(new ArrayBuffer(digits.length));
    const n0 = turned(wordAt(nonce, 0));
    const n1 = turned(wordAt(nonce, 8));
    const n2 = turned(wordAt(nonce, 16));
    const keyStream = (block: number) => unsafe.encrypt(roundKeys, n0, n1, n2, turned(block));

    hash.fill(0);
    for (let at = 0, block = 2; at < digits.length; at += BLOCK, block++) {
      const w0 = wordAt(digits, at);
      const w1 = wordAt(digits, at + 8);
      const w2 = wordAt(digits, at + 16);
      const w3 = wordAt(digits, at + 24);
      addToHash(w0, w1, w2, w3);
      const stream = keyStream(block);
      plain.setInt32(at / 2, w0 ^ turned(stream.s0));
      plain.setInt32(at / 2 + 4, w1 ^ turned(stream.s1));
      plain.setInt32(at / 2 + 8, w2 ^ turned(stream.s2));
      plain.setInt32(at / 2 + 12, w3 ^ turned(stream.s3));
    }
    addToHash(0, 0, 0, end * 4);
    const mask = keyStream(1);
    const isWhole =
      wordAt(sealed, end) === (hash[0]! ^ turned(mask.s0)) &&
      wordAt(sealed, end + 8) === (hash[1]! ^ turned(mask.s1)) &&
      wordAt(sealed, end + 16) === (hash[2]! ^ turned(mask.s2)) &&
      wordAt(sealed, end + 24) === (hash[3]! ^ turned(mask.s3));
    if (!isWhole) throw new Error('invalid tag');
    return decoder.decode(new Uint8Array(plain.buffer, 0, end / 2));
  };
}
