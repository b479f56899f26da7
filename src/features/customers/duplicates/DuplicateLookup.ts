import { newestLoad } from '@/core/lib/async';
import { Watched } from '@/core/lib/Watched';
import { type DuplicateSearchResult, searchDuplicateCustomers } from '@/records/duplicates/duplicateCheck';

import { dropSearchesOfOthers } from '../list/filters/searcher';
import { storedHistory } from './lookupHistory';

const MOST_KEYWORDS = 12;

interface DuplicateLookupState {
  /** Text in the search box. */
  keyword: string;
  isSearching: boolean;
  /** Null before the first search, and once the field is cleared. */
  result: DuplicateSearchResult | null;
  /** Recent searches, newest first, without duplicates. */
  history: readonly string[];
}

/** Searches everybody's customers for a name. Only the result of the latest search is shown. */
export class DuplicateLookup extends Watched<DuplicateLookupState> {
  private readonly searches = newestLoad();

  constructor() {
    super({ keyword: '', isSearching: false, result: null, history: [] });
  }

  async loadHistory(): Promise<void> {
    await dropSearchesOfOthers();
    const isKeyword = (entry: unknown): entry is string => typeof entry === 'string' && entry.trim() !== '';
    const keywords = new Set((await storedHistory.read()).filter(isKeyword));
    this.change({ history: [...keywords].slice(0, MOST_KEYWORDS) });
  }

  readonly type = (keyword: string): void => {
    if (keyword) return this.change({ keyword });
    this.searches.stop();
    this.change({ keyword, isSearching: false, result: null });
  };

  async search(text: string): Promise<void> {
    const wanted = text.trim();
    if (!wanted) return;
    const isNewest = this.searches.start();
    this.change({ keyword: text, isSearching: true });
    const result = await searchDuplicateCustomers(wanted);
    const others = this.current().history.filter((entry) => entry !== wanted);
    const history = [wanted, ...others].slice(0, MOST_KEYWORDS);
    this.change(isNewest() ? { history, result, isSearching: false } : { history });
    await storedHistory.write(history).catch(() => undefined);
  }

  readonly clearHistory = (): void => {
    this.change({ history: [] });
    void storedHistory.remove().catch(() => undefined);
  };
}
