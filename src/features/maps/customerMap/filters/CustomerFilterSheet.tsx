import { useWatched } from '@/core/lib/Watched';
import { Button, type ChipOption, ChipRow, colors, hues, SwitchRow, Text } from '@/ui';

import { dottedChip, FilterSheet } from '../../scope/FilterSheet';
import { FilterGroup, ScopeControls } from '../../scope/ScopeControls';
import { EVERYTHING } from '../../scope/selection';
import type { CustomerMap } from '../CustomerMap';
import { type ColorBy, GROUP_COLOR_PALETTE, TEAM_COLOR_PALETTE } from '../drawing/colouring';
import { activeCount, type Conditions, NO_CONDITIONS } from './conditions';
import {
  BUSINESS_FILTER_OPTIONS,
  DISTANCE_OPTIONS,
  EXPIRY_OPTIONS,
  RENEWAL_OPTIONS,
  STATUS_FILTER_OPTIONS,
} from './options';
import { offeredScopes, widestScope } from './scopes';

const SCOPE_TEXTS = {
  all: '全部客户：不限小组与团队，显示你有权查看的全部客户。',
  noGroups: '未取到小组列表（需联网）',
  noTeams: '未取到团队列表（需联网）',
};

const TEAM_CAP_NOTE =
  '后台已配置「仅本团队」：地图内只显示本团队客户（如需查看全部，请联系管理员在「团队与权限 → 地图权限」中调整）';

const COLOURINGS = [
  dottedChip<ColorBy>('status', '按状态', colors.textMuted),
  dottedChip<ColorBy>('group', '按小组', GROUP_COLOR_PALETTE[0]!),
  dottedChip<ColorBy>('team', '按团队', TEAM_COLOR_PALETTE[0]!),
];

const STATUS_CHIPS = STATUS_FILTER_OPTIONS.map(({ value, label, color }) => dottedChip(value, label, color));

export function CustomerFilterSheet({ map, onClose }: { map: CustomerMap; onClose: () => void }) {
  const { isOffline } = useWatched(map.rows);
  const { conditions, colorBy, plotted, location } = useWatched(map);
  const chips = (field: Exclude<keyof Conditions, 'sortsByDistance'>, options: ChipOption<string>[]) => (
    <ChipRow
      options={options}
      value={conditions[field]}
      onChange={(value) => map.applyConditions({ [field]: value })}
    />
  );
  return (
    <FilterSheet
      count={plotted.length}
      onReset={activeCount(conditions, location) > 0 ? () => map.applyConditions(NO_CONDITIONS) : undefined}
      onClose={onClose}
    >
      <Text variant="emphasis">范围与着色</Text>
      {isOffline ? (
        <FilterGroup title="需要联网">
          <Text variant="small" color={colors.textMuted}>
            查看范围筛选需要联网后才能使用，当前已按全部客户加载
          </Text>
        </FilterGroup>
      ) : (
        <Scope map={map} />
      )}
      <FilterGroup title="地图着色维度">
        <ChipRow
          options={isOffline ? COLOURINGS.slice(0, 1) : COLOURINGS}
          value={colorBy}
          onChange={(chosen) => map.colourBy(chosen)}
        />
      </FilterGroup>

      <Text variant="emphasis">客户条件</Text>
      <FilterGroup title="客户状态">{chips('status', STATUS_CHIPS)}</FilterGroup>
      <FilterGroup title="经营类型">{chips('businessType', BUSINESS_FILTER_OPTIONS)}</FilterGroup>
      <FilterGroup title="距离范围">
        {chips('distance', DISTANCE_OPTIONS)}
        <SwitchRow
          title="按距离从近到远排序"
          value={conditions.sortsByDistance}
          onChange={(sortsByDistance) => map.applyConditions({ sortsByDistance })}
        />
      </FilterGroup>
      <FilterGroup title="合同到期">{chips('expiry', EXPIRY_OPTIONS)}</FilterGroup>
      <FilterGroup title="续约到期">{chips('renewal', RENEWAL_OPTIONS)}</FilterGroup>
    </FilterSheet>
  );
}

function Scope({ map }: { map: CustomerMap }) {
  const data = useWatched(map.rows);
  const widest = widestScope(data);
  return (
    <>
      <ScopeControls
        look="rows"
        selection={data.selection}
        scopes={offeredScopes(data)}
        groups={data.groups}
        teams={data.teams}
        texts={SCOPE_TEXTS}
        note={
          data.cap === 'team' && (
            <Text variant="small" color={hues.warning.strong}>
              {TEAM_CAP_NOTE}
            </Text>
          )
        }
        onChange={(selection) => map.chooseScope(selection)}
      />
      {data.selection.scope !== widest && (
        <Button
          label="清除范围筛选"
          kind="soft"
          small
          onPress={() => map.chooseScope({ ...EVERYTHING, scope: widest })}
        />
      )}
    </>
  );
}
