import { getServerMapPerm } from '@/core/backend/serverSettings';
import { Watched } from '@/core/lib/Watched';
import { getAppModeOr } from '@/core/session/connectionMode';
import {
  allowedMapScopesFor,
  EVERYTHING,
  loadMapGroups,
  loadMemberGroups,
  loadTeams,
  type MapScopeChoice,
  type MapViewer,
  type MemberGroups,
  NO_VIEWER,
  readMapViewer,
  type ScopeSelection,
  storedScopeSelection,
} from '@/features/maps';
import { firstText, lookUp } from '@/records/base/fields';
import type { PickOption } from '@/records/people/button/choices';
import { isUnsent } from '@/records/people/peopleShown';

import type { MapLead } from '../mapLead';

interface ViewScopeState {
  viewer: MapViewer;
  /** The scopes that the user can choose, from narrow to wide. */
  offered: readonly MapScopeChoice[];
  /** Its scope is always one of `offered`. */
  selection: ScopeSelection;
  teams: readonly PickOption[];
  groups: readonly PickOption[];
  memberGroups: MemberGroups;
}

const stored = storedScopeSelection('outcall_map_view_filter');

const limitedTo = (offered: readonly MapScopeChoice[], selection: ScopeSelection): ScopeSelection =>
  offered.some((scope) => scope === selection.scope)
    ? selection
    : { ...selection, scope: offered.at(-1) ?? 'mygroup' };

/** Whose leads the map shows. This is the only filter that is stored for the next time. */
export class ViewScope extends Watched<ViewScopeState> {
  /** The stored or chosen selection, even if its scope isn't offered. */
  private wanted = EVERYTHING;

  constructor() {
    super({
      viewer: NO_VIEWER,
      offered: allowedMapScopesFor(NO_VIEWER, 'all'),
      selection: EVERYTHING,
      teams: [],
      groups: [],
      memberGroups: {},
    });
  }

  /**
   * Loads what the user can choose from, and the stored selection. Never fails: a list that can't be loaded
   * stays empty, and the filter sheet says so.
   */
  async load(): Promise<void> {
    const [viewer, kept, mode] = await Promise.all([readMapViewer(), stored.read(), getAppModeOr('network')]);
    this.change({ viewer });
    if (mode === 'offline') this.offer(['all']);
    if (kept) this.choose(kept);
    if (mode !== 'offline')
      await Promise.all([this.keepToCap(viewer), this.loadLists().catch(() => undefined)]);
  }

  private async keepToCap(viewer: MapViewer): Promise<void> {
    const { lead: cap } = await getServerMapPerm({ waits: true });
    this.offer(allowedMapScopesFor(viewer, cap));
    const { selection } = this.current();
    if (cap !== 'all' && selection !== this.wanted) this.choose(selection);
  }

  private async loadLists(): Promise<void> {
    const [teams = [], groups = [], memberGroups = {}] = await Promise.all([
      loadTeams(),
      loadMapGroups('lead'),
      loadMemberGroups(),
    ]);
    this.change({ teams, groups, memberGroups });
  }

  private offer(offered: readonly MapScopeChoice[]): void {
    this.change({ offered, selection: limitedTo(offered, this.wanted) });
  }

  choose(selection: ScopeSelection): void {
    this.wanted = selection;
    this.offer(this.current().offered);
    void stored.write(selection);
  }
}

/** Returns the leads in the selected scope. A lead that isn't on the backend yet is the viewer's own. */
export function leadsInScope(
  leads: readonly MapLead[],
  { scope, groupIds, teamIds }: ScopeSelection,
  viewer: MapViewer,
  memberGroups: MemberGroups,
): readonly MapLead[] {
  const ownerOf = (lead: MapLead) => firstText(lead, 'owner_user_id', 'ownerUserId');
  const teamOf = (lead: MapLead) => (isUnsent(lead) ? viewer.teamId : firstText(lead, 'team_id', 'teamId'));
  /** Returns the lead's own group, then its owner's. */
  const groupsOf = (lead: MapLead) =>
    isUnsent(lead)
      ? [viewer.groupId]
      : [firstText(lead, 'group_id', 'groupId'), lookUp(memberGroups, ownerOf(lead))].filter(Boolean);

  if (scope === 'mygroup' && viewer.groupId) {
    return leads.filter((lead) => {
      const groups = groupsOf(lead);
      return groups.length > 0 ? groups.includes(viewer.groupId) : ownerOf(lead) === viewer.id;
    });
  }
  if (scope === 'group' && groupIds.length > 0) {
    return leads.filter((lead) => groupIds.includes(groupsOf(lead)[0] ?? ''));
  }
  if (scope === 'team' && teamIds.length > 0) return leads.filter((lead) => teamIds.includes(teamOf(lead)));
  return leads;
}
