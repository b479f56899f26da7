import { inTurn } from '@/core/lib/async';
import { isRecord } from '@/core/lib/json';
import { keyValue } from '@/platform/keyValue';

import { registerMemoryCache } from './memoryCaches';

/** A stored value that cannot be used as what it should be. It stays as it is. */
export class UnreadableEntryError extends Error {
  constructor(readonly key: string) {
    super('本地数据无法读取，请重试');
    this.name = 'UnreadableEntryError';
  }
}

export interface JsonEntry<Value> {
  readonly key: string;
  /** For display: whatever goes wrong reads as the empty value. */
  read(): Promise<Value>;
  /** For backups and changes: a missing key is the empty value, a failed read or unusable text is an error. */
  readStrict(): Promise<Value>;
  /**
   * Reads strictly, applies the change and stores its answer; changes of one key run one after the other. The
   * change may return the very value it was given to say that nothing is to be stored. `store` is for whoever writes
   * other entries with it.
   */
  change(
    work: (value: Value) => Value | Promise<Value>,
    store?: (key: string, text: string) => Promise<void>,
  ): Promise<Value>;
  /** Stores the value in its turn among the changes. */
  write(value: Value): Promise<void>;
  remove(): Promise<void>;
}

interface JsonEntryOptions<Value> {
  empty: () => Value;
  /** Tells whether parsed JSON is such a value. */
  accepts: (value: unknown) => boolean;
  /** Text that is no such value reads as the empty value also where the read is strict. */
  unreadableIsEmpty?: boolean;
  /** Where a change puts text that is no such value before it starts from the empty one. */
  asideKey?: string;
  /**
   * Keeps the last value beside its text, so that a long list is not parsed again as long as the text is the same.
   * Nobody may then change anything in a value.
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
      // judged below, like a value of another form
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

/** A stored JSON list. Work on a copy: `change((list) => [...list, item])`. */
export const jsonList = <Item>(
  key: string,
  options: Omit<JsonEntryOptions<Item[]>, 'empty' | 'accepts'> = {},
): JsonEntry<Item[]> => jsonEntry<Item[]>(key, { empty: () => [], accepts: Array.isArray, ...options });

/** A stored JSON object, such as a table by id or by month. */
export const jsonRecord = <Value extends object>(
  key: string,
  options: Omit<JsonEntryOptions<Value>, 'empty' | 'accepts'> = {},
): JsonEntry<Value> => jsonEntry<Value>(key, { empty: () => ({}) as Value, accepts: isRecord, ...options });
