import { useEffect, useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { useBackOrCustomerList } from '@/core/navigation/customerListRoute';
import { useSafeRouter } from '@/core/navigation/safeRouter';
import { useOnDataOutdated } from '@/records/upkeep/useOnDataOutdated';
import {
  Button,
  colors,
  EmptyState,
  Screen,
  ScreenHeader,
  SearchBox,
  Segmented,
  SelectionBar,
  space,
  Text,
} from '@/ui';

import { CompanySearch, MOST_LOOKUPS, tickedEntries } from './CompanySearch';
import { CandidateSheet, LeadChooser, TargetSheet } from './lookupSheets';
import { ResultCard } from './ResultCard';

const MODES = [
  { value: 'name', label: '按名称查' },
  { value: 'customer', label: '选客户查' },
] as const;

/** Looks companies up in the registry and writes their address, legal person and telephone into leads. */
export function OutcallCompanySearchPage() {
  const router = useSafeRouter();
  const back = useBackOrCustomerList();
  const [lookup] = useState(() => new CompanySearch());
  const { leads, hasFailed, selected, entries, isBusy, isFilling, choice, waiting } = useWatched(lookup);
  useEffect(() => void lookup.loadLeads(), [lookup]);
  useOnDataOutdated(lookup.loadLeads);
  const [mode, setMode] = useState<(typeof MODES)[number]['value']>('name');
  const [name, setName] = useState('');
  const onRetry = hasFailed ? lookup.loadLeads : undefined;
  const ticked = tickedEntries(entries).length;

  return (
    <Screen still>
      <ScreenHeader
        title="工商信息查询"
        onBack={back}
        actions={[
          {
            label: '记录',
            icon: 'clock-rotate-left',
            withLabel: true,
            onPress: () => router.push('/company-search-records'),
          },
        ]}
      />
      <View style={[styles.line, styles.modes]}>
        <View style={styles.grow}>
          <Segmented options={MODES} value={mode} onChange={setMode} />
        </View>
        <Text color={colors.textSecondary}>{`${entries.length}/${MOST_LOOKUPS}`}</Text>
      </View>
      {mode === 'name' ? (
        <View style={styles.search}>
          <SearchBox
            placeholder="输入公司名称，如：喀什XX商贸有限公司"
            button="搜索"
            buttonState={isBusy ? 'busy' : undefined}
            value={name}
            onChange={setName}
            onSubmit={(text) => lookup.lookUpName(text, () => setName(''))}
          />
          <Text variant="small" color={colors.textMuted}>
            {`每搜一次加入下方列表，最多 ${MOST_LOOKUPS} 条，查完勾选后一键填写`}
          </Text>
        </View>
      ) : (
        <View style={styles.leads}>
          <LeadChooser
            leads={leads}
            onRetry={onRetry}
            placeholder="搜索线索客户"
            detail="address"
            multi
            selected={selected}
            onChange={lookup.select}
          >
            <View style={styles.line}>
              <Text color={colors.textSecondary} style={styles.grow}>
                {`已选 ${selected.length}/${MOST_LOOKUPS}`}
              </Text>
              <Button
                label="开始查询"
                small
                busy={isBusy}
                disabled={selected.length === 0}
                onPress={lookup.lookUpLeads}
              />
            </View>
          </LeadChooser>
        </View>
      )}
      {(mode === 'name' || entries.length > 0) && (
        <ScrollView style={styles.grow} contentContainerStyle={styles.cards}>
          {entries.map((entry) => (
            <ResultCard key={entry.key} entry={entry} onToggle={lookup.toggle} onRemove={lookup.remove} />
          ))}
          {entries.length === 0 && (
            <EmptyState icon="building" title="还没有查询记录" hint="在上方输入公司名称开始查询" />
          )}
        </ScrollView>
      )}
      {entries.length > 0 && (
        <SelectionBar
          edge="bottom"
          marks={[]}
          count={`已勾选 ${ticked} 条`}
          actions={[
            { label: '清空', onPress: lookup.clear },
            {
              label: '一键填写',
              kind: 'filled',
              disabled: ticked === 0,
              busy: isFilling,
              onPress: lookup.fillTicked,
            },
          ]}
        />
      )}
      {choice && (
        <CandidateSheet
          candidates={choice.candidates}
          onChoose={lookup.chooseCandidate}
          onCancel={lookup.closeSheets}
        />
      )}
      {waiting && (
        <TargetSheet
          key={waiting.key}
          leads={leads}
          onRetry={onRetry}
          source={waiting.name}
          onChoose={lookup.chooseLead}
          onCancel={lookup.closeSheets}
        />
      )}
    </Screen>
  );
}

const styles = StyleSheet.create({
  line: { flexDirection: 'row', alignItems: 'center', gap: space.m },
  modes: { paddingHorizontal: space.l, paddingTop: space.s },
  grow: { flex: 1 },
  search: { gap: space.s, paddingHorizontal: space.l, paddingTop: space.s },
  /** When the keyboard opens, the results shrink, and the search keeps two rows. */
  leads: { flex: 1.2, minHeight: 210 },
  cards: { flexGrow: 1, gap: space.m, paddingHorizontal: space.l, paddingVertical: space.m },
});
