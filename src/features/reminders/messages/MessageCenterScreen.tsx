import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { useOnFocus } from '@/core/navigation/focus';
import { useNetBack, useSafeRouter } from '@/core/navigation/safeRouter';
import { LoadFailure, StaleDataBanner } from '@/records/base/answers/Unanswered';
import { useOnDataOutdated } from '@/records/upkeep/useOnDataOutdated';
import {
  Banner,
  colors,
  EmptyState,
  hues,
  Icon,
  type IconName,
  List,
  ListCard,
  Loading,
  Screen,
  ScreenHeader,
  Segmented,
  type SegmentedOption,
  SelectionBar,
  space,
  Text,
} from '@/ui';

import { MessageCenter, type MessageTab } from './MessageCenter';
import { MessageRow } from './MessageRow';
import type { LocalMessage } from './messageStore';
import { unreadSummary } from './messageTexts';
import { PermissionCard } from './PermissionCard';

const TABS: SegmentedOption<MessageTab>[] = [
  { value: 'all', label: '全部' },
  { value: 'appointment', label: '预约' },
  { value: 'system', label: '系统' },
  { value: 'contract', label: '合同' },
];

/** Follow-ups, expiring contracts and the company's news, newest first. */
export function MessageCenterScreen() {
  const router = useSafeRouter();
  const back = useNetBack('/');
  const [center] = useState(() => new MessageCenter());
  const { tab, messages, unread, unreadRows, loading, isCutOff, isAnswered, selection } = useWatched(center);
  useOnFocus(() => void center.loadMessages());
  // Notices depend on customers, reminders and visits, whose answers may arrive late.
  useOnDataOutdated(() => center.loadMessages(null));

  const reload = () => center.loadMessages();
  const openCustomer = (id: string) => router.push('/customer-detail', { id });
  const press = async (message: LocalMessage) => {
    if (await center.handleMessagePress(message)) router.push('/message-detail', { id: message.id });
  };

  const hasNone = !selection?.size;
  return (
    <Screen>
      <ScreenHeader
        title={unread > 0 ? `消息中心 (${unread})` : '消息中心'}
        onBack={back}
        actions={[{ label: selection ? '取消' : '批量', onPress: center.toggleBatchMode }]}
      />
      <List
        data={messages}
        keyExtractor={({ id }) => id}
        renderItem={({ item }) => (
          <MessageRow
            message={item}
            selected={selection?.has(item.id)}
            onPress={press}
            onCustomer={openCustomer}
          />
        )}
        refreshing={loading === 'pull'}
        onRefresh={() => void center.loadMessages('pull')}
        initialNumToRender={7}
        removeClippedSubviews
        contentContainerStyle={styles.list}
        ListHeaderComponent={
          <View style={styles.top}>
            {unread > 0 && (
              <Text variant="small" color={colors.textSecondary}>
                {unreadSummary(unread, unreadRows)}
              </Text>
            )}
            <View style={styles.row}>
              <Shortcut icon="calendar-check" title="预约提醒" hint="查看和管理提醒" path="/reminders" />
              <Shortcut
                icon="file-contract"
                title="到期客户"
                hint="续约与合同预警"
                path="/expiring-customers"
              />
            </View>
            <PermissionCard />
            <Segmented options={TABS} value={tab} onChange={center.chooseTab} />
            {isCutOff ? (
              <Banner tone="warning" text="当前离线，仅显示已缓存消息（联网后自动拉取最新）" />
            ) : (
              !isAnswered && messages.length > 0 && <StaleDataBanner inset onRetry={reload} />
            )}
          </View>
        }
        ListEmptyComponent={
          loading === 'spinner' ? null : isAnswered ? (
            <EmptyState icon="bell-slash" title="暂无消息" />
          ) : (
            <LoadFailure onRetry={reload} />
          )
        }
        ListFooterComponent={loading === 'spinner' ? <Loading /> : null}
      />
      {selection && (
        <SelectionBar
          edge="bottom"
          marks={[
            {
              label: '全选',
              checked: !hasNone && selection.size === messages.length,
              onPress: center.toggleAll,
            },
          ]}
          actions={[
            { label: '标记已读', grow: true, disabled: hasNone, onPress: center.handleBatchMarkRead },
            {
              label: '删除',
              grow: true,
              tone: 'danger',
              disabled: hasNone,
              onPress: center.handleBatchDelete,
            },
          ]}
        />
      )}
    </Screen>
  );
}

function Shortcut({
  icon,
  title,
  hint,
  path,
}: {
  icon: IconName;
  title: string;
  hint: string;
  path: string;
}) {
  const router = useSafeRouter();
  return (
    <View style={styles.shortcut}>
      <ListCard label={title} onPress={() => router.push(path)}>
        <View style={styles.name}>
          <Icon name={icon} color={hues.primary.bright} />
          <Text variant="emphasis">{title}</Text>
        </View>
        <Text variant="small" color={colors.textMuted} numberOfLines={1}>
          {hint}
        </Text>
      </ListCard>
    </View>
  );
}

const styles = StyleSheet.create({
  list: { flexGrow: 1, gap: space.m, padding: space.l },
  top: { gap: space.m },
  row: { flexDirection: 'row', gap: space.m },
  shortcut: { flex: 1 },
  name: { flexDirection: 'row', alignItems: 'center', gap: space.s },
});
