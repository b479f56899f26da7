import { jsonList } from '@/core/storage/jsonEntry';

const MOST_ENTRIES = 8;

const history = jsonList<string>('customer_search_history', { unreadableIsEmpty: true });

export const readSearchHistory = history.read;

/** The newest first, each once. */
export const withSearch = (entries: readonly string[], term: string): string[] =>
  [term, ...entries.filter((entry) => entry !== term)].slice(0, MOST_ENTRIES);

/** Where it cannot be stored, it lasts as long as the screen. */
export const saveSearchHistory = (entries: string[]): Promise<void> =>
  (entries.length > 0 ? history.write(entries) : history.remove()).catch(() => undefined);
