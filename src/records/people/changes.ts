import type { CreatorFilter, ViewScope } from './filter';

type Change = (filter: CreatorFilter) => CreatorFilter;

const toggled = (ids: readonly string[], id: string): string[] =>
  ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id];

const withCreators =
  (pick: (ids: string[]) => string[]): Change =>
  (filter) => {
    const selectedCreators = pick(filter.selectedCreators);
    return { ...filter, selectedCreators, selectedCreator: selectedCreators[0] ?? null };
  };

const withGroups =
  (pick: (ids: string[]) => string[]): Change =>
  (filter) => {
    const selectedGroupIds = pick(filter.selectedGroupIds);
    return { ...filter, selectedGroupIds, selectedGroupId: selectedGroupIds[0] ?? null };
  };

const withTeams =
  (pick: (ids: string[]) => string[]): Change =>
  (filter) => ({ ...filter, selectedTeamIds: pick(filter.selectedTeamIds) });

const none = (): string[] => [];

/** Scopes that come with a list to pick from, and how to change what is picked. */
const PICKS: Partial<Record<ViewScope, typeof withCreators>> = {
  team: withCreators,
  group_view: withGroups,
  team_view: withTeams,
};

/** Returns the operations of the people selector. Each is a single change of the current filter. */
export const filterOperations = (
  apply: (change: Change) => void,
  allCreators: readonly { id: string }[],
) => ({
  onToggleCreator: (id: string) => apply(withCreators((ids) => toggled(ids, id))),
  onClearCreators: () => apply(withCreators(none)),
  onSelectAllCreators: () => apply(withCreators(() => allCreators.map(({ id }) => id))),
  /** Tapping the selected scope again turns it off; what was picked stays. */
  onSelectScope: (scope: ViewScope) =>
    apply((filter) => ({ ...filter, scope: filter.scope === scope ? null : scope })),
  onToggleGroup: (id: string) => apply(withGroups((ids) => toggled(ids, id))),
  onClearGroups: () => apply(withGroups(none)),
  onToggleTeam: (id: string) => apply(withTeams((ids) => toggled(ids, id))),
  onClearTeams: () => apply(withTeams(none)),
  /** Turns the scope off and clears what was picked under it. */
  onReset: () =>
    apply((filter) => {
      const clear = filter.scope && PICKS[filter.scope]?.(none);
      return { ...(clear ? clear(filter) : filter), scope: null };
    }),
});

export type FilterOperations = ReturnType<typeof filterOperations>;
