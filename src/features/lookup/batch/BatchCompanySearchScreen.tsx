import { useDeferredValue, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { useOnFocus } from '@/core/navigation/focus';
import { useNetBack } from '@/core/navigation/safeRouter';
import { dismissKeyboard } from '@/platform/keyboard';
import { LoadFailure, StaleDataBanner } from '@/records/base/answers/Unanswered';
import { useOnDataOutdated } from '@/records/upkeep/useOnDataOutdated';
import {
  CheckMark,
  colors,
  EmptyState,
  KeyboardAwareList,
  Loading,
  MIN_TOUCH_SIZE,
  PickRow,
  Screen,
  ScreenHeader,
  SearchBox,
  space,
  Text,
  Touchable,
} from '@/ui';

import { BatchSearch, MOST_SELECTED } from './BatchSearch';
import { ResultSheet } from './ResultSheet';

const ROW_HEIGHT = 52;
const rowLayout = (_: unknown, index: number) => ({ length: ROW_HEIGHT, offset: ROW_HEIGHT * index, index });
/** Reuses the views of rows when the filter shows other leads. */
const placeOf = (_: unknown, index: number) => String(index);

/** Looks up several leads in the registry and fills in what was found. */
export function BatchCompanySearchScreen() {
  const back = useNetBack('/');
  const [batch] = useState(() => new BatchSearch());
  const { leads, isWhole, isLoading, filter, shown, selected, rows, progress } = useWatched(batch);
  const listed = useDeferredValue(leads && shown);

  useOnFocus(() => void batch.load());
  useOnDataOutdated(batch.load);

  const count = selected.length;
  const isAll = count > 0 && count === shown.length;
  const idleLabel = count > 0 ? `查询(${count})` : '批量查询';
  const run = {
    label: progress ? '查询中...' : idleLabel,
    disabled: !!progress,
    color: count > 0 ? undefined : colors.textMuted,
    onPress() {
      dismissKeyboard();
      void batch.run();
    },
  };

  return (
    <Screen backgroundColor={colors.surface}>
      <ScreenHeader title="批量企业查询" onBack={back} actions={[run]} />
      {!isWhole && !!leads?.length && <StaleDataBanner onRetry={batch.load} busy={isLoading} />}
      <View style={styles.top}>
        <SearchBox value={filter} onChange={batch.setFilter} placeholder="搜索客户名称..." />
        <View style={styles.selection}>
          <Touchable
            role="checkbox"
            aria-checked={isAll}
            aria-label="全选"
            repeat
            onPress={batch.toggleAll}
            style={styles.all}
          >
            <CheckMark checked={isAll} square />
            <Text>全选</Text>
          </Touchable>
          <Text variant="small" color={colors.textMuted}>
            已选 {count}/{Math.min(shown.length, MOST_SELECTED)}（最多{MOST_SELECTED}个）
          </Text>
        </View>
      </View>
      {/* Inside its own view, so that the list isn't rendered again for each letter and each step of progress. */}
      <View style={styles.list}>
        <KeyboardAwareList
          initialNumToRender={14}
          windowSize={3}
          data={listed}
          keyExtractor={placeOf}
          renderItem={({ item }) => (
            <PickRow item={item} selected={selected.includes(item.value)} multi onPress={batch.toggle} />
          )}
          getItemLayout={rowLayout}
          keyboardShouldPersistTaps="handled"
          keyboardDismissMode="on-drag"
          ListEmptyComponent={
            !listed || (isLoading && !isWhole) ? (
              <Loading />
            ) : leads?.length || isWhole ? (
              <EmptyState icon="users" title="暂无客户数据" />
            ) : (
              <LoadFailure onRetry={batch.load} />
            )
          }
        />
      </View>
      {rows && (
        <ResultSheet rows={rows} progress={progress} onFill={batch.fill} onClose={batch.closeResults} />
      )}
    </Screen>
  );
}

const styles = StyleSheet.create({
  list: { flex: 1 },
  top: {
    paddingHorizontal: space.l,
    paddingTop: space.m,
    borderBottomWidth: 1,
    borderBottomColor: colors.border,
  },
  selection: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  all: { flexDirection: 'row', alignItems: 'center', gap: space.s, minHeight: MIN_TOUCH_SIZE },
});
