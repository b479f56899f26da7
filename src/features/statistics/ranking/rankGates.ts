import type { RankData } from './rankData';
import type { RankChoice, RankDim, RankFilterLists, RankMember } from './rankRequests';

/**
 * Returns what the user may choose, according to the view scope of the answer on screen. Without an answer
 * everything is allowed.
 */
export function gatesOf(data: RankData | null) {
  const scope = data?.viewScope.scope ?? 'all';
  const hasTeamFilter = scope === 'team' || scope === 'all';
  const dims: RankDim[] =
    scope === 'self' ? ['user'] : scope === 'own_group' ? ['group', 'user'] : ['team', 'group', 'user'];
  return {
    dims,
    hasTeamFilter,
    hasGroupFilter: hasTeamFilter || scope === 'own_group',
    /** The only team that may be chosen; empty for any. */
    onlyTeamId: (scope === 'team' && data?.viewScope.teamId) || '',
  };
}

export type Gates = ReturnType<typeof gatesOf>;

/** Returns the changes that remove forbidden filters from a choice; null when it is allowed. */
export function correctionOf({ teamId, groupId }: RankChoice, gates: Gates): Partial<RankChoice> | null {
  const isOtherTeam = gates.onlyTeamId !== '' && teamId !== gates.onlyTeamId;
  if (teamId && (!gates.hasTeamFilter || isOtherTeam)) return { teamId: '', groupId: '' };
  return groupId && !gates.hasGroupFilter ? { groupId: '' } : null;
}

export const offeredLists = (
  lists: RankFilterLists,
  { teamId }: RankChoice,
  { onlyTeamId }: Gates,
): RankFilterLists => ({
  teams: lists.teams.filter(({ id }) => !onlyTeamId || id === onlyTeamId),
  groups: lists.groups.filter((group) => !teamId || !group.teamId || group.teamId === teamId),
  members: lists.members,
});

export function matchingMembers(members: readonly RankMember[], search: string): RankMember[] {
  const wanted = search.trim().toLowerCase();
  return members.filter(({ name, phone, team, group }) =>
    [name, phone, team, group].some((text) => text.toLowerCase().includes(wanted)),
  );
}
