import { listOf } from '@/core/backend/envelope';
import { newestLoad } from '@/core/lib/async';
import { Watched } from '@/core/lib/Watched';
import { query } from '@/records/base/requests';

import { ask, checked, isGranted, reporting } from './request';

/** What a screen has loaded. Only the load started last counts, and a failed one leaves what was shown. */
export class Loaded<Shown extends object> extends Watched<Shown & { isLoading: boolean }> {
  private readonly loads = newestLoad();

  /** The work hands what it has learned to `show`; what it throws is said. */
  protected async loading(work: (show: (shown: Partial<Shown>) => void) => Promise<unknown>): Promise<void> {
    const isNewest = this.loads.start();
    const show = (changes: object) => isNewest() && this.change(changes);
    show({ isLoading: true });
    await reporting(() => work(show));
    show({ isLoading: false });
  }
}

/** A list that the backend answers whole. */
export class WholeList<Item> extends Loaded<{ items: Item[] }> {
  /** Without a path it stays empty. */
  constructor(private readonly path: string | null) {
    super({ items: [], isLoading: path !== null });
  }

  readonly load = async (): Promise<void> => {
    const { path } = this;
    if (path === null) return;
    await this.loading(async (show) => {
      const answer = await ask(path);
      if (checked(answer)) show({ items: listOf(answer.data) });
    });
  };
}

const LARGEST_PAGE = 500;

/** All pages of a list one after the other. Fails with `failure` when one is refused or holds no answer. */
export async function askAllPages<Item>(path: string, failure: string): Promise<Item[]> {
  const items: Item[] = [];
  for (let page = 1; ; page++) {
    const answer = await ask<{ total?: number } | null>(`${path}?${query({ page, pageSize: LARGEST_PAGE })}`);
    if (!isGranted(answer) || !answer.data) throw new Error(answer.msg || failure);
    const more = listOf<Item>(answer.data);
    items.push(...more);
    if (more.length === 0 || items.length >= (answer.data.total ?? 0)) return items;
  }
}

/** A list that is shown one page at a time. */
export class PagedList<Item> extends Loaded<{ items: Item[]; page: number; pages: number }> {
  private filters: Record<string, string> = {};

  constructor(
    private readonly path: string,
    private readonly pageSize: number,
  ) {
    super({ items: [], page: 1, pages: 0, isLoading: true });
  }

  /** Loads the first page, and with the same filters the present one again. Empty filters are not sent. */
  filter(filters: Record<string, string>): Promise<void> {
    const isSame = JSON.stringify(filters) === JSON.stringify(this.filters);
    this.filters = filters;
    return this.load(isSame ? undefined : 1);
  }

  readonly load = (page = this.current().page): Promise<void> =>
    this.loading(async (show) => {
      const { path, pageSize, filters } = this;
      const answer = await ask<{ total?: number } | null>(`${path}?${query({ page, pageSize, ...filters })}`);
      if (!checked(answer)) return;
      const pages = Math.ceil((answer.data?.total ?? 0) / pageSize);
      // A change may have taken away the only row of the last page, and the pager with it.
      if (page > 1 && page > pages) await this.load(Math.max(1, pages));
      else show({ items: listOf(answer.data), page, pages });
    });
}
