import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { useNetBack } from '@/core/navigation/safeRouter';
import { useFocusLoad } from '@/core/navigation/useFocusLoad';
import { firstTruthy } from '@/records/base/fields';
import type { DuplicateGroup } from '@/records/duplicates/merge';
import {
  Banner,
  EmptyState,
  hues,
  List,
  Loading,
  radius,
  Screen,
  ScreenHeader,
  showAlert,
  space,
} from '@/ui';

import { GroupCard } from './GroupCard';
import { MergeSheet } from './MergeSheet';
import { getCustomerDisplayName, loadGroups, type MergePair, mergePair, pairFor } from './mergeView';

const FAILURE = '加载重复客户失败';

/** Finds duplicate customers and merges them in pairs. */
export function CustomerMergePage() {
  const back = useNetBack('/');
  const { data, running, hasFailed, reload } = useFocusLoad(loadGroups, (error) =>
    console.error(`${FAILURE}:`, error),
  );
  const [pair, setPair] = useState<MergePair | null>(null);
  const [isBusy, setBusy] = useState(false);
  const groups = data ?? [];

  const choosePair = (group: DuplicateGroup) => {
    const { customers } = group;
    if (customers.length === 2) return setPair(pairFor(group, customers[0]!));
    showAlert(
      '选择保留客户',
      `有${customers.length}个重复客户，请选择要保留的主客户`,
      customers.map((customer) => ({
        text: getCustomerDisplayName(customer),
        onPress: () => setPair(pairFor(group, customer)),
      })),
    );
  };

  const handleMerge = async ({ primary, secondary }: MergePair) => {
    setBusy(true);
    const problem = await mergePair({ primary, secondary });
    setBusy(false);
    if (problem) return showAlert('合并失败', problem);
    const name = firstTruthy(primary, 'shop_sign_name', 'name', 'phone') ?? getCustomerDisplayName(primary);
    showAlert('合并成功', `已将客户合并到「${String(name)}」`);
    setPair(null);
    reload();
  };

  const retry = { label: '重试', onPress: reload };
  const involved = groups.reduce((sum, { customers }) => sum + customers.length, 0);
  return (
    <Screen>
      <ScreenHeader title="客户合并" subtitle="检测重复客户并合并，避免数据冗余" onBack={back} />
      {hasFailed && !running && groups.length > 0 && <Banner tone="danger" text={FAILURE} action={retry} />}
      <List
        data={running ? [] : groups}
        keyExtractor={({ type, key }) => `${type}:${key}`}
        renderItem={({ item }) => <GroupCard group={item} onMerge={choosePair} />}
        initialNumToRender={3}
        contentContainerStyle={styles.rows}
        ListHeaderComponent={
          !running && groups.length > 0 ? (
            <View style={styles.found}>
              <Banner tone="warning" text={`发现 ${groups.length} 组重复客户，共涉及 ${involved} 个客户`} />
            </View>
          ) : null
        }
        ListEmptyComponent={
          running ? (
            <Loading text="正在检测重复客户..." />
          ) : hasFailed ? (
            <EmptyState icon="triangle-exclamation" title={FAILURE} action={retry} />
          ) : (
            <EmptyState
              icon="circle-check"
              iconColor={hues.success.bright}
              title="没有发现重复客户"
              hint="所有客户数据都是独立的，无需合并"
            />
          )
        }
      />
      {pair && (
        <MergeSheet
          pair={pair}
          isBusy={isBusy}
          onSwap={() => setPair({ primary: pair.secondary, secondary: pair.primary })}
          onConfirm={() => handleMerge(pair)}
          onClose={() => setPair(null)}
        />
      )}
    </Screen>
  );
}

const styles = StyleSheet.create({
  rows: { flexGrow: 1, gap: space.m, padding: space.l },
  found: { borderRadius: radius.field, overflow: 'hidden' },
});
