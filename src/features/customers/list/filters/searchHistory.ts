import { jsonList } from '@/core/storage/jsonEntry';

const MOST_ENTRIES = 8;

const history = jsonList<string>('customer_search_history', { unreadableIsEmpty: true });

export const readSearchHistory = history.read;

/** Returns the entries with the new search first, without duplicates. */
export const withSearch = (entries: readonly string[], term: string): string[] =>
  [term, ...entries.filter((entry) => entry !== term)].slice(0, MOST_ENTRIES);

/** Errors are ignored: the history then lasts as long as the screen. */
export const saveSearchHistory = (entries: string[]): Promise<void> =>
  (entries.length > 0 ? history.write(entries) : history.remove()).catch(() => undefined);
