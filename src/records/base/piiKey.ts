import { secureGet, secureReadStrict, secureSet } from '@/core/storage/secureStore';
import { textEntry } from '@/core/storage/textEntry';
import { fromHex, randomBytes, toHex } from '@/platform/crypto';
import { secureStore } from '@/platform/secureStore';

/**
 * The key that encrypts all personal data: if it is lost, so is every telephone number. When a phone
 * temporarily can't open a secret, it deletes it and then reports that there is none. So there is a second
 * copy, encrypted separately from all other secrets. It is read only when the first is gone, and only after the
 * next start, because the same fault would delete it as well.
 */
const KEY_NAME = 'pii_key_v1';
const SECOND_COPY = 'pii_key_copy';
const TRIAL = 'pii_key_trial';
const KEY_BYTES = 32;

/** The known state of the two copies; empty until the first key is created. */
type Copies = 'first' | 'both' | 'firstGone';
export const piiKeyCopies = textEntry('pii_key_copies');
const isKnown = (stored: string, state: Copies) => stored === state;
const note = (state: Copies) => piiKeyCopies.write(state);

/** Set when the user has dismissed the message about data that a lost key has made unreadable. */
export const quietAboutLoss = textEntry('pii_loss_quiet');

/**
 * Returns the key, or creates one if there certainly is none. Fails while the key can't be read; the next start
 * may succeed.
 */
export async function findPiiKey(): Promise<Uint8Array> {
  const first = await secureReadStrict(KEY_NAME);
  if (first) {
    const key = bytesOf(first);
    if (!isKnown(await piiKeyCopies.read(), 'both')) await keepSecondCopy(first);
    return key;
  }
  const known = await piiKeyCopies.readStrict();
  if (!known) return makeKey();
  if (!isKnown(known, 'firstGone')) {
    await note('firstGone');
    throw new Error('密钥不见了，下次启动时从副本恢复');
  }
  await tryStore();
  const second = await secureStore.get(KEY_NAME, SECOND_COPY);
  if (!second) return makeKey();
  const key = bytesOf(second);
  await secureSet(KEY_NAME, second);
  await keepSecondCopy(second);
  return key;
}

function bytesOf(text: string): Uint8Array {
  const bytes = fromHex(text);
  if (bytes.length !== KEY_BYTES) throw new Error(`密钥长度异常：${bytes.length}`);
  return bytes;
}

/** Stores the second copy. Never fails: if storing doesn't work, the next start tries again. */
async function keepSecondCopy(text: string): Promise<void> {
  const isKept = await secureStore.set(KEY_NAME, text, SECOND_COPY).then(
    () => true,
    () => false,
  );
  await note(isKept ? 'both' : 'first').catch(() => undefined);
}

/** Tests the secure store. Throws while the fault that deleted the first copy persists. */
async function tryStore(): Promise<void> {
  await secureStore.set(TRIAL, '1');
  await secureStore.remove(TRIAL);
}

/**
 * Creates a new key. Only call this when there certainly is none: everything encrypted with an older key stays
 * unreadable.
 */
async function makeKey(): Promise<Uint8Array> {
  const bytes = randomBytes(KEY_BYTES);
  const text = toHex(bytes);
  await secureSet(KEY_NAME, text);
  if ((await secureGet(KEY_NAME)) !== text) throw new Error('密钥无法持久化（安全存储与本地存储均写入失败）');
  await keepSecondCopy(text);
  await quietAboutLoss.remove().catch(() => undefined);
  return bytes;
}
