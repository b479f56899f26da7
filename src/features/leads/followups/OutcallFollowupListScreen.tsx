import { useState } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';

import { useFirstRead } from '@/core/lib/useFirstRead';
import { useBackOrCustomerList } from '@/core/navigation/customerListRoute';
import { useSafeRouter } from '@/core/navigation/safeRouter';
import { useFocusLoad } from '@/core/navigation/useFocusLoad';
import { trimmedText } from '@/records/base/fields';
import type { LeadFollowup } from '@/records/base/leadTypes';
import { dayOf } from '@/records/base/times';
import { getLocalOutcallCustomer } from '@/records/leads';
import { getFollowupTypeStyle, normalizeFollowupType } from '@/records/vocabulary/followupTypes';
import { useOnDataOutdated } from '@/records/upkeep/useOnDataOutdated';
import {
  Badge,
  Button,
  colors,
  EmptyState,
  fixed,
  hues,
  Icon,
  ListCard,
  Loading,
  SaveBar,
  Screen,
  ScreenHeader,
  showAlert,
  showConfirm,
  space,
  SyncBadge,
  Text,
  TimelineItem,
} from '@/ui';

import { leadName } from '../rules/nameAndStatus';
import { loadLeadFollowups, removeFollowup } from './leadFollowups';
import { type FollowupRoute, LeadStrip, useFollowupRoute } from './LeadStrip';
import { PartialBanner } from './PartialBanner';

/** Every follow-up of one lead, to be changed or deleted. */
export function OutcallFollowupListScreen() {
  const route = useFollowupRoute();
  return <FollowupList key={route.leadId} {...route} />;
}

function FollowupList({ leadId, name, phone }: FollowupRoute) {
  const router = useSafeRouter();
  const back = useBackOrCustomerList();
  const lead = useFirstRead(
    async () => (leadId && !(name && phone) ? getLocalOutcallCustomer(leadId) : null),
    null,
  );
  const { data, running, hasFailed, reload } = useFocusLoad(
    async () => (leadId ? loadLeadFollowups(leadId) : { followups: [], isWhole: true }),
    (error) => console.error('[outcall-followup-list]', error),
  );
  useOnDataOutdated(reload);
  const isPartial = hasFailed || data?.isWhole === false;
  const [deleted, setDeleted] = useState<readonly string[]>([]);
  const [deleting, setDeleting] = useState<string | null>(null);

  const followups = (data?.followups ?? []).filter(({ id }) => !deleted.includes(id));
  const customerName = name || leadName(lead);
  const customerPhone = phone || lead?.phone || '';
  const add = () => router.push('/outcall-followup-add', { customerId: leadId, customerName, customerPhone });
  const remove = (followup: LeadFollowup) => {
    setDeleting(followup.id);
    const others = followups.filter(({ id }) => id !== followup.id);
    void removeFollowup(followup, leadId, others)
      .then(
        () => setDeleted((before) => [...before, followup.id]),
        () => showAlert('错误', '删除失败'),
      )
      .then(() => setDeleting(null));
  };

  return (
    <Screen>
      <ScreenHeader
        title="跟进记录"
        onBack={back}
        actions={[{ label: '添加', icon: 'plus', color: hues.primary.strong, onPress: add }]}
      />
      <FlatList
        data={followups}
        extraData={deleting}
        contentContainerStyle={styles.page}
        ListHeaderComponent={
          <>
            {isPartial && <PartialBanner inset onRetry={reload} busy={running !== null} />}
            <LeadStrip name={customerName} detail={customerPhone} />
          </>
        }
        ListHeaderComponentStyle={styles.strip}
        renderItem={({ item, index }) => (
          <TimelineItem
            color={`${item.call_status === '未接通' ? fixed.red : fixed.blue}${index === 0 ? '' : HALF_OPAQUE}`}
            last={index === followups.length - 1}
            content={
              <FollowupCard
                followup={item}
                deleting={deleting}
                onEdit={() => router.push('/outcall-followup-add', { customerId: leadId, editId: item.id })}
                onDelete={() =>
                  showConfirm('确认删除', '确定要删除这条跟进记录吗？', () => remove(item), {
                    confirmText: '删除',
                    danger: true,
                  })
                }
              />
            }
          />
        )}
        ListEmptyComponent={
          running ? (
            <Loading />
          ) : isPartial ? null : leadId ? (
            <EmptyState
              icon="clipboard-list"
              title="暂无跟进记录"
              action={{ label: '添加第一条跟进', onPress: add }}
            />
          ) : (
            <EmptyState
              icon="triangle-exclamation"
              title="缺少客户信息，无法加载跟进记录"
              hint="请从客户详情页重新进入"
            />
          )
        }
      />
      {followups.length > 0 && <SaveBar buttons={[{ label: '添加跟进记录', icon: 'plus', onPress: add }]} />}
    </Screen>
  );
}

const HALF_OPAQUE = '80';

type FollowupCardProps = {
  followup: LeadFollowup;
  /**
   * ID of the follow-up being deleted. Only one at a time: each deletion may reset the lead's note to the
   * newest follow-up left.
   */
  deleting: string | null;
  onEdit: () => void;
  onDelete: () => void;
};

function FollowupCard({ followup, deleting, onEdit, onDelete }: FollowupCardProps) {
  const isDeleting = deleting === followup.id;
  const { call_status, next_action } = followup;
  const type = followup.visit_type || followup.type;
  const appointment = trimmedText(followup.appointment_date);
  const next = next_action ? `下次计划：${next_action}` : appointment && `下次预约：${appointment}`;
  return (
    <ListCard>
      <View style={styles.top}>
        <Text variant="small" color={colors.textMuted} style={styles.day}>
          {trimmedText(followup.follow_up_date) || dayOf(followup.created_at)}
        </Text>
        <SyncBadge isWaiting={followup._pendingSync} isRefused={followup._refused !== undefined} />
        {!!call_status && <KindBadge label={call_status} />}
        {!!type && <KindBadge label={normalizeFollowupType(type)} />}
      </View>
      <Text selectable>{trimmedText(followup.notes) || followup.content || '无备注'}</Text>
      {!!next && (
        <View style={styles.line}>
          <Icon name="calendar-days" size={14} color={hues.warning.bright} />
          <Text variant="small" color={hues.warning.strong} style={styles.shrink}>
            {next}
          </Text>
        </View>
      )}
      <View style={styles.actions}>
        <Button label="编辑" icon="pen" kind="soft" small disabled={isDeleting} onPress={onEdit} />
        <Button
          label="删除"
          icon="trash-can"
          kind="soft"
          tone="danger"
          small
          busy={isDeleting}
          disabled={deleting !== null}
          onPress={onDelete}
        />
      </View>
    </ListCard>
  );
}

/** Badge in the colours of the kind of follow-up that the label names. */
function KindBadge({ label }: { label: string }) {
  const { bg, text } = getFollowupTypeStyle(label);
  return <Badge label={label} bg={bg} text={text} />;
}

const styles = StyleSheet.create({
  page: { flexGrow: 1, padding: space.l },
  strip: { gap: space.m, marginBottom: space.l },
  top: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: space.xs },
  day: { flexGrow: 1 },
  line: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  shrink: { flexShrink: 1 },
  actions: { flexDirection: 'row', justifyContent: 'flex-end', gap: space.s },
});
