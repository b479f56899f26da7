import { useState } from 'react';
import { ScrollView, StyleSheet } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { useSafeRouter } from '@/core/navigation/safeRouter';
import { useAuth, useSignOut } from '@/features/accounts/views';
import { getLocalUnreadCount } from '@/features/reminders';
import { appVersionName } from '@/platform/deviceInfo';
import {
  BottomSheet,
  Button,
  colors,
  CountBadge,
  hues,
  Loading,
  Row,
  Screen,
  ScreenHeader,
  Section,
  space,
  Text,
  TextField,
} from '@/ui';

import { useEachFocus } from '../useEachFocus';
import { isNameLocked, Profile } from './Profile';
import { UserCard } from './UserCard';

const iconColor = hues.primary.bright;

/** The third tab of both editions, with the user, the settings and signing out. */
export function ProfilePage() {
  const router = useSafeRouter();
  const { updateUser } = useAuth();
  const handleLogout = useSignOut({ farewell: '已退出登录', alwaysAsks: true });
  const [profile] = useState(() => new Profile());
  const { record, needsName, isLoading, isNetwork, isSignedInOffline } = useWatched(profile);
  const [isEditing, setEditing] = useState(false);
  const [typed, setTyped] = useState('');
  const [unread, setUnread] = useState(0);

  useEachFocus(() => profile.load());
  useEachFocus(async (isStill) => {
    const count = await getLocalUnreadCount();
    if (isStill()) setUnread(count);
  });

  const handleGoToSettings = () => router.push('/settings');
  const handleGoToCustomers = () => router.navigate(isNetwork ? '/network' : '/(tabs)');
  const handleGoToMessageCenter = () => router.push('/message-center');
  const handleGoToNetworkAccount = () => router.push('/network/account?from=/network/profile');
  const closeSheet = () => setEditing(false);
  const handleOpenEdit = () => {
    setTyped(record?.real_name ?? '');
    setEditing(true);
  };
  const saveName = async () => {
    if (!(await profile.handleSaveNickname(typed))) return;
    updateUser({ username: typed.trim(), display_name: typed.trim() });
    closeSheet();
  };
  if (isLoading) {
    return (
      <Screen>
        <Loading text="" />
      </Screen>
    );
  }
  return (
    <Screen>
      <ScreenHeader
        title="我的"
        actions={[{ label: '打开设置', icon: 'gear', onPress: handleGoToSettings }]}
      />
      <ScrollView contentContainerStyle={styles.content}>
        <UserCard
          record={record}
          needsName={needsName}
          showsMembership={!isSignedInOffline}
          onSetName={() => setEditing(true)}
          onEdit={handleOpenEdit}
        />
        <Section>
          <Row label="我的客户" icon="users" iconColor={iconColor} onPress={handleGoToCustomers} />
          <Row
            label="消息中心"
            icon="bell"
            iconColor={iconColor}
            right={<CountBadge count={unread} />}
            onPress={handleGoToMessageCenter}
          />
          <Row label="设置" icon="gear" iconColor={iconColor} onPress={handleGoToSettings} />
          <Row label="关于" icon="circle-info" iconColor={iconColor} onPress={() => router.push('/about')} />
          {isNetwork && (
            <Row
              label="网络版本账号管理"
              icon="id-card"
              iconColor={iconColor}
              onPress={handleGoToNetworkAccount}
            />
          )}
        </Section>
        <Button
          label="退出登录"
          kind="outline"
          tone="danger"
          icon="right-from-bracket"
          onPress={handleLogout}
        />
        <Text variant="caption" color={colors.textMuted} align="center">
          {`客户信息管理系统 v${appVersionName() || '—'}`}
        </Text>
      </ScrollView>
      {isEditing && record && (
        <BottomSheet
          title="编辑个人信息"
          backdrop="keyboard"
          onClose={closeSheet}
          footer={[
            { label: '取消', onPress: closeSheet },
            { label: '保存', onPress: saveName },
          ]}
        >
          <TextField
            label={record.real_name ? '实名（已锁定，仅管理员可改）' : '实名（首次填写后不可修改）'}
            placeholder="请输入真实姓名"
            value={typed}
            onChangeText={setTyped}
            editable={!isNameLocked(record)}
          />
        </BottomSheet>
      )}
    </Screen>
  );
}

const styles = StyleSheet.create({ content: { gap: space.l, padding: space.l } });
