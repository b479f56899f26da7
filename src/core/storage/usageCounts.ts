import { jsonRecord } from './jsonEntry';

/** How often each text was used, in the order of first use. */
export type UsageCounts = Record<string, number>;

/** A stored count of uses. What cannot be read stays as it is: a change then fails. */
export function usageCounts(key: string) {
  const entry = jsonRecord<UsageCounts>(key);
  return {
    read: entry.read,
    add: (text: string) => entry.change((counts) => ({ ...counts, [text]: (Number(counts[text]) || 0) + 1 })),
    reset: (text: string) => entry.change((counts) => ({ ...counts, [text]: 0 })),
  };
}
