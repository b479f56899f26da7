import { useLocalSearchParams, useNavigation } from 'expo-router';
import { type ReactNode, useEffect, useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { useBackButton, useOnNetworkBack } from '@/core/navigation/focus';
import { useNetBack } from '@/core/navigation/safeRouter';
import { isSuperAdministrator, scopeLabel, STATUS_LABELS } from '@/core/session/roles';
import { askToLeave } from '@/features/customers';
import { LoadFailure } from '@/records/base/answers/Unanswered';
import {
  ChipRow,
  EmptyState,
  FieldLabel,
  hues,
  ListCard,
  Loading,
  SaveBar,
  Screen,
  ScreenHeader,
  space,
  SwitchRow,
  Text,
  TextField,
  useAlert,
} from '@/ui';

import { idParam } from '../backend/records';
import { sayInputProblem } from '../backend/request';
import { useViewer } from '../backend/useViewer';
import { Detail } from '../parts/pieces';
import { useSending } from '../parts/useSending';
import { isOwnAccount, roleOptions } from './userChanges';
import { type AdminUserDetail, UserEdit } from './UserEdit';

const ROLES = ['user', 'team_admin', 'admin'] as const;
const SCOPES = ['self', 'group', 'all'].map((value) => ({ value, label: scopeLabel(value) }));
const STATUSES = Object.entries(STATUS_LABELS.choice).map(([value, label]) => ({ value, label }));

export function NetworkUserEditScreen() {
  const id = idParam(useLocalSearchParams().id);
  return <EditOfUser key={id} id={id} />;
}

function EditOfUser({ id }: { id: string }) {
  const screen = useNavigation();
  const viewer = useViewer();
  const back = useNetBack(id && viewer && !isOwnAccount(viewer, id) ? '/network/users' : '/network/profile');
  const [edit] = useState(() => new UserEdit(id));
  const { detail, teams, isLoading, isKnown, refusal } = useWatched(edit);
  const [changes, setChanges] = useState<Partial<AdminUserDetail>>({});
  useEffect(() => void edit.load(), [edit]);
  useOnNetworkBack(() => isKnown || edit.load());

  const user = detail && { ...detail, ...changes };
  const isSelf = !!detail && isOwnAccount(viewer, detail.id);
  const alert = useAlert();
  const leave = async () => {
    if (JSON.stringify(user) === JSON.stringify(detail) || (await askToLeave(alert))) back();
  };
  useBackButton(leave);
  const set =
    <Name extends keyof AdminUserDetail>(name: Name) =>
    (value: AdminUserDetail[Name]) =>
      setChanges((before) => ({ ...before, [name]: value }));
  const save = useSending('保存', '保存中…', async () => {
    if (isSelf) sayInputProblem('不能修改自己的权限');
    // If the user has left the screen meanwhile, don't go back a second time.
    else if (user && (await edit.save(changes)) && screen.isFocused()) back();
  });
  const roles = roleOptions(isSuperAdministrator(viewer?.role) ? [...ROLES, 'super_admin'] : ROLES);

  return (
    <Screen>
      <ScreenHeader title="编辑用户" onBack={() => void leave()} />
      {isLoading && <Loading />}
      {!isLoading && !isKnown && <LoadFailure reason={refusal} onRetry={edit.load} />}
      {!isLoading && isKnown && !user && <EmptyState icon="user" title="用户不存在" />}
      {!isLoading && user && (
        <ScrollView contentContainerStyle={styles.content}>
          <ListCard>
            <Text variant="heading">{user.phone}</Text>
            <Detail>{user.teamName ? `团队：${user.teamName}` : '未分配团队'}</Detail>
          </ListCard>
          <ListCard>
            <TextField
              label="昵称"
              placeholder="昵称"
              value={user.displayName ?? ''}
              onChangeText={set('displayName')}
            />
            <Field label="角色">
              <ChipRow options={roles} value={user.role} onChange={set('role')} disabled={isSelf} />
            </Field>
            <Field label="数据可见范围">
              <ChipRow
                options={SCOPES}
                value={user.viewScope}
                onChange={set('viewScope')}
                disabled={isSelf}
              />
            </Field>
            <Field label="账号状态">
              <ChipRow options={STATUSES} value={user.status} onChange={set('status')} disabled={isSelf} />
            </Field>
            <View>
              <SwitchRow
                title="允许导出数据"
                value={user.canExport}
                onChange={set('canExport')}
                disabled={isSelf}
              />
              <SwitchRow
                title="允许删除数据"
                value={user.canDelete}
                onChange={set('canDelete')}
                disabled={isSelf}
              />
            </View>
            <Field label="归属团队">
              <ChipRow
                options={[
                  { value: '', label: '未分配' },
                  ...teams.map((team) => ({ value: String(team.id), label: team.name })),
                ]}
                value={String(user.teamId ?? '')}
                onChange={(value) =>
                  set('teamId')(teams.find((team) => String(team.id) === value)?.id ?? null)
                }
              />
            </Field>
          </ListCard>
          {isSelf && (
            <Text color={hues.danger.strong} align="center">
              不能修改自己的权限与状态
            </Text>
          )}
        </ScrollView>
      )}
      {!isLoading && user && <SaveBar buttons={[{ ...save, disabled: save.disabled || isSelf }]} />}
    </Screen>
  );
}

const Field = ({ label, children }: { label: string; children: ReactNode }) => (
  <View style={styles.field}>
    <FieldLabel label={label} />
    {children}
  </View>
);

const styles = StyleSheet.create({
  content: { gap: space.m, padding: space.l },
  field: { gap: 2, marginTop: space.xs },
});
