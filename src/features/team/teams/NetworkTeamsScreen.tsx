import { useState } from 'react';

import { useWatched } from '@/core/lib/Watched';
import { useOnFocus } from '@/core/navigation/focus';
import { useNetBack, useSafeRouter } from '@/core/navigation/safeRouter';
import { Button, EmptyState, IconButton, iconSize, ListCard, Text, TextField } from '@/ui';

import { UnpagedList } from '../backend/lists';
import { address, type Team, teamPath, TEAMS } from '../backend/records';
import { sayInputProblem, send, sendIfConfirmed } from '../backend/request';
import { ListScreen } from '../parts/ListScreen';
import { Line, TeamSummary } from '../parts/pieces';
import { useSending } from '../parts/useSending';

export function NetworkTeamsScreen() {
  const back = useNetBack();
  const [teams] = useState(() => new UnpagedList<Team>(TEAMS));
  const { items } = useWatched(teams);
  useOnFocus(() => void teams.load());

  return (
    <ListScreen
      header={{ title: '团队管理', onBack: back }}
      before={<NewTeamForm reload={teams.load} />}
      items={items}
      card={(team) => <TeamCard team={team} reload={teams.load} />}
      source={teams}
      empty={<EmptyState icon="sitemap" title="暂无团队，先创建一个吧" />}
    />
  );
}

function NewTeamForm({ reload }: { reload: () => unknown }) {
  const [name, setName] = useState('');
  const [description, setDescription] = useState('');
  const create = useSending('创建团队', '创建中…', async () => {
    const body = { name: name.trim(), description: description.trim() };
    if (!body.name) return sayInputProblem('请输入团队名称');
    if (await send({ method: 'POST', path: TEAMS, body, done: '团队已创建', failure: '创建失败' })) {
      setName('');
      setDescription('');
    }
    // After a failure, too: the team may have been created although the answer was lost.
    reload();
  });
  return (
    <ListCard>
      <Text variant="emphasis" role="heading">
        创建团队
      </Text>
      <TextField placeholder="团队名称" value={name} onChangeText={setName} />
      <TextField placeholder="描述（可选）" value={description} onChangeText={setDescription} />
      <Button {...create} />
    </ListCard>
  );
}

function TeamCard({ team, reload }: { team: Team; reload: () => unknown }) {
  const router = useSafeRouter();
  const { id, name } = team;
  const remove = () =>
    sendIfConfirmed(
      {
        title: '删除团队',
        message: `确定删除「${name}」吗？成员将被移出该团队（账号保留）。`,
        action: '删除',
      },
      { method: 'DELETE', path: teamPath(id), done: '已删除', failure: '删除失败' },
      reload,
    );
  return (
    <ListCard
      label={name}
      onPress={() => router.push(address`/network/team-members?id=${id}&from=/network/teams`)}
    >
      <Line>
        <TeamSummary team={team} />
        <Button
          label="小组"
          icon="users"
          kind="soft"
          small
          onPress={() => router.push(address`/network/groups?id=${id}&name=${name}&from=/network/teams`)}
        />
        <IconButton icon="trash-can" label="删除团队" tone="danger" size={iconSize.row} onPress={remove} />
      </Line>
    </ListCard>
  );
}
