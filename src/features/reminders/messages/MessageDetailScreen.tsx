import { useEffect, useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';

import { momentText } from '@/core/lib/dateText';
import { useWatched } from '@/core/lib/Watched';
import { useOnNetworkBack } from '@/core/navigation/focus';
import { useNetBack, useSafeRouter, useSafeSearchParams } from '@/core/navigation/safeRouter';
import { trimmedText } from '@/records/base/fields';
import { timeOf } from '@/records/base/times';
import {
  BusyCover,
  colors,
  EmptyState,
  hues,
  Icon,
  iconSize,
  ListCard,
  Loading,
  Row,
  Screen,
  ScreenHeader,
  Section,
  showConfirm,
  space,
  Text,
  useScreenFocus,
} from '@/ui';

import { MessageDetail } from './MessageDetail';
import type { LocalMessage } from './messageStore';
import { detailLookOf } from './messageTexts';

/** One message in full, opened from the message centre or from its notification. */
export function MessageDetailScreen() {
  const router = useSafeRouter();
  const back = useNetBack('/message-center');
  const id = trimmedText(useSafeSearchParams<{ id: string }>().id);
  const [detail] = useState(() => new MessageDetail());
  const { isLoading, message, customerId } = useWatched(detail);
  const [isDeleting, setDeleting] = useState(false);
  const isFocused = useScreenFocus();
  useEffect(() => {
    if (isFocused) void detail.load(id);
  }, [detail, id, isFocused]);
  useOnNetworkBack(() => message ?? detail.load(id));

  const handleDelete = (going: LocalMessage) => {
    const remove = async () => {
      setDeleting(true);
      const isGone = await detail.delete(going);
      setDeleting(false);
      if (isGone) back();
    };
    showConfirm('删除消息', '确定删除这条消息吗？', () => void remove(), {
      confirmText: '删除',
      danger: true,
    });
  };

  return (
    <Screen>
      <ScreenHeader
        title="消息详情"
        onBack={back}
        actions={
          message
            ? [
                {
                  label: '删除消息',
                  icon: 'trash-can',
                  color: hues.danger.strong,
                  onPress: () => handleDelete(message),
                },
              ]
            : []
        }
      />
      <ScrollView contentContainerStyle={styles.page}>
        {isLoading ? (
          <Loading />
        ) : message ? (
          <MessageBody message={message} />
        ) : (
          <EmptyState
            icon="envelope-open"
            title="这条消息没有打开成功"
            hint="可能是尚未同步到本机、已被发送方撤回或已删除"
            action={{ label: '去消息中心', onPress: () => router.replace('/message-center') }}
          />
        )}
        {!!customerId && (
          <Section>
            <Row
              icon="user"
              iconColor={hues.primary.bright}
              label="查看客户详情"
              onPress={() => router.push('/customer-detail', { id: customerId })}
            />
          </Section>
        )}
      </ScrollView>
      {isDeleting && <BusyCover text="正在删除..." />}
    </Screen>
  );
}

function MessageBody({ message: { type, title, content, created_at, is_read } }: { message: LocalMessage }) {
  const { label, icon, color } = detailLookOf(type);
  return (
    <>
      <View style={styles.heading}>
        <Icon name={icon} color={color} size={iconSize.tab} aligned />
        <View style={styles.texts}>
          <Text variant="title" selectable>
            {title || '（无标题）'}
          </Text>
          <Text variant="small" color={colors.textMuted}>
            {`${label} · ${momentText(timeOf(created_at)) || '-'}${is_read ? '' : ' · 未读'}`}
          </Text>
        </View>
      </View>
      <ListCard>
        <Text variant="field" selectable>
          {content || '（无内容）'}
        </Text>
      </ListCard>
    </>
  );
}

const styles = StyleSheet.create({
  page: { flexGrow: 1, gap: space.m, padding: space.l },
  heading: { flexDirection: 'row', gap: space.m, paddingVertical: space.xs },
  texts: { flex: 1, gap: space.xs },
});
