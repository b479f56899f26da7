import { inTurn, newestLoad } from '@/core/lib/async';
import { reasonOf } from '@/core/lib/errors';
import { Watched } from '@/core/lib/Watched';
import { showAlert } from '@/ui/dialogs';

import type { CompanyInfo } from '../companyInfo';
import { fetchCompanyInfo } from '../companyLookup';
import { saveSearchRecord } from '../history/searchRecords';
import { SHORTEST_NAME, suggestCompanyNames } from '../suggestions';
import { fillIntoLeads } from './resultActions';

interface SearchState {
  text: string;
  /** The text searched last; empty at first and after clearing. */
  searched: string;
  isSearching: boolean;
  result: CompanyInfo | null;
  suggestions: string[];
  isSuggesting: boolean;
  isFilling: boolean;
}

const UNTOUCHED = { text: '', searched: '', isSearching: false, result: null };
const NO_SUGGESTIONS = { suggestions: [], isSuggesting: false };

/** Suggestions are requested after a pause in typing. */
const PAUSE_MS = 350;

/** Searches for a company, and suggests names while the user types. */
export class CompanySearch extends Watched<SearchState> {
  private readonly searches = newestLoad();
  private cancelSuggestions = () => {};

  constructor() {
    super({ ...UNTOUCHED, ...NO_SUGGESTIONS, isFilling: false });
  }

  readonly type = (text: string): void => this.changeAndSuggest({ text });

  readonly clear = (): void => {
    this.searches.stop();
    this.changeAndSuggest(UNTOUCHED);
  };

  readonly leave = (): void => {
    this.searches.stop();
    this.cancelSuggestions();
  };

  /** Searches for a company. Only the latest result is shown, but all are added to the history. */
  readonly search = async (text = this.current().text): Promise<void> => {
    const name = text.trim();
    if (!name) return showAlert('提示', '请输入企业名称');
    const isNewest = this.searches.start();
    this.changeAndSuggest({ text, searched: name, isSearching: true, result: null });
    let result: CompanyInfo | null = null;
    try {
      result = await fetchCompanyInfo(name);
      saveSearchRecord(name, result).catch(() => undefined);
    } catch (error) {
      if (isNewest()) showAlert('查询错误', reasonOf(error, '请检查网络连接或 API 配置后重试'));
    }
    if (isNewest()) this.changeAndSuggest({ isSearching: false, result });
  };

  /**
   * Copies the result into a lead. Runs once at a time: two runs would both find no lead, and each create
   * one.
   */
  readonly fill = async (): Promise<void> => {
    const { result, isFilling } = this.current();
    if (!result || isFilling) return;
    this.change({ isFilling: true });
    // Filling continues when the user leaves the screen, so a new screen must wait for it.
    await inTurn('company fill', () => fillIntoLeads(result));
    this.change({ isFilling: false });
  };

  private changeAndSuggest(changes: Partial<SearchState>): void {
    this.cancelSuggestions();
    const { text, searched, isSearching } = { ...this.current(), ...changes };
    const keyword = text.trim();
    if (keyword.length < SHORTEST_NAME || keyword === searched || isSearching) {
      return this.change({ ...changes, ...NO_SUGGESTIONS });
    }
    this.change({ ...changes, isSuggesting: true });
    const line = new AbortController();
    const pause = setTimeout(async () => {
      const suggestions = await suggestCompanyNames(keyword, line.signal);
      if (!line.signal.aborted) this.change({ suggestions, isSuggesting: false });
    }, PAUSE_MS);
    this.cancelSuggestions = () => {
      clearTimeout(pause);
      line.abort();
    };
  }
}
