import { newestLoad } from '@/core/lib/async';
import { Watched } from '@/core/lib/Watched';

import {
  type CreatorFilter,
  defaultScopeForRole,
  emptyFilter,
  readCreatorFilter,
  type ViewScope,
  writeCreatorFilter,
} from './filter';

interface Loaded {
  filter: CreatorFilter;
  isLoaded: boolean;
}

/** The filter as one page holds it. Without a stored scope it has the one of the user's role, which is not stored. */
export class FilterState extends Watched<Loaded> {
  private hasStoredScope = false;
  private readonly loads = newestLoad();

  constructor() {
    super({ filter: emptyFilter(), isLoaded: false });
  }

  readonly reload = async (): Promise<CreatorFilter> => {
    const isNewest = this.loads.start();
    const stored = await readCreatorFilter();
    const filter = stored.scope ? stored : { ...stored, scope: await defaultScopeForRole() };
    if (isNewest()) {
      this.hasStoredScope = stored.scope !== null;
      this.change({ filter, isLoaded: true });
    }
    return filter;
  };

  /** Shows the filter at once; settles when it is stored. A load that has begun before shows no older one. */
  readonly update = (filter: CreatorFilter): Promise<void> => {
    this.stop();
    this.hasStoredScope = true;
    this.change({ filter, isLoaded: true });
    return writeCreatorFilter(filter);
  };

  /**
   * Takes back a scope that the user may not choose. Answers the filter when that changes what is stored: a scope that
   * only stood in for none is nobody's business.
   */
  refuseScope(offered: readonly ViewScope[] = []): CreatorFilter | null {
    const filter = { ...this.current().filter, scope: null };
    const isChange = this.hasStoredScope;
    if (isChange) void this.update(filter);
    else {
      this.change({ filter, isLoaded: true });
      void this.beginAnew(offered);
    }
    return isChange ? filter : null;
  }

  /** Who has left their group begins with another scope than the phone knew. */
  private async beginAnew(offered: readonly ViewScope[]): Promise<void> {
    const scope = await defaultScopeForRole();
    const { filter } = this.current();
    if (offered.includes(scope) && !filter.scope && !this.hasStoredScope)
      this.change({ filter: { ...filter, scope } });
  }

  readonly stop = (): void => this.loads.stop();
}
