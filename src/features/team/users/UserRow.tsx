import { StyleSheet, View } from 'react-native';

import { accountStatus, roleLabel, scopeLabel, STATUS_LABELS } from '@/core/session/roles';
import { copyText } from '@/platform/clipboard';
import { Badge, Button, decisionColors, hues, ListCard, showToast, space, Text } from '@/ui';

import type { AdminUserItem } from '../backend/records';
import { Detail, Line, TitleLine } from '../parts/pieces';
import { otherStatus } from './userChanges';

interface UserRowProps {
  user: AdminUserItem;
  /** Shows status, role, scope and permissions. */
  showsRights: boolean;
  onOpen: (user: AdminUserItem) => void;
  onToggle?: (user: AdminUserItem) => void;
}

const copyId = (id: string) =>
  copyText(id).then(
    () => showToast({ kind: 'success', title: '已复制用户 ID' }),
    () => showToast({ kind: 'info', title: id }),
  );

export function UserRow({ user, showsRights, onOpen, onToggle }: UserRowProps) {
  const name = (user.real_name || user.display_name || '').trim() || '未设置用户名';
  const more = showsRights ? `${roleLabel(user.role)} · 可见${scopeLabel(user.view_scope)}` : user.group_name;
  const next = otherStatus(user);
  return (
    <ListCard label={name} onPress={() => onOpen(user)}>
      <TitleLine title={name} lines={1}>
        {showsRights && <StatusBadge status={user.status} />}
      </TitleLine>
      <Detail>{more ? `${user.phone} · ${more}` : user.phone}</Detail>
      <Line>
        {showsRights && <PermTag label="导出" isOn={user.can_export} />}
        {showsRights && <PermTag label="删除" isOn={user.can_delete} />}
        <Text variant="small" color={hues.neutral.strong} numberOfLines={2} style={styles.team}>
          {(user.team_name || '未分配') + (user.group_name ? ` / ${user.group_name}` : '')}
        </Text>
      </Line>
      <View style={styles.actions}>
        <Button label="ID" icon="copy" kind="soft" small onPress={() => copyId(String(user.id))} />
        {onToggle && (
          <Button
            label={STATUS_LABELS.choice[next]}
            kind="soft"
            tone={next === 'enabled' ? 'success' : 'danger'}
            small
            onPress={() => onToggle(user)}
          />
        )}
      </View>
    </ListCard>
  );
}

function StatusBadge({ status }: { status?: string }) {
  const state = accountStatus(status);
  return <Badge label={STATUS_LABELS.list[state]} {...decisionColors[state === 'enabled' ? 'yes' : 'no']} />;
}

function PermTag({ label, isOn }: { label: string; isOn?: boolean }) {
  const hue = isOn ? hues.success : hues.neutral;
  return <Badge label={label} icon={isOn ? 'check' : 'xmark'} bg={hue.tint} text={hue.strong} />;
}

const styles = StyleSheet.create({
  team: { flex: 1 },
  actions: { flexDirection: 'row', justifyContent: 'flex-end', gap: space.s },
});
