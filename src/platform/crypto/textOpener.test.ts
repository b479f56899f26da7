import { expect, it } from 'vitest';

import { aesGcmEncrypt, aesGcmTextDecryptor, randomBytes, toHex } from '.';

const key = randomBytes(32);
const openText = aesGcmTextDecryptor(key);
const sealed = (text: string) => {
  const nonce = randomBytes(12);
  return [toHex(nonce), toHex(aesGcmEncrypt(key, nonce, new TextEncoder().encode(text)))] as const;
};

it('decrypts encrypted text of any length', () => {
  const letters = [...'\uFEFF139买😀'.repeat(20)];
  const texts = letters.map((_, length) => letters.slice(0, length).join(''));
  for (const text of [...texts, '备注'.repeat(5000), '短']) expect(openText(...sealed(text))).toBe(text);
});

it('rejects changed data, a wrong nonce and a wrong key', () => {
  const [nonce, bytes] = sealed('新疆喀什市解放北路 1 号');
  for (let at = 0; at < bytes.length; at++) {
    const other = bytes[at] === '0' ? '1' : '0';
    expect(() => openText(nonce, bytes.slice(0, at) + other + bytes.slice(at + 1)), `digit ${at}`).toThrow();
  }
  for (const wrong of ['', bytes.slice(2), bytes.slice(0, -2), `${bytes}00`, bytes.slice(0, 31)])
    expect(() => openText(nonce, wrong), wrong).toThrow();
  expect(() => openText(toHex(randomBytes(12)), bytes)).toThrow();
  expect(() => aesGcmTextDecryptor(randomBytes(32))(nonce, bytes)).toThrow();
});
