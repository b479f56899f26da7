import { jsonList } from '@/core/storage/jsonEntry';

/** Trimmed, none empty, none twice. */
const clean = (list: readonly unknown[]): string[] => [
  ...new Set(list.map((word) => String(word || '').trim()).filter(Boolean)),
];

/** Words that the user keeps on the phone to choose from; as long as there are none, the defaults. Nothing here fails. */
export function wordList(key: string, defaults: readonly string[]) {
  const entry = jsonList<unknown>(key, { unreadableIsEmpty: true });
  const wordsIn = (stored: readonly unknown[], otherwise = defaults) => {
    const words = clean(stored);
    return words.length > 0 ? words : [...otherwise];
  };
  return {
    read: async (): Promise<string[]> => wordsIn(await entry.read()),

    async write(list: readonly unknown[]): Promise<string[]> {
      const words = clean(list);
      await entry.write(words).catch(() => undefined);
      return words;
    },

    /**
     * One change at a time; `work` that answers the very list it was given changes nothing. `shown` is the list on the
     * screen: when storage cannot be read it stays, and after its last word was deleted the defaults don't come back.
     */
    async change(work: (words: string[]) => string[], shown = defaults): Promise<string[]> {
      let answer = [...shown];
      const change = entry.change((stored) => {
        answer = wordsIn(stored, shown.length > 0 ? defaults : []);
        const after = work(answer);
        return after === answer ? stored : (answer = clean(after));
      });
      await change.catch(() => undefined);
      return answer;
    },
  };
}
