import { objectStore } from '../web/indexedDb.web';
import { entryName, type SecureStore } from './types';

/** Entries are encrypted with AES-GCM. The browser keeps the key and never reveals it. */
const entries = objectStore('secure-store');
const KEY_ENTRY = '#key';

interface Sealed {
  nonce: Uint8Array<ArrayBuffer>;
  bytes: ArrayBuffer;
}

let loadingKey: Promise<CryptoKey> | null = null;

function sealingKey(): Promise<CryptoKey> {
  loadingKey ??= (async () => {
    const stored = await entries.get<CryptoKey>(KEY_ENTRY);
    if (stored) return stored;
    const made = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, [
      'encrypt',
      'decrypt',
    ]);
    await entries.put(KEY_ENTRY, made);
    return made;
  })();
  loadingKey.catch(() => (loadingKey = null));
  return loadingKey;
}

export const secureStore: SecureStore = {
  isAvailable: async () => typeof crypto !== 'undefined' && crypto.subtle !== undefined,
  async get(key, keychain) {
    const sealed = await entries.get<Sealed>(entryName(key, keychain));
    if (!sealed) return null;
    const plain = await crypto.subtle.decrypt(
      { name: 'AES-GCM', iv: sealed.nonce },
      await sealingKey(),
      sealed.bytes,
    );
    return new TextDecoder().decode(plain);
  },
  async set(key, value, keychain) {
    const nonce = crypto.getRandomValues(new Uint8Array(12));
    const bytes = await crypto.subtle.encrypt(
      { name: 'AES-GCM', iv: nonce },
      await sealingKey(),
      new TextEncoder().encode(value),
    );
    await entries.put(entryName(key, keychain), { nonce, bytes } satisfies Sealed);
  },
  remove: (key) => entries.remove([key]),
};
