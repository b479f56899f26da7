import { newestLoad } from '@/core/lib/async';
import { Watched } from '@/core/lib/Watched';

import { startingScope } from './button/choices';
import { askFilterConfig, isPageEnabled, knownFilterConfig } from './button/config';
import {
  type CreatorFilter,
  emptyFilter,
  isFromNetwork,
  normalizeFilter,
  pickedCreators,
  readCreatorFilter,
} from './filter';
import { fetchMemberMaps, readMemberMaps } from './memberMaps';
import { type People, PeopleShown } from './peopleShown';
import { askUser, readViewer } from './viewer';

interface State {
  /** Null until the phone has told. */
  shown: PeopleShown | null;
}

const EVERYBODY: CreatorFilter = { ...emptyFilter(), scope: 'all' };

/** Whose records a screen shows: those of whom its people button names, or everybody's where there is no button. */
export class PagePeople extends Watched<State> {
  /** Since the screen was last seen: a scope that was turned off is not stored as such. */
  private chosen: CreatorFilter | null = null;
  private loading: Promise<PeopleShown> | null = null;
  private readonly loads = newestLoad();

  constructor(
    /** The key of the page, as the button has it. */
    private readonly page: string,
    /** Whether the user wants the button there. */
    private readonly isWanted: () => Promise<boolean> = () => Promise.resolve(true),
  ) {
    super({ shown: null });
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
    const isNewest = this.loads.start();
    await Promise.all([askUser().catch(() => null), fetchMemberMaps(), askFilterConfig()]);
    return isNewest() && (await this.read()).key !== before.key;
  };

  /** For the button. */
  readonly choose = (choice: CreatorFilter): void => {
    this.chosen = choice;
    const { shown } = this.current();
    if (shown) this.show({ ...shown.people, choice });
  };

  private async read(): Promise<PeopleShown> {
    const [stored, me, members, config, isWanted] = await Promise.all([
      readCreatorFilter(),
      readViewer(),
      readMemberMaps(),
      knownFilterConfig(),
      this.isWanted(),
    ]);
    if (!isWanted || !isPageEnabled(config, this.page)) return this.show({ choice: EVERYBODY, me, members });
    if (me.isNetwork) stored.scope ??= await startingScope(me.role, config.scope);
    return this.show({ choice: this.chosen ?? stored, me, members });
  }

  private show(people: People): PeopleShown {
    const next = new PeopleShown({ ...people, choice: asNamed(people) });
    this.change({ shown: next });
    return next;
  }
}

/** With its scope turned off the button names all that the account may see. Offline it knows no scopes, only names. */
function asNamed({ choice, me }: People): CreatorFilter {
  if (me.isNetwork) return { ...choice, scope: choice.scope ?? 'all' };
  return isFromNetwork(choice, me.name)
    ? emptyFilter()
    : normalizeFilter({ selectedCreators: pickedCreators(choice) });
}
