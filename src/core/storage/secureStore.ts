import { inTurn } from '@/core/lib/async';
import { randomLetters } from '@/core/lib/ids';
import { keyValue } from '@/platform/keyValue';
import { secureStore } from '@/platform/secureStore';

/**
 * Secrets: tokens, keys, saved credentials. They live in the platform's secure store only; a plain copy that an
 * older version left in the key-value store is read, moved and removed.
 *
 * The store takes texts of up to 2000 characters. A longer one is split: its parts are written first, under names
 * of their own, and the entry itself then names them, so that the change from the old value to the new one is a
 * single write and a half-written value is never read.
 */
const LONGEST_ENTRY = 2000;
/**
 * Matches the parts of a long text. No part ends within a surrogate pair: half of one would be damaged on its
 * way to the phone's store.
 */
const PARTS = /[^]{1,2000}(?![\uDC00-\uDFFF])/g;
const SPLIT_MARK = 'split:v1:';

let available: Promise<boolean> | null = null;

function secureAvailable(): Promise<boolean> {
  available ??= secureStore
    .isAvailable()
    .then((answer) => answer !== false)
    .catch(() => false)
    .then((answer) => {
      if (!answer)
        console.warn(
          '[secureStore] 安全存储不可用：密钥与登录凭据不会保存，正式版必须在带安全存储的真机上运行',
        );
      return answer;
    });
  return available;
}

const partName = (key: string, set: string, index: number) => `${key}.${set}.${index}`;

/** Returns the names of the parts of a split value, or null for an ordinary one. */
function namedParts(key: string, entry: string | null): string[] | null {
  if (!entry?.startsWith(SPLIT_MARK)) return null;
  const [set = '', count = '0'] = entry.slice(SPLIT_MARK.length).split(':');
  return Array.from({ length: Number(count) }, (_, index) => partName(key, set, index));
}

async function readSecure(key: string): Promise<string | null> {
  const entry = await secureStore.get(key);
  const names = namedParts(key, entry);
  if (!names) return entry;
  const parts = await Promise.all(names.map((name) => secureStore.get(name)));
  if (parts.includes(null)) throw new Error(`incomplete secure entry: ${key}`);
  return parts.join('');
}

async function writeSecure(key: string, value: string): Promise<boolean> {
  if (!(await secureAvailable())) return false;
  const old = namedParts(key, await secureStore.get(key).catch(() => null)) ?? [];
  const written: string[] = [];
  try {
    if (value.length <= LONGEST_ENTRY && !value.startsWith(SPLIT_MARK)) {
      await secureStore.set(key, value);
    } else {
      const set = randomLetters(6);
      for (const part of value.match(PARTS) ?? []) {
        const name = partName(key, set, written.length);
        written.push(name);
        await secureStore.set(name, part);
      }
      await secureStore.set(key, `${SPLIT_MARK}${set}:${written.length}`);
    }
  } catch {
    await removeEntries(written);
    return false;
  }
  await removeEntries(old);
  return true;
}

async function removeEntries(names: readonly string[]): Promise<void> {
  for (const name of names) await secureStore.remove(name).catch(() => undefined);
}

async function removeSecure(key: string): Promise<void> {
  const parts = namedParts(key, await secureStore.get(key).catch(() => null)) ?? [];
  await removeEntries([key, ...parts]);
}

const removePlain = (key: string) => keyValue.remove(key).catch(() => undefined);

/** Returns null only if there is certainly no such secret; rejects if that can't be determined. */
export function secureReadStrict(key: string): Promise<string | null> {
  return inTurn(`secure ${key}`, async () => {
    if (!(await secureAvailable())) throw new Error('secure store unavailable');
    return (await readSecure(key)) ?? (await movePlainCopy(key));
  });
}

async function movePlainCopy(key: string): Promise<string | null> {
  const plain = await keyValue.get(key);
  if (plain !== null && (await writeSecure(key, plain))) await removePlain(key);
  return plain;
}

/** Returns a secret, or null if it can't be read. Never fails. */
export function secureGet(key: string): Promise<string | null> {
  return inTurn(`secure ${key}`, async () => {
    const secret = (await secureAvailable()) ? await readSecure(key).catch(() => null) : null;
    return secret ?? (await movePlainCopy(key).catch(() => null));
  });
}

/** Stores a secret. Never fails; callers that need to know whether it is stored read it back. */
export function secureSet(key: string, value: string): Promise<void> {
  return inTurn(`secure ${key}`, async () => {
    const kept = await writeSecure(key, value);
    if (!kept && (await secureAvailable())) await removeSecure(key);
    await removePlain(key);
  });
}

export function secureRemove(key: string): Promise<void> {
  return inTurn(`secure ${key}`, async () => {
    if (await secureAvailable()) await removeSecure(key);
    await removePlain(key);
  });
}
