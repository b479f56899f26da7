import { ScrollView, StyleSheet, useWindowDimensions, View } from 'react-native';

import { Icon } from '@/ui/basics/Icon';
import { Text } from '@/ui/basics/Text';
import { colors, hues, iconSize, MIN_TOUCH_SIZE, space } from '@/ui/basics/theme';
import { Touchable } from '@/ui/basics/Touchable';
import { Button } from '@/ui/controls/Button';
import { ChipRow } from '@/ui/controls/chips';
import { CardDialog } from '@/ui/overlay/CardDialog';

import type { FilterOperations } from '../changes';
import { type FilterChoices, groupsWithDistinctNames, type PickOption } from './choices';
import { type CreatorFilter, VIEW_SCOPES, type ViewScope } from '../filter';
import { MultiPickList } from './MultiPickList';

interface CreatorSelectorProps
  extends
    FilterOperations,
    Pick<FilterChoices, 'scopeOptions' | 'groupOptions' | 'teamOptions'>,
    Pick<CreatorFilter, 'selectedCreators' | 'selectedGroupIds' | 'selectedTeamIds'> {
  /** The people to pick from. */
  items: readonly PickOption[];
  /** More items may still arrive. */
  isLoading: boolean;
  selectedScope: ViewScope | null;
  search: string;
  onSearch: (text: string) => void;
  onClose: () => void;
}

interface ShownList {
  title: string;
  emptyText: string;
  items: readonly PickOption[];
  selected: readonly string[];
  onToggle: (id: string) => void;
  onClear: () => void;
}

/** Returns the list to pick from under the selected scope; null for scopes without one. */
function listUnder(scope: ViewScope | null, props: CreatorSelectorProps): ShownList | null {
  switch (scope) {
    case 'team':
      return {
        title: '筛选 · 选择人员（可多选）',
        emptyText: '暂无录入人数据',
        items: props.items,
        selected: props.selectedCreators,
        onToggle: props.onToggleCreator,
        onClear: props.onClearCreators,
      };
    case 'group_view':
      return {
        title: '筛选 · 选择小组（可多选）',
        emptyText: '暂无小组数据',
        items: groupsWithDistinctNames(props.groupOptions, props.teamOptions),
        selected: props.selectedGroupIds,
        onToggle: props.onToggleGroup,
        onClear: props.onClearGroups,
      };
    case 'team_view':
      return {
        title: '筛选 · 选择团队（可多选）',
        emptyText: '暂无团队数据',
        items: props.teamOptions,
        selected: props.selectedTeamIds,
        onToggle: props.onToggleTeam,
        onClear: props.onClearTeams,
      };
    default:
      return null;
  }
}

const MAX_HEIGHT = 600;
const SCREEN_SHARE = 0.64;

/** Dialog for choosing whose records the lists show. Each tap applies at once; there is nothing to confirm. */
export function CreatorSelectorModal(props: CreatorSelectorProps) {
  const { items, scopeOptions, selectedScope, search, onSearch, onClose } = props;
  const { height } = useWindowDimensions();
  const list = listUnder(selectedScope, props);

  const scopes = scopeOptions.length > 0 && (
    <View style={styles.scopes}>
      <ChipRow
        options={VIEW_SCOPES.filter(({ value }) => scopeOptions.includes(value))}
        value={selectedScope}
        onChange={props.onSelectScope}
      />
      <View style={styles.hint}>
        <Text variant="small" color={colors.textMuted} style={styles.hintText}>
          {hintFor(selectedScope, list)}
        </Text>
        {list && (
          <Touchable onPress={list.onClear} repeat style={styles.link}>
            <Text variant="small" color={hues.primary.strong}>
              清空已选
            </Text>
          </Touchable>
        )}
      </View>
    </View>
  );

  return (
    <CardDialog
      title={list?.title ?? '筛选 · 查看范围'}
      maxWidth={460}
      height={Math.min(MAX_HEIGHT, height * SCREEN_SHARE)}
      ownScroll
      onClose={onClose}
      buttons={[
        { label: '重置', onPress: props.onReset },
        { label: '确定', onPress: onClose },
      ]}
    >
      {list ? (
        <MultiPickList
          {...list}
          isLoading={props.isLoading}
          search={search}
          onSearch={onSearch}
          header={
            <>
              {scopes}
              {selectedScope === 'team' && (
                <View style={styles.all}>
                  <Button
                    label={`全选人员（${items.length}）`}
                    kind="soft"
                    small
                    onPress={props.onSelectAllCreators}
                  />
                </View>
              )}
            </>
          }
        />
      ) : (
        <ScrollView contentContainerStyle={styles.page}>
          {scopes}
          <View style={styles.empty}>
            <Icon name="hand-pointer" size={iconSize.empty} color={colors.disabled} />
            <Text variant="small" color={colors.textMuted} align="center">
              {scopeOptions.length > 0
                ? '点击上方「按用户名查看 / 按小组查看 / 按团队查看」可多选'
                : '离线模式支持按录入人筛选'}
            </Text>
          </View>
        </ScrollView>
      )}
    </CardDialog>
  );
}

function hintFor(scope: ViewScope | null, list: ShownList | null): string {
  if (!list) return '选择查看范围后，可进一步多选人员 / 小组 / 团队';
  return `已选 ${list.selected.length} 项${scope === 'team' ? '，不选=全部人员' : ''}`;
}

const styles = StyleSheet.create({
  scopes: { paddingHorizontal: space.l },
  hint: { flexDirection: 'row', alignItems: 'center', minHeight: MIN_TOUCH_SIZE },
  hintText: { flex: 1 },
  link: { minHeight: MIN_TOUCH_SIZE, justifyContent: 'center', paddingLeft: space.m },
  all: { paddingHorizontal: space.l, paddingBottom: space.s },
  page: { flexGrow: 1 },
  empty: {
    flexGrow: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.s,
    paddingHorizontal: space.xl,
    paddingVertical: space.s,
  },
});
