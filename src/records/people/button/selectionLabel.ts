import type { FilterChoices, PickOption } from './choices';
import { type CreatorFilter, VIEW_SCOPES, type ViewScope } from '../filter';

const labelOf = (scope: ViewScope): string => VIEW_SCOPES.find(({ value }) => value === scope)?.label ?? '';

/** Returns the label while no scope is chosen. */
function labelWithoutScope(
  { selectedCreator }: CreatorFilter,
  { edition, accountScope, scopeOptions, displayId }: FilterChoices,
  creators: readonly PickOption[],
): string {
  if (edition === 'offline') {
    if (!selectedCreator) return displayId || '本机全部';
    return creators.find(({ id }) => id === selectedCreator)?.name ?? selectedCreator;
  }
  if (accountScope) return labelOf(accountScope);
  return scopeOptions.length === 0 || scopeOptions.includes('all') ? labelOf('all') : '按权限显示';
}

/** Returns the name of a single picked group or team, or the number of several. */
function picked(
  what: string,
  unit: string,
  ids: readonly string[],
  options: readonly PickOption[],
): string | null {
  if (ids.length > 1) return `${what} · ${ids.length} ${unit}`;
  const name = options.find(({ id }) => id === ids[0])?.name;
  return name === undefined ? null : `${what} · ${name}`;
}

/** Describes the current choice in a few words. */
export function selectionLabel(
  filter: CreatorFilter,
  choices: FilterChoices,
  creators: readonly PickOption[],
): string {
  const { scope, selectedCreators, selectedGroupIds, selectedTeamIds } = filter;
  // In the network edition, a choice applies even before the backend has sent the available scopes.
  const isChosen = scope && (choices.edition === 'network' || choices.scopeOptions.length > 0);
  if (!isChosen) return labelWithoutScope(filter, choices, creators);
  const groups = () => picked('按小组', '个组', selectedGroupIds, choices.groupOptions);
  const teams = () => picked('按团队', '个团队', selectedTeamIds, choices.teamOptions);
  if (scope === 'group_view') return groups() ?? labelOf(scope);
  if (scope === 'team_view') return teams() ?? labelOf(scope);
  return scope === 'team' && selectedCreators.length > 1
    ? `指定人员 · ${selectedCreators.length} 人`
    : labelOf(scope);
}

/** Returns whether the list shows less than it could. */
export const isFiltering = (filter: CreatorFilter): boolean =>
  Boolean(
    filter.scope ||
    filter.selectedCreator ||
    filter.selectedCreators.length ||
    filter.selectedGroupIds.length ||
    filter.selectedTeamIds.length,
  );
