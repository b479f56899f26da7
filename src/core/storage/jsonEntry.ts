import { inTurn } from '@/core/lib/async';
import { isRecord } from '@/core/lib/json';
import { keyValue } from '@/platform/keyValue';

import { registerMemoryCache } from './memoryCaches';

/** Thrown for a stored value that is damaged or of the wrong type. The value is left unchanged. */
export class UnreadableEntryError extends Error {
  constructor(readonly key: string) {
    super('本地数据无法读取，请重试');
    this.name = 'UnreadableEntryError';
  }
}

export interface JsonEntry<Value> {
  readonly key: string;
  /** Reads for display: returns the empty value if anything goes wrong. */
  read(): Promise<Value>;
  /**
   * Reads for backups and changes: returns the empty value for a missing key, and fails if the text is
   * invalid or can't be read.
   */
  readStrict(): Promise<Value>;
  /**
   * Reads strictly, applies the change and stores its result. Changes of one key run one after another. A
   * change that returns the same object as it was given stores nothing. `store` replaces the write, for callers
   * that write other entries with it.
   */
  change(
    work: (value: Value) => Value | Promise<Value>,
    store?: (key: string, text: string) => Promise<void>,
  ): Promise<Value>;
  /** Stores the value, after all changes that are already pending. */
  write(value: Value): Promise<void>;
  remove(): Promise<void>;
}

interface JsonEntryOptions<Value> {
  empty: () => Value;
  /** Tells whether parsed JSON is a valid value. */
  accepts: (value: unknown) => boolean;
  /** Invalid text reads as the empty value, even in a strict read. */
  unreadableIsEmpty?: boolean;
  /** Key under which a change saves invalid text before it starts from the empty value. */
  asideKey?: string;
  /**
   * Caches the last parsed value, so that a long list is parsed again only when its text has changed. Values
   * must not be mutated then.
   */
  keepsParsed?: boolean;
}

export function jsonEntry<Value>(key: string, options: JsonEntryOptions<Value>): JsonEntry<Value> {
  const { empty, accepts, unreadableIsEmpty = false, asideKey, keepsParsed = false } = options;

  let parsed: { text: string; value: Value } | null = null;
  const keep = (text: string, value: Value): Value => {
    if (keepsParsed) parsed = { text, value };
    return value;
  };
  if (keepsParsed) registerMemoryCache(() => (parsed = null));

  async function readStrict(): Promise<Value> {
    const text = await keyValue.get(key);
    if (text === null || text === '') return empty();
    if (text === parsed?.text) return parsed.value;
    try {
      const value: unknown = JSON.parse(text);
      if (accepts(value)) return keep(text, value as Value);
    } catch {
      // handled below, like a value of the wrong type
    }
    if (unreadableIsEmpty) return empty();
    throw new UnreadableEntryError(key);
  }

  async function readForChange(): Promise<Value> {
    try {
      return await readStrict();
    } catch (error) {
      if (!asideKey || !(error instanceof UnreadableEntryError)) throw error;
      await keyValue.set(asideKey, (await keyValue.get(key)) ?? '');
      return empty();
    }
  }

  return {
    key,
    readStrict,
    read: () => readStrict().catch(empty),
    change: (work, store = keyValue.set) =>
      inTurn(key, async () => {
        const before = await readForChange();
        const after = await work(before);
        if (after !== before) {
          const text = JSON.stringify(after);
          await store(key, text);
          keep(text, after);
        }
        return after;
      }),
    write: (value) => inTurn(key, () => keyValue.set(key, JSON.stringify(value))),
    remove: () => inTurn(key, () => keyValue.remove(key)),
  };
}

/** Creates the entry of a JSON list. Work on a copy: `change((list) => [...list, item])`. */
export const jsonList = <Item>(
  key: string,
  options: Omit<JsonEntryOptions<Item[]>, 'empty' | 'accepts'> = {},
): JsonEntry<Item[]> => jsonEntry<Item[]>(key, { empty: () => [], accepts: Array.isArray, ...options });

/** Creates the entry of a JSON object, such as a table by id or by month. */
export const jsonRecord = <Value extends object>(
  key: string,
  options: Omit<JsonEntryOptions<Value>, 'empty' | 'accepts'> = {},
): JsonEntry<Value> => jsonEntry<Value>(key, { empty: () => ({}) as Value, accepts: isRecord, ...options });
