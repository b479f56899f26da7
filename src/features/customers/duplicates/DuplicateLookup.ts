import { newestLoad } from '@/core/lib/async';
import { Watched } from '@/core/lib/Watched';
import { type DuplicateSearchResult, searchDuplicateCustomers } from '@/records/duplicates/duplicateCheck';

import { dropSearchesOfOthers, duplicateSearches } from '../searches';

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
    this.change({ history: await duplicateSearches.read() });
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
    const history = duplicateSearches.with(this.current().history, wanted);
    this.change(isNewest() ? { history, result, isSearching: false } : { history });
    await duplicateSearches.save(history);
  }

  readonly clearHistory = (): void => {
    this.change({ history: [] });
    void duplicateSearches.save([]);
  };
}
