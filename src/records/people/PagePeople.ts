import { newestLoad } from '@/core/lib/async';
import { Watched } from '@/core/lib/Watched';
import { createSessionEndCheck } from '@/core/session/netToken';

import { scopesFor } from './button/choices';
import { askFilterConfig, isPageEnabled, knownFilterConfig, type ScopeCap } from './button/config';
import {
  type CreatorFilter,
  defaultScopeForRole,
  emptyFilter,
  isFromOtherEdition,
  readCreatorFilter,
  writeCreatorFilter,
} from './filter';
import { fetchMemberMaps, readMemberMaps } from './memberMaps';
import { type People, PeopleShown } from './peopleShown';
import { askUser, readViewer } from './viewer';

interface State {
  /** Null until it was read from the phone. */
  shown: PeopleShown | null;
  /** The choice shown on the page's people button; null when the page has no button. */
  filter: CreatorFilter | null;
  /** The widest scope that the company allows ordinary users. */
  cap: ScopeCap;
}

const EVERYBODY: CreatorFilter = { ...emptyFilter(), scope: 'all' };

/**
 * Decides whose records a screen shows: those chosen with its people button, or everybody's when it has no
 * button.
 */
export class PagePeople extends Watched<State> {
  /**
   * The choice made since the screen was last focused. Needed because a scope that was turned off is stored as
   * none, which reads as the default.
   */
  private chosen: CreatorFilter | null = null;
  private loading: Promise<PeopleShown> | null = null;
  private readonly loads = newestLoad();

  constructor(
    /** `customer`, `stats`, `followup-records`, `fuel-cost`, `outcall`, `photo` or `reminders`. */
    readonly pageType: string,
    /** Whether the user wants the button on this page. */
    private readonly isWanted: () => Promise<boolean> = () => Promise.resolve(true),
  ) {
    super({ shown: null, filter: null, cap: 'all' });
  }

  /**
   * Reads the choice from the phone. Call it each time the screen is focused, since other screens change the
   * same choice.
   */
  readonly load = (): Promise<PeopleShown> => {
    this.loads.stop();
    this.chosen = null;
    return (this.loading = this.read());
  };

  /** Returns the current load, or starts one; for rows that arrive before it is done. */
  readonly loaded = (): Promise<PeopleShown> => this.loading ?? this.load();

  /**
   * Updates the user and the members from the backend. Returns whether this changes whose records are shown.
   */
  readonly refresh = async (): Promise<boolean> => {
    const before = this.current().shown;
    if (!before?.people.me.isNetwork) return false;
    const [isNewest, hasEnded] = [this.loads.start(), createSessionEndCheck()];
    const [user] = await Promise.all([askUser().catch(() => null), fetchMemberMaps(), askFilterConfig()]);
    // A colleague may have signed in meanwhile. The previous user's list must not reload then.
    return isNewest() && !hasEnded() && (await this.read(Boolean(user))).key !== before.key;
  };

  /** Applies the choice at once and stores it for the other screens. */
  readonly updateFilter = (filter: CreatorFilter): void => {
    this.chosen = filter;
    void writeCreatorFilter(filter);
    const { shown } = this.current();
    if (shown) this.show(filter, shown.people);
  };

  /**
   * Rejects a scope only when `isUserKnown`, that is, when the backend has just sent the user's role and group.
   */
  private async read(isUserKnown = false): Promise<PeopleShown> {
    const [stored, startingScope, me, members, config, isWanted] = await Promise.all([
      readCreatorFilter(),
      defaultScopeForRole(),
      readViewer(),
      readMemberMaps(),
      knownFilterConfig(),
      this.isWanted(),
    ]);
    this.change({ cap: config.scope });
    if (!isWanted || !isPageEnabled(config, this.pageType)) return this.show(null, { me, members });
    const filter = this.chosen ?? (isFromOtherEdition(stored, me) ? emptyFilter() : stored);
    const scopes = scopesFor(me.role, me.groupId !== '', config.scope);
    const isRefused = isUserKnown && filter.scope !== null && !scopes.includes(filter.scope);
    if (isRefused) this.updateFilter({ ...filter, scope: null });
    else if (!this.chosen && me.isNetwork)
      filter.scope ??= scopes.includes(startingScope) ? startingScope : null;
    return this.show(this.chosen ?? filter, { me, members });
  }

  /** With the scope turned off, everybody the account may see is shown; offline, those who are picked. */
  private show(filter: CreatorFilter | null, { me, members }: Omit<People, 'choice'>): PeopleShown {
    const choice = filter ? { ...filter, scope: filter.scope ?? (me.isNetwork ? 'all' : 'team') } : EVERYBODY;
    const shown = new PeopleShown({ choice, me, members });
    this.change({ shown, filter });
    return shown;
  }
}
