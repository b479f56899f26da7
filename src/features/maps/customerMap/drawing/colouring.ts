import { lookUp } from '@/records/base/fields';
import type { PickOption } from '@/records/people/button/choices';
import type { MapLegendProps } from '@/ui/controls/mapControls';

import { textOf } from '../../fields';
import type { MemberGroups } from '../../scope/directory';
import { FORMAL_STATUS_VALUES, STATUS_FILTER_OPTIONS } from '../filters/options';
import { groupOf, type MapCustomer, ownerOf, teamOf } from '../rows/pickers';
import type { MapMarker } from './markers';

export type ColorBy = 'status' | 'group' | 'team';

type ById = Readonly<Record<string, string>>;

export interface MapTheme {
  colorBy: ColorBy;
  teamColors: ById;
  teamNames: ById;
  groupColors: ById;
  groupNames: ById;
  ownerGroupMap: MemberGroups;
}

export const TEAM_COLOR_PALETTE = [
  '#2563eb',
  '#dc2626',
  '#16a34a',
  '#d97706',
  '#7c3aed',
  '#0891b2',
  '#db2777',
  '#65a30d',
  '#ea580c',
  '#4f46e5',
];
export const GROUP_COLOR_PALETTE = [
  '#2563eb',
  '#16a34a',
  '#d97706',
  '#7c3aed',
  '#0891b2',
  '#db2777',
  '#65a30d',
  '#ea580c',
  '#0d9488',
  '#9333ea',
  '#c026d3',
  '#ca8a04',
];

/** A team or a group. */
interface Coloured {
  key: string;
  label: string;
  color: string;
}

type Colours = Record<'team' | 'group', readonly Coloured[]>;

const coloured = (names: Map<string, string>, palette: readonly string[]): Coloured[] =>
  [...names].map(([key, label], at) => ({ key, label, color: palette[at % palette.length]! }));

/** Gives teams and groups their colours, in order of first appearance. */
export function coloursOf(
  rows: readonly MapCustomer[],
  groups: readonly PickOption[],
  groupNames: ById,
  members: MemberGroups,
): Colours {
  const [rowTeams, groupsMet] = [new Map<string, string>(), new Map<string, string>()];
  const meetGroup = (id: string | undefined, name = '') => {
    if (id && !groupsMet.has(id)) groupsMet.set(id, name.trim() || lookUp(groupNames, id) || '未分组');
  };
  for (const { id, name } of groups) meetGroup(id, name);
  for (const row of rows) {
    meetGroup(groupOf(row), textOf(row, 'groupName', 'group_name'));
    meetGroup(lookUp(members, ownerOf(row)));
    const team = teamOf(row);
    if (team) {
      rowTeams.set(
        team,
        textOf(row, 'team_name', 'teamName') || rowTeams.get(team) || `团队${team.slice(0, 4)}`,
      );
    }
  }
  return { team: coloured(rowTeams, TEAM_COLOR_PALETTE), group: coloured(groupsMet, GROUP_COLOR_PALETTE) };
}

export function themeOf(colorBy: ColorBy, { team, group }: Colours, ownerGroupMap: MemberGroups): MapTheme {
  const table = (list: readonly Coloured[], field: 'color' | 'label') =>
    Object.fromEntries(list.map((entry) => [entry.key, entry[field]]));
  return {
    colorBy,
    teamColors: table(team, 'color'),
    teamNames: table(team, 'label'),
    groupColors: table(group, 'color'),
    groupNames: table(group, 'label'),
    ownerGroupMap,
  };
}

const COUNTED = { status: 'status', group: 'groupId', team: 'teamId' } as const;

/** Returns the legend. It includes teams and groups whose customers are all filtered out. */
export function legendOf(colorBy: ColorBy, colours: Colours, plotted: readonly MapMarker[]): MapLegendProps {
  const counts = new Map<string, number>();
  for (const { [COUNTED[colorBy]]: key } of plotted) counts.set(key, (counts.get(key) ?? 0) + 1);
  if (colorBy === 'status') {
    const rows = STATUS_FILTER_OPTIONS.map(({ value, label, color }) => ({
      key: value,
      label,
      color,
      count: FORMAL_STATUS_VALUES.includes(value) ? (counts.get(value) ?? 0) : undefined,
    }));
    return { title: '按状态', rows };
  }
  const kind = colorBy === 'team' ? '团队' : '小组';
  const rows = colours[colorBy].map((entry) => ({ ...entry, count: counts.get(entry.key) ?? 0 }));
  return { title: `按${kind}`, rows, emptyText: `暂无${kind}数据` };
}
