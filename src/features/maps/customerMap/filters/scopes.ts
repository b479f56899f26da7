import type { PickOption } from '@/records/people/button/choices';

import { allowedMapScopesFor, isWithinCap, type MapScopeChoice } from '../../scope/levels';
import type { MapData } from '../rows/MapRows';

const CHIP_ORDER: readonly MapScopeChoice[] = ['all', 'mygroup', 'group', 'team'];

/** Returns the scopes on offer. On this map, the cap also applies to users who may see more elsewhere. */
export function offeredScopes({ viewer, cap }: MapData): MapScopeChoice[] {
  const allowed = allowedMapScopesFor(viewer, cap);
  return CHIP_ORDER.filter((scope) => isWithinCap(scope, cap) && allowed.includes(scope));
}

export const widestScope = ({ viewer, cap }: MapData): MapScopeChoice =>
  allowedMapScopesFor(viewer, cap).at(-1)!;

function tickedText(kind: string, ticked: readonly string[], options: readonly PickOption[]): string {
  if (ticked.length === 0) return `选${kind}·未选`;
  const name = ticked.length === 1 && options.find(({ id }) => id === ticked[0])?.name;
  return `${kind}·${name || `${ticked.length}个`}`;
}

/** Returns the scope's short name for under the filter button; empty if there is none. */
export function scopePillText({ isOffline, selection, groups, teams }: MapData): string {
  if (isOffline) return '';
  return {
    all: '全部客户',
    mygroup: '仅看本小组',
    group: tickedText('小组', selection.groupIds, groups),
    team: tickedText('团队', selection.teamIds, teams),
    own_group: '',
  }[selection.scope];
}
