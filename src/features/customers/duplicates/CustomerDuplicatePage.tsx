import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { useNetBack } from '@/core/navigation/safeRouter';
import { getAppModeOr } from '@/core/session/connectionMode';
import { dismissKeyboard } from '@/platform/keyboard';
import type { DupCustomer, DuplicateSearchResult } from '@/records/duplicates/duplicateCheck';
import {
  Button,
  Chip,
  colors,
  EmptyState,
  List,
  Loading,
  Screen,
  ScreenHeader,
  SearchBox,
  space,
  Text,
} from '@/ui';

import { DuplicateLookup } from './DuplicateLookup';
import { FoundCard } from './FoundCard';

const HINT = '提示：输入简称可查出所有包含该词的客户；输入完整公司全名则只显示完全一致的那一条。';
const MATCHES = {
  exact: '（按完整名称精确匹配）',
  like: '（名称包含匹配）',
  empty: '（名称包含匹配）',
  number: '',
};
const NONE: readonly DupCustomer[] = [];

/** Checks whether a company is already somebody's customer. */
export function CustomerDuplicatePage() {
  const [lookup] = useState(() => new DuplicateLookup());
  const { keyword, isSearching, result, history } = useWatched(lookup);
  const [backRoute, setBackRoute] = useState('/network/stats');
  const back = useNetBack(backRoute);
  useEffect(() => {
    void lookup.loadHistory();
    void getAppModeOr('network').then((mode) => mode !== 'network' && setBackRoute('/stats'));
  }, [lookup]);

  const search = (text: string) => {
    dismissKeyboard();
    void lookup.search(text);
  };
  const answer = isSearching || result?.failed ? null : result;

  return (
    <Screen>
      <ScreenHeader title="客户查重" onBack={back} />
      <View style={styles.search}>
        <SearchBox
          value={keyword}
          onChange={lookup.type}
          onSubmit={search}
          placeholder="输入客户简称或公司全名"
          button="查询"
          autoFocus
        />
      </View>
      <List
        data={answer?.list ?? NONE}
        keyExtractor={({ id, source }) => `${source ?? ''}:${id}`}
        renderItem={({ item }) => <FoundCard found={item} />}
        initialNumToRender={4}
        keyboardShouldPersistTaps="handled"
        keyboardDismissMode="on-drag"
        contentContainerStyle={styles.rows}
        ListHeaderComponent={
          <View style={styles.head}>
            {history.length > 0 && (
              <History entries={history} onChoose={search} onClear={lookup.clearHistory} />
            )}
            <Text variant="caption" color={colors.textMuted}>
              {HINT}
            </Text>
            {answer && (
              <Text variant="small" strong color={colors.textSecondary}>
                {`${countOf(answer)}${MATCHES[answer.matchMode]}`}
              </Text>
            )}
          </View>
        }
        ListEmptyComponent={
          isSearching ? (
            <Loading text="检索中…" />
          ) : result?.failed ? (
            <EmptyState icon="triangle-exclamation" title="查重失败，请检查网络后重试" />
          ) : result ? (
            <EmptyState icon="folder-open" title="没有找到匹配的客户" />
          ) : (
            <EmptyState icon="magnifying-glass" title="输入关键词开始查重" />
          )
        }
      />
    </Screen>
  );
}

const countOf = ({ list, total }: DuplicateSearchResult): string =>
  total > list.length ? `共 ${total} 条，显示前 ${list.length} 条` : `共 ${list.length} 条`;

type HistoryProps = { entries: readonly string[]; onChoose: (entry: string) => void; onClear: () => void };

function History({ entries, onChoose, onClear }: HistoryProps) {
  return (
    <View>
      <View style={styles.caption}>
        <Text variant="small" color={colors.textMuted}>
          历史查重
        </Text>
        <Button label="清空" kind="text" small onPress={onClear} />
      </View>
      <View style={styles.chips}>
        {entries.map((entry) => (
          <View key={entry} style={styles.chip}>
            <Chip label={entry} onPress={() => onChoose(entry)} />
          </View>
        ))}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  search: { paddingHorizontal: space.l, paddingTop: space.m, paddingBottom: space.xs },
  rows: { flexGrow: 1, gap: space.m, padding: space.l, paddingTop: space.s },
  head: { gap: space.s },
  caption: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  chips: { flexDirection: 'row', flexWrap: 'wrap', columnGap: space.s },
  chip: { maxWidth: '100%' },
});
