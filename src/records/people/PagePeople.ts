import { newestLoad } from '@/core/lib/async';
import { Watched } from '@/core/lib/Watched';
import { sessionMark } from '@/core/session/netToken';

import { scopesFor } from './button/choices';
import { askFilterConfig, isPageEnabled, knownFilterConfig, type ScopeCap } from './button/config';
import {
  type CreatorFilter,
  defaultScopeForRole,
  emptyFilter,
  isForeign,
  readCreatorFilter,
  writeCreatorFilter,
} from './filter';
import { fetchMemberMaps, readMemberMaps } from './memberMaps';
import { type People, PeopleShown } from './peopleShown';
import { askUser, readViewer } from './viewer';

interface State {
  /** Null until the phone has told. */
  shown: PeopleShown | null;
  /** As the page's people button names them; null while there is no button. */
  filter: CreatorFilter | null;
  /** How far the company lets ordinary users look. */
  cap: ScopeCap;
}

const EVERYBODY: CreatorFilter = { ...emptyFilter(), scope: 'all' };

/** Whose records a screen shows: those of whom its people button names, or everybody's where there is no button. */
export class PagePeople extends Watched<State> {
  /** Since the screen was last seen: a scope that was turned off is not stored as such. */
  private chosen: CreatorFilter | null = null;
  private loading: Promise<PeopleShown> | null = null;
  private readonly loads = newestLoad();

  constructor(
    /** `customer`, `stats`, `followup-records`, `fuel-cost`, `outcall`, `photo` or `reminders`. */
    readonly pageType: string,
    /** Whether the user wants the button there. */
    private readonly isWanted: () => Promise<boolean> = () => Promise.resolve(true),
  ) {
    super({ shown: null, filter: null, cap: 'all' });
  }

  /** As the phone knows it. Each time the screen is seen, for other screens change the same choice. */
  readonly load = (): Promise<PeopleShown> => {
    this.loads.stop();
    this.chosen = null;
    return (this.loading = this.read());
  };

  /** For rows that have come before. */
  readonly loaded = (): Promise<PeopleShown> => this.loading ?? this.load();

  /** Asks the backend, which may know better; answers whether others are shown now. */
  readonly follow = async (): Promise<boolean> => {
    const before = this.current().shown;
    if (!before?.people.me.isNetwork) return false;
    const [isNewest, hasEnded] = [this.loads.start(), sessionMark()];
    const [user] = await Promise.all([askUser().catch(() => null), fetchMemberMaps(), askFilterConfig()]);
    // A colleague may have signed in since: the list of who has left would load again, and leave its search to them.
    return isNewest() && !hasEnded() && (await this.read(Boolean(user))).key !== before.key;
  };

  /** Shown at once, and stored for the other screens. */
  readonly updateFilter = (filter: CreatorFilter): void => {
    this.chosen = filter;
    void writeCreatorFilter(filter);
    const { shown } = this.current();
    if (shown) this.show(filter, shown.people);
  };

  /** Refuses a scope only when the backend has just told what the user may see. */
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
    const filter = this.chosen ?? (isForeign(stored, me) ? emptyFilter() : stored);
    const scopes = scopesFor(me.role, me.groupId !== '', config.scope);
    const isRefused = isUserKnown && filter.scope !== null && !scopes.includes(filter.scope);
    if (isRefused) this.updateFilter({ ...filter, scope: null });
    else if (!this.chosen && me.isNetwork)
      filter.scope ??= scopes.includes(startingScope) ? startingScope : null;
    return this.show(this.chosen ?? filter, { me, members });
  }

  /** With its scope turned off the button names all that the account may see, offline those who are picked. */
  private show(filter: CreatorFilter | null, { me, members }: Omit<People, 'choice'>): PeopleShown {
    const choice = filter ? { ...filter, scope: filter.scope ?? (me.isNetwork ? 'all' : 'team') } : EVERYBODY;
    const shown = new PeopleShown({ choice, me, members });
    this.change({ shown, filter });
    return shown;
  }
}
