import { listOf } from '@/core/backend/envelope';
import { newestLoad } from '@/core/lib/async';
import { Watched } from '@/core/lib/Watched';
import { answerOrLast } from '@/records/base/answers/lastAnswers';
import { query, RefusedError } from '@/records/base/requests';

import { ANSWER_PREFIX, ask, granted, sayFailed } from './request';

interface LoadState {
  isLoading: boolean;
  /** Whether a load has succeeded. Before that, an empty list doesn't mean that there is nothing. */
  isKnown: boolean;
  /** Whether the backend didn't answer and cached data is shown. */
  isStale: boolean;
  /** The backend's reason for refusing the data. */
  refusal?: string;
}

/** Sends a request and returns its answer, or the last one while the backend doesn't respond. */
type Read = <Answer>(question: string, asking: () => Promise<Answer>) => Promise<Answer>;

type Work<Shown> = (show: (shown: Partial<Shown>) => void, read: Read) => Promise<unknown>;

/**
 * Base class for what a screen loads. Only the load started last counts, and a failed one leaves the data as it
 * was.
 */
export abstract class Loaded<Shown extends object> extends Watched<Shown & LoadState> {
  private readonly loads = newestLoad();
  private running: Promise<unknown> = Promise.resolve();

  constructor(shown: Shown, isLoading = true) {
    super({ ...shown, isLoading, isKnown: false, isStale: false });
  }

  abstract readonly load: () => Promise<unknown>;

  /** Reloads cached data. Waits for a load in progress first, which may have missed a late answer. */
  readonly renew = async (): Promise<void> => {
    await this.running;
    const { isStale, isLoading } = this.current();
    if (isStale && !isLoading) await this.load();
  };

  /** Runs a load. `work` passes its results to `show`. */
  protected loading(work: Work<Shown>): Promise<void> {
    const run = this.run(work);
    this.running = run;
    return run;
  }

  private async run(work: Work<Shown>): Promise<void> {
    const isNewest = this.loads.start();
    const show = (changes: object) => isNewest() && this.change(changes as Partial<Shown & LoadState>);
    let isStale = false;
    const read: Read = async (question, asking) => {
      const { value, isAnswered } = await answerOrLast(ANSWER_PREFIX + question, asking);
      isStale ||= !isAnswered;
      return value;
    };
    show({ isLoading: true });
    try {
      await work(show, read);
      show({ isKnown: true, isStale, refusal: undefined });
    } catch (error) {
      const refusal = error instanceof RefusedError ? error.message : undefined;
      // An empty screen shows the reason itself.
      if (refusal && isNewest() && this.current().isKnown) sayFailed(refusal);
      show({ isStale: !refusal, refusal });
    }
    show({ isLoading: false });
  }
}

/** A list that the backend returns in one answer. */
export class UnpagedList<Item> extends Loaded<{ items: Item[] }> {
  /** Without a path, the list stays empty. */
  constructor(private readonly path: string | null) {
    super({ items: [] }, path !== null);
    if (path === null) this.change({ isKnown: true });
  }

  readonly load = async (): Promise<void> => {
    const { path } = this;
    if (path === null) return;
    await this.loading(async (show, read) => {
      show({ items: listOf(granted(await read(path, () => ask(path)))) });
    });
  };
}

const LARGEST_PAGE = 500;

/**
 * Reads all pages of a list, one after the other. Throws when one is refused or has no data; `failure` is the
 * message if the backend gives no reason.
 */
export async function askAllPages<Item>(path: string, failure: string): Promise<Item[]> {
  const items: Item[] = [];
  for (let page = 1; ; page++) {
    const answer = await ask<{ total?: number } | null>(`${path}?${query({ page, pageSize: LARGEST_PAGE })}`);
    const data = granted(answer, failure);
    if (!data) throw new Error(failure);
    const more = listOf<Item>(data);
    items.push(...more);
    if (more.length === 0 || items.length >= (data.total ?? 0)) return items;
  }
}

/** A list that is shown one page at a time. */
export class PagedList<Item> extends Loaded<{ items: Item[]; page: number; pages: number }> {
  private filters: Record<string, string> = {};

  constructor(
    private readonly path: string,
    private readonly pageSize: number,
  ) {
    super({ items: [], page: 1, pages: 0 });
  }

  /**
   * Loads the first page with these filters, or the current page again if they are unchanged. Empty filters
   * aren't sent.
   */
  filter(filters: Record<string, string>): Promise<void> {
    const isSame = JSON.stringify(filters) === JSON.stringify(this.filters);
    this.filters = filters;
    return this.load(isSame ? undefined : 1);
  }

  readonly load = (page = this.current().page): Promise<void> =>
    this.loading(async (show, read) => {
      const { path, pageSize, filters } = this;
      const question = `${path}?${query({ page, pageSize, ...filters })}`;
      const data = granted(await read(question, () => ask<{ total?: number } | null>(question)));
      const pages = Math.ceil((data?.total ?? 0) / pageSize);
      // The only row of the last page may have been deleted, and with it the buttons to leave that page.
      if (page > 1 && page > pages) await this.load(Math.max(1, pages));
      else show({ items: listOf(data), page, pages });
    });
}
