import { useState } from 'react';
import { ScrollView, StyleSheet } from 'react-native';

import { UNKNOWN_FIGURE } from '@/core/lib/figures';
import { useWatched } from '@/core/lib/Watched';
import { useBackButton, useOnFocus, useOnNetworkBack } from '@/core/navigation/focus';
import { useNetBack, useSafeRouter } from '@/core/navigation/safeRouter';
import { isAdministrator } from '@/core/session/roles';
import { useSignOut } from '@/features/accounts/views';
import {
  Button,
  CountBadge,
  hues,
  type IconName,
  Loading,
  RefreshControl,
  Row,
  Screen,
  ScreenHeader,
  Section,
  space,
  StatTile,
} from '@/ui';

import { address } from '../backend/records';
import { Line } from '../parts/pieces';
import { usePull } from '../parts/usePull';
import { Account } from './Account';
import { AccountCard } from './AccountCard';

const fromHere = (screen: string) => `${screen}?from=/network/account`;

/** Account page of the network edition, with links to everything about people and teams. */
export function NetworkAccountPage() {
  const back = useNetBack();
  const signOut = useSignOut();
  const [account] = useState(() => new Account());
  const { user, counts, isLoading } = useWatched(account);
  const pull = usePull(account.load);
  const isAdmin = isAdministrator(user?.role);

  useOnFocus(() => void account.load());
  useOnNetworkBack(() => counts.customers ?? account.load());
  useBackButton(back);

  return (
    <Screen>
      <ScreenHeader title="网络版本账号管理" onBack={back} />
      {isLoading ? (
        <Loading />
      ) : (
        <ScrollView contentContainerStyle={styles.content} refreshControl={<RefreshControl {...pull} />}>
          <AccountCard user={user} />
          <Section>
            <Line>
              <StatTile
                label="我的客户"
                icon="users"
                value={counts.customers ?? UNKNOWN_FIGURE}
                color={hues.primary.strong}
              />
              <StatTile
                label="拜访记录"
                icon="person-walking"
                value={counts.visits ?? UNKNOWN_FIGURE}
                color={hues.success.strong}
              />
              <StatTile
                label="登录日志"
                icon="clock-rotate-left"
                value={counts.logs ?? UNKNOWN_FIGURE}
                color={hues.purple.strong}
              />
            </Line>
          </Section>
          <Section title="账号">
            {isAdmin && (
              <>
                <Entry
                  icon="user-pen"
                  label="账号资料"
                  hint="修改个人资料"
                  to={address`/network/user-edit?id=${user?.id ?? ''}`}
                />
                <Entry
                  icon="id-card"
                  label="修改实名"
                  hint="实名即登录用户名，修改后同步生效"
                  to={fromHere('/network/realname')}
                />
              </>
            )}
            <Entry
              icon="lock"
              label="修改密码"
              hint="输入原密码、新密码并确认即可修改"
              to="/network/change-password"
            />
            <Entry
              icon="clock-rotate-left"
              label="登录日志"
              hint="查看账号登录记录与异常"
              count={counts.logs ?? 0}
              to={fromHere('/network/login-logs')}
            />
            <Entry
              icon="right-left"
              label="小组变更记录"
              hint="查看自己哪天加入/离开哪个小组、当时小组几人"
              to={fromHere('/network/group-history')}
            />
            <Entry
              icon="user-plus"
              label="申请加入团队 / 小组"
              hint="向团队 / 小组提交加入申请，管理员审核后生效"
              to={fromHere('/network/join-request')}
            />
            {!!user?.team_id && (
              <Entry
                icon="address-card"
                label="团队通讯录"
                hint="查看本团队、本小组成员（其他小组仅可查看）"
                to={fromHere('/network/team-contacts')}
              />
            )}
          </Section>
          {isAdmin && (
            <Section title="管理员专区">
              <Entry
                icon="user-gear"
                label="用户管理"
                hint="账户、角色、权限、启用 / 禁用"
                to={fromHere('/network/users')}
              />
              <Entry
                icon="sitemap"
                label="团队管理"
                hint="创建团队、分配成员、归属管理"
                to={fromHere('/network/teams')}
              />
            </Section>
          )}
          <Button label="退出登录" kind="outline" tone="danger" icon="right-from-bracket" onPress={signOut} />
        </ScrollView>
      )}
    </Screen>
  );
}

interface EntryProps {
  icon: IconName;
  label: string;
  hint: string;
  to: string;
  count?: number;
}

function Entry({ to, count = 0, ...row }: EntryProps) {
  const router = useSafeRouter();
  return (
    <Row
      {...row}
      iconColor={hues.primary.bright}
      right={<CountBadge count={count} bg={hues.primary.strong} />}
      onPress={() => router.push(to)}
    />
  );
}

const styles = StyleSheet.create({ content: { gap: space.m, padding: space.l } });
