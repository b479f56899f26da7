import { REGION_TREE } from '@/core/fields/regions';
import { useWatched } from '@/core/lib/Watched';
import { dottedChip, FilterGroup, FilterSheet, ScopeControls } from '@/features/maps/views';
import { getMapStatusColor } from '@/records/vocabulary/statusColors';
import { LEAD_CUSTOMER_STATUSES, LEAD_ENTRY_STATUSES } from '@/records/vocabulary/vocabularies';
import { type ChipOption, ChipRow, colors, hues, SwitchRow } from '@/ui';

import type { LeadMap } from '../LeadMap';
import { ALL, type Conditions, OTHER_STATUS } from './conditions';

const SCOPE_TEXTS = {
  all: '全部客户：不限小组与团队，显示你有权查看的全部线索客户。',
  noGroups: '暂无可选小组',
  noTeams: '暂无可选团队',
};

const afterAll = (values: readonly string[], all = ALL): ChipOption<string>[] => [
  { value: all, label: '全部' },
  ...values.map((value) => ({ value, label: value })),
];

const OPTIONS = {
  status: [
    dottedChip(ALL, '全部', colors.textMuted),
    ...LEAD_CUSTOMER_STATUSES.map((status) => dottedChip(status, status, getMapStatusColor(status))),
    dottedChip(OTHER_STATUS, '其他', hues.neutral.bright),
  ],
  entryStatus: afterAll(LEAD_ENTRY_STATUSES),
  visitType: afterAll(['实地拜访', '电话拜访', '微信']),
  region: afterAll(REGION_TREE.map(({ name }) => name)),
  distance: [
    { value: ALL, label: '不限' },
    ...['1', '3', '5', '10', '20'].map((value) => ({ value, label: `${value}km内` })),
  ],
  followup: afterAll(['未跟进', '7天未跟进'], ''),
} satisfies Partial<Record<keyof Conditions, ChipOption<string>[]>>;

export function LeadFilterSheet({ map, onClose }: { map: LeadMap; onClose: () => void }) {
  const { conditions, markers, filterCount } = useWatched(map);
  const { selection, offered, groups, teams } = useWatched(map.scope);
  return (
    <FilterSheet
      count={markers.length}
      maxHeight={0.75}
      onReset={filterCount > 0 ? () => map.resetFilters() : undefined}
      onClose={onClose}
    >
      <ScopeControls
        look="chips"
        selection={selection}
        scopes={offered}
        groups={groups}
        teams={teams}
        texts={SCOPE_TEXTS}
        onChange={(chosen) => map.scope.choose(chosen)}
      />
      <FilterGroup title="客户状态">
        <Choice map={map} field="status" value={conditions.status} />
      </FilterGroup>
      <FilterGroup title="入市状态">
        <Choice map={map} field="entryStatus" value={conditions.entryStatus} />
      </FilterGroup>
      <FilterGroup title="拜访类型">
        <Choice map={map} field="visitType" value={conditions.visitType} />
      </FilterGroup>
      <FilterGroup title="地区">
        <Choice map={map} field="region" value={conditions.region} />
      </FilterGroup>
      <FilterGroup title="距离范围">
        <Choice map={map} field="distance" value={conditions.distance} />
        <SwitchRow
          title="按距离从近到远排序"
          value={conditions.sortsByDistance}
          onChange={(sortsByDistance) => map.applyConditions({ sortsByDistance })}
        />
        <SwitchRow
          title="只看有电话的"
          value={conditions.needsPhone}
          onChange={(needsPhone) => map.applyConditions({ needsPhone })}
        />
        <SwitchRow
          title="只看有地址的"
          value={conditions.needsAddress}
          onChange={(needsAddress) => map.applyConditions({ needsAddress })}
        />
      </FilterGroup>
      <FilterGroup title="跟进状态">
        <Choice map={map} field="followup" value={conditions.followup} />
      </FilterGroup>
    </FilterSheet>
  );
}

/** A separate component, so that a tap redraws only its own row of chips. */
function Choice({ map, field, value }: { map: LeadMap; field: keyof typeof OPTIONS; value: string }) {
  return (
    <ChipRow<string>
      options={OPTIONS[field]}
      value={value}
      onChange={(chosen) => map.applyConditions({ [field]: chosen })}
    />
  );
}
