import { useState } from 'react';
import { StyleSheet } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { useOnFocus } from '@/core/navigation/focus';
import { useNetBack } from '@/core/navigation/safeRouter';
import { EmptyState, hues, List, Loading, Screen, ScreenHeader, space } from '@/ui';

import type { CompanyInfo } from '../companyInfo';
import { DetailSheet } from './DetailSheet';
import { History } from './History';
import { RecordCard } from './RecordCard';

/** Number of cards drawn at once; more than fit on a screen. */
const FIRST_CARDS = 4;

/** Lists the companies looked up on this phone, newest first. */
export function CompanySearchRecordsScreen() {
  const back = useNetBack('/');
  const [history] = useState(() => new History());
  const { records, isLoading } = useWatched(history);
  const [opened, setOpened] = useState<CompanyInfo | null>(null);

  useOnFocus(() => void history.load());

  const clear = { label: '清空', color: hues.danger.strong, onPress: history.askToClear };
  return (
    <Screen>
      <ScreenHeader title="工商查询记录" onBack={back} actions={records.length > 0 ? [clear] : []} />
      <List
        data={records}
        keyExtractor={({ id, companyName }) => `${id} ${companyName}`}
        renderItem={({ item }) => (
          <RecordCard record={item} onOpen={setOpened} onDelete={history.askToDelete} />
        )}
        initialNumToRender={FIRST_CARDS}
        contentContainerStyle={styles.list}
        ListEmptyComponent={
          isLoading ? (
            <Loading text="加载中..." />
          ) : (
            <EmptyState
              icon="clock-rotate-left"
              title="暂无查询记录"
              hint="在线索客户名单中点击工商信息按钮查询"
            />
          )
        }
      />
      {opened && <DetailSheet info={opened} onClose={() => setOpened(null)} />}
    </Screen>
  );
}

const styles = StyleSheet.create({ list: { gap: space.m, padding: space.l } });
