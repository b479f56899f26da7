import { useLocalSearchParams } from 'expo-router';
import { useState } from 'react';

import { useWatched } from '@/core/lib/Watched';
import { useOnFocus } from '@/core/navigation/focus';
import { useNetBack, useSafeRouter } from '@/core/navigation/safeRouter';
import { dismissKeyboard } from '@/platform/keyboard';
import { CardDialog, EmptyState, hues, IconButton, iconSize, ListCard, TextField } from '@/ui';

import { UnpagedList } from '../backend/lists';
import { address, type Group, groupPath, groupsPath, idParam, textParam } from '../backend/records';
import { sayInputProblem, send, sendIfConfirmed } from '../backend/request';
import { ListScreen } from '../parts/ListScreen';
import { Detail, GroupSummary, Line, TopBar } from '../parts/pieces';
import { useSending } from '../parts/useSending';

export function NetworkGroupsScreen() {
  const params = useLocalSearchParams();
  const teamId = idParam(params.id);
  return <GroupsOfTeam key={teamId} teamId={teamId} teamName={textParam(params.name)} />;
}

function GroupsOfTeam({ teamId, teamName }: { teamId: string; teamName: string }) {
  const router = useSafeRouter();
  const back = useNetBack();
  const [groups] = useState(() => new UnpagedList<Group>(teamId ? groupsPath(teamId) : null));
  const { items } = useWatched(groups);
  const [dialog, setDialog] = useState<{ group?: Group } | null>(null);
  useOnFocus(() => void groups.load());

  const openCreate = () => setDialog({});
  const openEdit = (group: Group) => setDialog({ group });
  const openMembers = ({ id }: Group) =>
    router.push(address`/network/group-members?id=${id}&teamId=${teamId}&from=/network/groups`);
  const remove = ({ id, name }: Group) =>
    sendIfConfirmed(
      {
        title: '删除小组',
        message: `确定删除「${name}」吗？小组成员将移出该小组（保留账号）。`,
        action: '删除',
      },
      { method: 'DELETE', path: groupPath(teamId, id), done: '已删除', failure: '删除失败' },
      groups.load,
    );
  // Also reloads when the user gives up: the group may have been saved although the answer was lost.
  const closeDialog = () => {
    setDialog(null);
    void groups.load();
  };

  return (
    <ListScreen
      header={{
        title: '小组管理',
        onBack: back,
        actions: [
          {
            label: '新建小组',
            icon: 'plus',
            color: hues.primary.strong,
            disabled: !teamId,
            onPress: openCreate,
          },
        ],
      }}
      top={
        <TopBar>
          <Detail>{`所属团队：${teamName || '未命名团队'}`}</Detail>
        </TopBar>
      }
      items={items}
      card={(group) => (
        <ListCard label={group.name} onPress={() => openMembers(group)}>
          <Line>
            <GroupSummary group={group} />
            <IconButton
              icon="pen"
              label="编辑小组"
              tone="primary"
              size={iconSize.row}
              onPress={() => openEdit(group)}
            />
            <IconButton
              icon="trash-can"
              label="删除小组"
              tone="danger"
              size={iconSize.row}
              onPress={() => remove(group)}
            />
          </Line>
        </ListCard>
      )}
      source={groups}
      empty={
        <EmptyState
          icon="users"
          title="暂无小组，点右上角新建"
          hint="一个团队可建多个小组，每组 2 人及以上"
        />
      }
    >
      {dialog && <GroupDialog teamId={teamId} group={dialog.group} onClose={closeDialog} />}
    </ListScreen>
  );
}

interface GroupDialogProps {
  teamId: string;
  /** The group to edit; missing for a new one. */
  group?: Group;
  onClose: () => void;
}

function GroupDialog({ teamId, group, onClose }: GroupDialogProps) {
  const [name, setName] = useState(group?.name ?? '');
  const [description, setDescription] = useState(group?.description ?? '');
  const save = useSending('保存', '保存中…', async () => {
    const body = { name: name.trim(), description: description.trim() };
    if (!body.name) return sayInputProblem('请输入小组名称');
    const change = group
      ? ({ method: 'PATCH', path: groupPath(teamId, group.id), done: '已保存' } as const)
      : ({ method: 'POST', path: groupsPath(teamId), done: '小组已创建' } as const);
    if (await send({ ...change, body, failure: '操作失败' })) onClose();
  });
  return (
    <CardDialog
      title={group ? '编辑小组' : '新建小组'}
      onClose={onClose}
      onOutside={dismissKeyboard}
      buttons={[{ label: '取消', onPress: onClose }, save]}
    >
      <TextField placeholder="小组名称" value={name} onChangeText={setName} />
      <TextField placeholder="描述（可选）" value={description} onChangeText={setDescription} />
    </CardDialog>
  );
}
