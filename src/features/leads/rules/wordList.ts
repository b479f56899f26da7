import { jsonList } from '@/core/storage/jsonEntry';

/** Trims the words and removes empty and duplicate ones. */
const clean = (list: readonly unknown[]): string[] => [
  ...new Set(list.map((word) => String(word || '').trim()).filter(Boolean)),
];

/** Creates an editable list of words, stored on the phone. While empty, it has the defaults. Never fails. */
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
     * Applies `work` to the stored words, one change at a time, and returns the result. If `work` returns the
     * same array, nothing is stored. `shown` is the list on the screen: it is returned when storage can't be
     * read, and while it is empty, the defaults don't reappear.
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
