import { keyValue } from '@/platform/keyValue';

import { type JsonEntry, jsonList, UnreadableEntryError } from './jsonEntry';

/** Reads and writes JSON lists whose keys are a prefix and an id, such as one per customer, in bulk. */
export function listFamily<Item>(beginning: string) {
  const keyOf = (id: string) => beginning + id;

  function parse(id: string, text: string | null | undefined, isStrict: boolean): Item[] {
    try {
      const list: unknown = JSON.parse(text || '[]');
      if (Array.isArray(list)) return list as Item[];
    } catch {
      // handled below, like a value of the wrong type
    }
    if (isStrict) throw new UnreadableEntryError(keyOf(id));
    return [];
  }

  const ids = async (): Promise<string[]> =>
    (await keyValue.keys())
      .filter((key) => key.startsWith(beginning))
      .map((key) => key.slice(beginning.length));

  const remove = (going: readonly string[]): Promise<void> => keyValue.removeMany(going.map(keyOf));

  return {
    of: (id: string): JsonEntry<Item[]> => jsonList<Item>(keyOf(id)),
    /** Returns the ids of all stored lists. */
    ids,
    /** Reads several lists; missing ones are empty. Invalid text is an error if `isStrict`, else empty too. */
    async read(wanted: readonly string[], { isStrict }: { isStrict: boolean }): Promise<Map<string, Item[]>> {
      const texts = await keyValue.getMany(wanted.map(keyOf));
      return new Map(wanted.map((id, index) => [id, parse(id, texts[index], isStrict)]));
    },
    /** Works like `read`, but passes on only lists that exist, and never holds all of them in memory. */
    each: (
      wanted: readonly string[],
      { isStrict }: { isStrict: boolean },
      take: (id: string, list: Item[]) => void,
    ): Promise<void> =>
      keyValue.each(wanted.map(keyOf), (text, key) => {
        const id = key.slice(beginning.length);
        take(id, parse(id, text, isStrict));
      }),
    write: (lists: ReadonlyMap<string, readonly Item[]>): Promise<void> =>
      keyValue.setMany([...lists].map(([id, list]) => [keyOf(id), JSON.stringify(list)])),
    remove,
    removeAll: async ({ but }: { but?: { has(id: string): boolean } } = {}): Promise<void> =>
      remove((await ids()).filter((id) => !but?.has(id))),
  };
}
