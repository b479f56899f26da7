import { keyValue } from '@/platform/keyValue';

import { type JsonEntry, jsonList, UnreadableEntryError } from './jsonEntry';

/** JSON lists whose keys are one beginning and an id, such as a list for each customer; thousands of them at once. */
export function listFamily<Item>(beginning: string) {
  const keyOf = (id: string) => beginning + id;

  function parse(id: string, text: string | null | undefined, isStrict: boolean): Item[] {
    try {
      const list: unknown = JSON.parse(text || '[]');
      if (Array.isArray(list)) return list as Item[];
    } catch {
      // judged below, like a value of another form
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
    /** Of all that are stored. */
    ids,
    /** A missing list is empty; a text that is no list is an error when the read is strict, else empty too. */
    async read(wanted: readonly string[], { isStrict }: { isStrict: boolean }): Promise<Map<string, Item[]>> {
      const texts = await keyValue.getMany(wanted.map(keyOf));
      return new Map(wanted.map((id, index) => [id, parse(id, texts[index], isStrict)]));
    },
    /** The same for those that are stored, of which not all are held at once. */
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
