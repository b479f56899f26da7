import { useEffect, useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { useNetBack, useSafeRouter } from '@/core/navigation/safeRouter';
import { dismissKeyboard } from '@/platform/keyboard';
import {
  colors,
  EmptyState,
  Icon,
  ListCard,
  Loading,
  MIN_TOUCH_SIZE,
  Screen,
  ScreenHeader,
  SearchBox,
  space,
  Text,
  Touchable,
} from '@/ui';

import { CompanySearch } from './CompanySearch';
import { ResultCard } from './ResultCard';

/** Looks one company up by its name. */
export function CompanySearchScreen() {
  const router = useSafeRouter();
  const back = useNetBack('/');
  const [lookup] = useState(() => new CompanySearch());
  const { text, searched, isSearching, result, suggestions, isSuggesting, isFilling } = useWatched(lookup);
  useEffect(() => lookup.leave, [lookup]);

  const search = (name: string) => {
    dismissKeyboard();
    void lookup.search(name);
  };
  const idleButton = text.trim() ? undefined : 'disabled';

  return (
    <Screen>
      <ScreenHeader
        title="企业工商查询"
        onBack={back}
        actions={[
          { label: '批量查询', icon: 'list-check', onPress: () => router.push('/batch-company-search') },
          {
            label: '查询记录',
            icon: 'clock-rotate-left',
            onPress: () => router.push('/company-search-records'),
          },
        ]}
      />
      <View style={styles.search}>
        <SearchBox
          value={text}
          onChange={lookup.type}
          onSubmit={search}
          onClear={lookup.clear}
          placeholder="输入企业名称查询工商信息"
          button="查询"
          buttonState={isSearching ? 'busy' : idleButton}
          loading={isSuggesting}
          verbatim
        />
      </View>
      <ScrollView contentContainerStyle={styles.content}>
        {suggestions.length > 0 && <Suggestions names={suggestions} onChoose={search} />}
        {isSearching && <Loading text="正在查询企业信息..." />}
        {!searched && (
          <EmptyState
            icon="building"
            title="企业工商信息查询"
            hint={'输入企业名称，自动查询法人代表、\n联系电话、注册地址等工商信息'}
          />
        )}
        {result && <ResultCard info={result} isFilling={isFilling} onFill={lookup.fill} />}
      </ScrollView>
    </Screen>
  );
}

function Suggestions({ names, onChoose }: { names: string[]; onChoose: (name: string) => void }) {
  return (
    <ListCard>
      <Text variant="small" color={colors.textMuted}>
        找到 {names.length} 个相关企业，点击直接查询
      </Text>
      <View>
        {names.map((name, index) => (
          <Touchable key={index} aria-label={name} onPress={() => onChoose(name)} style={styles.suggestion}>
            <Icon name="building" color={colors.disabled} />
            <Text numberOfLines={2} style={styles.name}>
              {name}
            </Text>
          </Touchable>
        ))}
      </View>
    </ListCard>
  );
}

const styles = StyleSheet.create({
  search: { paddingHorizontal: space.l, paddingVertical: space.m },
  content: { gap: space.m, paddingHorizontal: space.l, paddingBottom: space.l },
  suggestion: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.m,
    minHeight: MIN_TOUCH_SIZE,
    paddingVertical: space.xs,
  },
  name: { flex: 1 },
});
