import { useEffect, useState } from 'react';
import { ActivityIndicator, ScrollView, StyleSheet, View } from 'react-native';

import { momentText } from '@/core/lib/dateText';
import { reasonOf } from '@/core/lib/errors';
import { UNKNOWN_FIGURE } from '@/core/lib/figures';
import { useWatched } from '@/core/lib/Watched';
import { useBackOrCustomerList } from '@/core/navigation/customerListRoute';
import { useSafeRouter, useSafeSearchParams } from '@/core/navigation/safeRouter';
import { useFocusLoad } from '@/core/navigation/useFocusLoad';
import type { Lead } from '@/records/base/leadTypes';
import { LoadFailure, StaleDataBanner } from '@/records/base/answers/Unanswered';
import { deleteLocalOutcallCustomer } from '@/records/leads';
import { useOnDataOutdated } from '@/records/upkeep/useOnDataOutdated';
import {
  Banner,
  BusyCover,
  Button,
  colors,
  EmptyState,
  hues,
  Icon,
  Loading,
  MIN_TOUCH_SIZE,
  RefreshControl,
  SaveBar,
  Screen,
  ScreenHeader,
  Section,
  showAlert,
  space,
  SyncBadge,
  Text,
  Timeline,
  Touchable,
} from '@/ui';

import { PartialBanner } from '../followups/PartialBanner';
import type { FollowupView } from '../history/visibleFollowups';
import { copyAndSay } from '../actions/copyAndSay';
import { askToDeleteLead, callLead, navigateTo } from '../actions/onLead';
import { findLead, pageAsText } from './leadDetail';
import { LeadHistory } from './LeadHistory';
import { BusinessSection, ContactSection, NameCard } from './LeadFacts';

const TITLE = '客户详情';

export function OutcallCustomerDetailPage() {
  const id = String(useSafeSearchParams<{ id: string }>().id ?? '');
  return <LeadDetail key={id} id={id} />;
}

function LeadDetail({ id }: { id: string }) {
  const router = useSafeRouter();
  const back = useBackOrCustomerList();
  const [isDeleting, setDeleting] = useState(false);
  const { data, running, hasFailed, reload, refresh } = useFocusLoad(
    () => findLead(id),
    (error) => console.error('Failed to fetch outcall customer:', error),
  );
  useOnDataOutdated(reload);
  const lead = data?.lead;

  if (!lead) {
    return running || hasFailed ? (
      <Screen>
        <ScreenHeader title={TITLE} onBack={back} />
        {running ? <Loading /> : <LoadFailure onRetry={reload} />}
      </Screen>
    ) : (
      <Screen style={styles.middle}>
        <EmptyState
          icon="triangle-exclamation"
          title="未找到该客户"
          hint={`客户 ID：${id || '（空）'}\n可能该记录已被删除，或数据尚未同步到本地。`}
          action={{ label: '返回列表', onPress: back }}
        />
      </Screen>
    );
  }

  const leadId = String(lead.id);
  const copyAll = () => copyAndSay(pageAsText(lead), '客户信息已复制到剪贴板');
  const remove = () => {
    setDeleting(true);
    deleteLocalOutcallCustomer(leadId).then(
      () => {
        setDeleting(false);
        showAlert('已删除', '客户已删除');
        back();
      },
      (error: unknown) => {
        setDeleting(false);
        console.error('[OutcallDetail] delete error:', error);
        showAlert('删除失败', reasonOf(error, '请稍后重试'));
      },
    );
  };
  const askToRemove = () => askToDeleteLead(lead, remove);

  return (
    <Screen>
      <ScreenHeader
        title={TITLE}
        onBack={back}
        actions={[
          { label: '复制全部', icon: 'copy', color: hues.primary.strong, onPress: copyAll },
          { label: '删除客户', icon: 'trash-can', color: hues.danger.strong, onPress: askToRemove },
          {
            label: '编辑',
            icon: 'pen',
            color: hues.primary.strong,
            onPress: () => router.push('/outcall-customer-edit', { id: leadId }),
          },
        ]}
      />
      <ScrollView
        contentContainerStyle={styles.page}
        refreshControl={<RefreshControl refreshing={running === 'refresh'} onRefresh={refresh} />}
      >
        {(hasFailed || !data.isReached) && <StaleDataBanner inset onRetry={reload} busy={running !== null} />}
        {lead._refused !== undefined && (
          <Banner tone="danger" text={`未能上传：${lead._refused}\n请到设置中查看待同步明细`} />
        )}
        <NameCard lead={lead} />
        <ContactSection lead={lead} />
        <BusinessSection lead={lead} />
        <History
          lead={lead}
          onOpen={() => router.push('/outcall-followup-list', { customerId: leadId })}
          onAdd={() => router.push('/outcall-followup-add', { customerId: leadId })}
        />
      </ScrollView>
      <SaveBar
        buttons={[
          {
            label: '拨打电话',
            icon: 'phone',
            kind: 'filled',
            tone: lead.phone ? 'primary' : 'neutral',
            onPress: () => callLead(lead),
          },
          { label: '导航前往', icon: 'diamond-turn-right', tone: 'success', onPress: () => navigateTo(lead) },
        ]}
      />
      {isDeleting && <BusyCover text="正在删除…" />}
    </Screen>
  );
}

/** The lead's follow-ups, reloaded whenever the lead is. */
function History({ lead, onOpen, onAdd }: { lead: Lead; onOpen: () => void; onAdd: () => void }) {
  const [history] = useState(() => new LeadHistory());
  const { entries, isReading, isWhole } = useWatched(history);
  const isPartial = !isReading && !isWhole;
  const count = entries.filter(({ isRefused }) => !isRefused).length;
  useEffect(() => {
    void history.load(String(lead.id));
    return history.leave;
  }, [history, lead]);

  return (
    <Section>
      <Touchable onPress={onOpen} aria-label="跟进记录" style={styles.heading}>
        <Icon name="clock-rotate-left" color={hues.primary.bright} />
        <Text variant="emphasis" style={styles.grow}>
          跟进记录
        </Text>
        {!isReading && (
          <Text color={hues.primary.strong}>{`${count || (isWhole ? 0 : UNKNOWN_FIGURE)} 条`}</Text>
        )}
        {isReading && entries.length > 0 && (
          <ActivityIndicator size="small" color={hues.primary.bright} aria-label="加载中" />
        )}
        <Icon name="chevron-right" size={14} color={hues.primary.strong} />
      </Touchable>
      <View style={styles.history}>
        {isReading && entries.length === 0 && <Loading size="small" />}
        {isPartial && <PartialBanner inset onRetry={() => history.load(String(lead.id))} />}
        {entries.length > 0 && (
          <Timeline
            entries={entries.map((entry, at) => ({
              key: `${entry.id} ${at}`,
              content: <Entry entry={entry} />,
            }))}
          />
        )}
        {entries.length === 0 && isWhole && <EmptyState icon="clipboard-list" title="暂无跟进记录" />}
        <Button label="添加跟进记录" icon="plus" kind="soft" onPress={onAdd} />
      </View>
    </Section>
  );
}

function Entry({ entry }: { entry: FollowupView }) {
  const { type, time, content, by } = entry;
  return (
    <View style={styles.entry}>
      <View style={styles.line}>
        <Text strong>{type}</Text>
        <Text variant="small" color={colors.textMuted}>
          {momentText(time) || time}
        </Text>
        <SyncBadge {...entry} />
      </View>
      {!!content && (
        <Text color={colors.textSecondary} selectable>
          {content}
        </Text>
      )}
      {!!by && (
        <Text variant="small" color={colors.textMuted}>
          {by}
        </Text>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  middle: { justifyContent: 'center' },
  page: { padding: space.l, gap: space.m },
  heading: { flexDirection: 'row', alignItems: 'center', gap: space.s, minHeight: MIN_TOUCH_SIZE },
  grow: { flex: 1 },
  history: { gap: space.m, paddingTop: space.xs, paddingBottom: space.s },
  entry: { gap: space.xs },
  line: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: space.s },
});
