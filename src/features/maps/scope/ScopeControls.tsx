import type { ReactNode } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';

import type { PickOption } from '@/records/people/button/choices';
import { Button, ChipRow, colors, PickList, space, Text } from '@/ui';

import type { MapScopeChoice } from './levels';
import { type ScopeSelection, withScope } from './selection';

interface ScopeControlsProps {
  selection: ScopeSelection;
  /** The scopes that can be chosen, in the order of their chips. */
  scopes: readonly MapScopeChoice[];
  groups: readonly PickOption[];
  teams: readonly PickOption[];
  onChange: (selection: ScopeSelection) => void;
  /** The hint for "全部客户", and the texts for empty lists. */
  texts: { all: string; noGroups: string; noTeams: string };
  /** Whether groups and teams are selected in a list or with chips. */
  look: 'rows' | 'chips';
  /** Content between the chips and the hint. */
  note?: ReactNode;
}

const LABELS: Record<MapScopeChoice, string> = {
  all: '全部客户',
  mygroup: '仅看本小组',
  group: '选小组查看',
  team: '选团队查看',
};

const HINTS: Partial<Record<ScopeSelection['scope'], string>> = {
  mygroup: '仅看本小组：固定为你所在的小组，无需再选择。',
  group: '选小组查看：在下方勾选一个或多个小组（支持多选）；不勾则不按小组收窄。',
  team: '选团队查看：在下方勾选一个或多个团队（支持多选）；不勾则不按团队收窄。',
};

/** The section "查看范围" in the filter sheet of a map. */
export function ScopeControls({
  selection,
  scopes,
  groups,
  teams,
  onChange,
  texts,
  look,
  note,
}: ScopeControlsProps) {
  const { scope, groupIds, teamIds } = selection;
  return (
    <FilterGroup title="查看范围">
      <ChipRow
        options={scopes.map((value) => ({ value, label: LABELS[value] }))}
        value={scope === 'own_group' ? null : scope}
        onChange={(chosen) => onChange(withScope(selection, chosen))}
      />
      {note}
      <Text variant="small" color={colors.textMuted}>
        {HINTS[scope] ?? texts.all}
      </Text>
      {scope === 'group' && (
        <Ticks
          options={groups}
          ticked={groupIds}
          emptyText={texts.noGroups}
          look={look}
          onChange={(ids) => onChange({ ...selection, groupIds: ids })}
        />
      )}
      {scope === 'team' && (
        <Ticks
          options={teams}
          ticked={teamIds}
          emptyText={texts.noTeams}
          look={look}
          onChange={(ids) => onChange({ ...selection, teamIds: ids })}
        />
      )}
    </FilterGroup>
  );
}

/** A section of a filter sheet, with its title. */
export function FilterGroup({ title, children }: { title: string; children: ReactNode }) {
  return (
    <View style={styles.group} role="group" aria-label={title}>
      <Text variant="badge" color={colors.textSecondary}>
        {title}
      </Text>
      {children}
    </View>
  );
}

interface TicksProps extends Pick<ScopeControlsProps, 'look'> {
  options: readonly PickOption[];
  ticked: readonly string[];
  emptyText: string;
  onChange: (ticked: string[]) => void;
}

function Ticks({ options, ticked, emptyText, look, onChange }: TicksProps) {
  const items = options.map(({ id, name }) => ({
    value: id,
    label: look === 'chips' && ticked.includes(id) ? `✓ ${name}` : name,
  }));
  return (
    <>
      {items.length === 0 ? (
        <Text color={colors.textMuted}>{emptyText}</Text>
      ) : look === 'rows' ? (
        <PickList inline multi items={items} selected={ticked} onChange={onChange} />
      ) : (
        <ScrollView nestedScrollEnabled style={styles.chips}>
          <ChipRow multi options={items} value={ticked} onChange={onChange} />
        </ScrollView>
      )}
      {ticked.length > 0 && (
        <Button label={`全不选（已选 ${ticked.length} 个）`} kind="text" small onPress={() => onChange([])} />
      )}
    </>
  );
}

const styles = StyleSheet.create({
  group: { gap: space.xs },
  chips: { maxHeight: 220 },
});
