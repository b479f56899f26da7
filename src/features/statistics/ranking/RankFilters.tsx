import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { useFirstRead } from '@/core/lib/useFirstRead';
import { Button, CardDialog, Chip, colors, type PickItem, PickList, SearchBox, space, Text } from '@/ui';

import { type Gates, matchingMembers, offeredLists } from './rankGates';
import { loadRankFilterLists, NO_LISTS, NO_RANK_FILTER, type RankChoice } from './rankRequests';

interface RankFiltersProps {
  choice: RankChoice;
  gates: Gates;
  onChoose: (changes: Partial<RankChoice>) => unknown;
}

type Kind = keyof typeof NO_RANK_FILTER;

const TITLES: Record<Kind, string> = {
  teamId: '选择所属团队',
  groupId: '选择所属小组',
  personId: '搜索人员',
};
const EVERYBODY: PickItem = { value: '', label: '全部' };

/** Narrows the boards to a team, a group or a person. */
export function RankFilters({ choice, gates, onChoose }: RankFiltersProps) {
  const { teams, groups, members } = offeredLists(useFirstRead(loadRankFilterLists, NO_LISTS), choice, gates);
  const [open, setOpen] = useState<Kind | null>(null);
  const [search, setSearch] = useState('');
  const offered = { teamId: teams, groupId: groups, personId: members };

  const button = (kind: Kind, unset: string) => (
    <Chip
      icon={kind === 'personId' ? 'magnifying-glass' : 'chevron-down'}
      label={offered[kind].find(({ id }) => id === choice[kind])?.name || unset}
      selected={choice[kind] !== ''}
      onPress={() => setOpen(kind)}
    />
  );

  const items: PickItem[] =
    open === 'personId'
      ? matchingMembers(members, search).map(({ id, name, team, group }) => ({
          value: id,
          label: name,
          detail: [team, group].filter(Boolean).join(' · '),
        }))
      : (open === 'teamId' ? teams : groups).map(({ id, name }) => ({ value: id, label: name }));
  const noPerson = search.trim() ? '没有匹配的人员' : '暂无可选人员';

  const pick = (kind: Kind, id: string) => {
    setOpen(null);
    onChoose(kind === 'teamId' ? { teamId: id, groupId: '' } : { [kind]: id });
  };

  return (
    <View style={styles.row}>
      {gates.hasTeamFilter && button('teamId', '所属团队')}
      {gates.hasGroupFilter && button('groupId', '所属小组')}
      {button('personId', '搜索人员')}
      {!!(choice.teamId || choice.groupId || choice.personId) && (
        <Button label="清除筛选" kind="text" small repeat onPress={() => onChoose(NO_RANK_FILTER)} />
      )}
      {open && (
        <CardDialog title={TITLES[open]} ownScroll onClose={() => setOpen(null)}>
          {open === 'personId' && (
            <View style={styles.search}>
              <SearchBox value={search} onChange={setSearch} placeholder="输入姓名 / 手机号搜索" />
            </View>
          )}
          <View style={styles.list}>
            <PickList
              items={[EVERYBODY, ...items]}
              selected={[choice[open]]}
              onChange={([id = '']) => pick(open, id)}
            />
          </View>
          {items.length === 0 && (
            <Text color={colors.textMuted} align="center" style={styles.empty}>
              {open === 'personId' ? noPerson : '暂无可选项'}
            </Text>
          )}
        </CardDialog>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: space.s },
  search: { paddingHorizontal: space.l, paddingBottom: space.s },
  list: { maxHeight: 360, flexShrink: 1 },
  empty: { padding: space.l },
});
