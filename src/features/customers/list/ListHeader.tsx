import { useEffect, useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { Button, colors, hues, SearchBox, space, Text } from '@/ui';

import { dropSearchesOfOthers, listSearches } from '../searches';

interface ListHeaderProps {
  /** The search that is applied. */
  keyword: string;
  onSearch: (keyword: string) => unknown;
  isReadingVisits: boolean;
  batchMode: boolean;
  onLeaveBatch: () => void;
  onOpenMap: () => void;
}

export function ListHeader(props: ListHeaderProps) {
  const { keyword, onSearch, isReadingVisits, batchMode, onLeaveBatch, onOpenMap } = props;
  return (
    <View style={styles.header}>
      <View style={styles.titleRow}>
        <Text variant="heading" role="heading">
          客户列表
        </Text>
        {isReadingVisits && (
          <View style={styles.reading} role="status">
            <ActivityIndicator size="small" color={hues.primary.bright} />
            <Text variant="caption" color={colors.textMuted} numberOfLines={1} style={styles.readingText}>
              读取跟进记录…
            </Text>
          </View>
        )}
        {batchMode ? (
          <Button label="取消" kind="soft" tone="neutral" small onPress={onLeaveBatch} />
        ) : (
          <Button label="客户分布" kind="soft" small icon="map-location-dot" onPress={onOpenMap} />
        )}
      </View>
      <CustomerSearch keyword={keyword} onSearch={onSearch} />
    </View>
  );
}

/** Searches on submit, not while typing, and suggests recent searches. */
function CustomerSearch({ keyword, onSearch }: Pick<ListHeaderProps, 'keyword' | 'onSearch'>) {
  const [typed, setTyped] = useState(keyword);
  const [applied, setApplied] = useState(keyword);
  const [history, setHistory] = useState<string[]>([]);
  useEffect(() => void dropSearchesOfOthers().then(listSearches.read).then(setHistory), []);

  // A search that was restored or cleared elsewhere shows in the box.
  if (applied !== keyword) {
    setApplied(keyword);
    setTyped(keyword);
  }

  const keepHistory = (entries: string[]) => {
    setHistory(entries);
    void listSearches.save(entries);
  };
  const change = (text: string) => {
    setTyped(text);
    if (!text.trim() && keyword) void onSearch('');
  };
  const search = (text: string) => {
    const term = text.trim();
    if (term) keepHistory(listSearches.with(history, term));
    return onSearch(term);
  };
  return (
    <SearchBox
      value={typed}
      onChange={change}
      onSubmit={search}
      placeholder="搜索名称/电话/地址/备注/公司名..."
      button="搜索"
      history={{ entries: history, onClear: () => keepHistory([]), onChoose: onSearch }}
    />
  );
}

const styles = StyleSheet.create({
  header: { gap: space.s, zIndex: 1 },
  titleRow: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: space.s },
  reading: { flex: 1, flexDirection: 'row', alignItems: 'center', gap: space.xs },
  readingText: { flexShrink: 1 },
});
