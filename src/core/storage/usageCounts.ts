import { jsonRecord } from './jsonEntry';

/** How often each text was used, in the order of first use. */
export type UsageCounts = Record<string, number>;

/** Stores how often texts are used. A damaged entry is left unchanged, so changes of it fail. */
export function usageCounts(key: string) {
  const entry = jsonRecord<UsageCounts>(key);
  return {
    read: entry.read,
    add: (text: string) => entry.change((counts) => ({ ...counts, [text]: (Number(counts[text]) || 0) + 1 })),
    reset: (text: string) => entry.change((counts) => ({ ...counts, [text]: 0 })),
  };
}
