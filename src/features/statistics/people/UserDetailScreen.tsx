import { useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';

import { shortDate } from '@/core/lib/dateText';
import { UNKNOWN_FIGURE } from '@/core/lib/figures';
import { useBackOrCustomerList } from '@/core/navigation/customerListRoute';
import { useOnNetworkBack } from '@/core/navigation/focus';
import { useSafeRouter, useSafeSearchParams } from '@/core/navigation/safeRouter';
import { useFocusLoad } from '@/core/navigation/useFocusLoad';
import { normalizeOperatorName } from '@/records/base/operatorNames';
import { FailureBanner } from '@/records/base/answers/Unanswered';
import {
  colors,
  EmptyState,
  hues,
  Icon,
  List,
  Loading,
  radius,
  Row,
  Screen,
  ScreenHeader,
  Section,
  space,
  Text,
  Touchable,
} from '@/ui';

import { RecordCard } from './RecordCard';
import { KIND_ORDER, KINDS } from './recordRows';
import { loadUserData, type RecordKind, type UserRecords } from './userRecords';

const NO_RECORDS: UserRecords = {
  customers: null,
  leads: null,
  visits: null,
  trips: null,
  followups: null,
  visited: null,
};

const figureOf = (list: readonly unknown[] | null) => list?.length ?? UNKNOWN_FIGURE;

export function UserDetailScreen() {
  const userName = String(useSafeSearchParams().userName ?? '');
  return <UserDetail key={userName} userName={userName} />;
}

function UserDetail({ userName }: { userName: string }) {
  const router = useSafeRouter();
  const back = useBackOrCustomerList();
  const { data, running, reload } = useFocusLoad(
    async () => (userName ? loadUserData(userName) : null),
    (error) => console.error('[UserDetail] Failed to load user data:', error),
  );
  /** The kind of records shown; null while the summary is shown. */
  const [kind, setKind] = useState<RecordKind | null>(null);
  const records = data ?? NO_RECORDS;
  const isLoading = running !== null || !userName;
  const lists = KIND_ORDER.map((one) => records[one]);
  const all = lists.every((list) => list !== null) ? lists.flat() : null;
  useOnNetworkBack(() => all ?? reload());

  const openCustomer = (id: string, isDraft: boolean) =>
    isDraft ? router.push('/customer-create', { editId: id }) : router.push('/customer-detail', { id });

  return (
    <Screen>
      <ScreenHeader
        title={normalizeOperatorName(userName)}
        subtitle={`共 ${figureOf(all)} 条记录`}
        onBack={back}
        actions={kind ? [{ label: '汇总', onPress: () => setKind(null) }] : []}
      />
      {records.visited && (
        <Text variant="small" color={colors.textMuted} align="center" style={styles.visited}>
          {`首次：${shortDate(records.visited.first)}    最近：${shortDate(records.visited.latest)}`}
        </Text>
      )}
      {!isLoading && !all && <FailureBanner onRetry={reload} />}
      {isLoading && <Loading text="" />}
      {!isLoading && !kind && (
        <ScrollView contentContainerStyle={styles.list}>
          <SummaryCards records={records} onChoose={setKind} />
        </ScrollView>
      )}
      {!isLoading && kind && <KindTabs records={records} kind={kind} onChoose={setKind} />}
      {!isLoading && kind && (
        <List
          key={kind}
          data={records[kind] ?? []}
          keyExtractor={(_, index) => String(index)}
          renderItem={({ item }) => (
            <RecordCard kind={kind} record={item} onOpen={kind === 'customers' ? openCustomer : undefined} />
          )}
          ListEmptyComponent={
            records[kind] && <EmptyState icon={KINDS[kind].icon} title={KINDS[kind].empty} />
          }
          contentContainerStyle={styles.list}
        />
      )}
    </Screen>
  );
}

interface KindChoice {
  records: UserRecords;
  onChoose: (kind: RecordKind) => void;
}

function SummaryCards({ records, onChoose }: KindChoice) {
  return (
    <>
      <Text variant="emphasis">数据汇总</Text>
      {KIND_ORDER.map((kind) => {
        const { label, icon, tone } = KINDS[kind];
        return (
          <Section key={kind}>
            <Row
              label={label}
              icon={icon}
              iconColor={hues[tone].bright}
              value={`${figureOf(records[kind])} 条`}
              onPress={() => onChoose(kind)}
            />
          </Section>
        );
      })}
    </>
  );
}

/** Five tabs fit side by side only with icon and count above their label. */
function KindTabs({ records, kind: chosen, onChoose }: KindChoice & { kind: RecordKind }) {
  return (
    <View style={styles.tabs} role="tablist">
      {KIND_ORDER.map((kind) => {
        const { label, icon } = KINDS[kind];
        const isChosen = kind === chosen;
        const hue = isChosen ? hues.primary : hues.neutral;
        return (
          <Touchable
            key={kind}
            role="tab"
            aria-selected={isChosen}
            aria-label={label}
            repeat
            onPress={() => onChoose(kind)}
            style={[styles.tab, isChosen && styles.chosen]}
          >
            <View style={styles.mark}>
              <Icon name={icon} color={hue.bright} />
              <Text variant="count" color={hue.strong} style={[styles.count, { backgroundColor: hue.tint }]}>
                {figureOf(records[kind])}
              </Text>
            </View>
            <Text
              variant="small"
              strong={isChosen}
              color={hue.strong}
              align="center"
              textBreakStrategy="balanced"
            >
              {label}
            </Text>
          </Touchable>
        );
      })}
    </View>
  );
}

const styles = StyleSheet.create({
  visited: { paddingVertical: space.s, backgroundColor: colors.surface },
  list: { flexGrow: 1, padding: space.l, gap: space.m },
  tabs: { flexDirection: 'row', backgroundColor: colors.surface },
  tab: {
    flex: 1,
    alignItems: 'center',
    gap: space.xs,
    paddingVertical: space.s,
    borderBottomWidth: 2,
    borderBottomColor: colors.border,
  },
  chosen: { borderBottomColor: hues.primary.strong },
  mark: { flexDirection: 'row', alignItems: 'center', gap: space.xs },
  count: { paddingHorizontal: space.xs, borderRadius: radius.pill },
});
