import { StyleSheet, View } from 'react-native';

import { UNKNOWN_FIGURE } from '@/core/lib/figures';
import { useBackOrCustomerList } from '@/core/navigation/customerListRoute';
import { useOnNetworkBack } from '@/core/navigation/focus';
import { useFocusLoad } from '@/core/navigation/useFocusLoad';
import { FailureBanner } from '@/records/base/answers/Unanswered';
import { askToClearAll } from '@/records/upkeep/askToClear';
import {
  Badge,
  colors,
  EmptyState,
  hues,
  Icon,
  iconSize,
  ListCard,
  List,
  Loading,
  Screen,
  ScreenHeader,
  showAlert,
  space,
  Text,
} from '@/ui';

import { loadUserStats, type UserStatsRow } from './userStats';

const BADGES = [
  { field: 'customerCount', label: '正式客户', icon: 'building', hue: hues.primary },
  { field: 'leadCount', label: '线索客户', icon: 'seedling', hue: hues.success },
  { field: 'visitCount', label: '跟进', icon: 'clipboard-list', hue: hues.purple },
  { field: 'fuelCount', label: '油费', icon: 'gas-pump', hue: hues.orange },
  { field: 'photoCount', label: '照片', icon: 'camera', hue: hues.cyan },
] as const;

function tellFailure(error: unknown): void {
  console.error('[UserQuery] Failed to load user stats:', error);
  showAlert('加载失败', String(error));
}

export function UserQueryScreen() {
  const back = useBackOrCustomerList();
  const { data, running, reload } = useFocusLoad(loadUserStats, tellFailure);
  useOnNetworkBack(() => data?.isWhole || reload());
  const rows = data?.rows ?? [];

  return (
    <Screen>
      <ScreenHeader
        title="用户查询"
        onBack={back}
        actions={[
          {
            label: '清除所有数据',
            icon: 'trash-can',
            color: hues.danger.strong,
            onPress: () => void askToClearAll(reload),
          },
        ]}
      />
      {!running && !data?.isWhole && <FailureBanner onRetry={reload} />}
      {running ? (
        <Loading text="加载中..." />
      ) : rows.length > 0 || !data?.isWhole ? (
        <List
          data={rows}
          keyExtractor={(_, index) => String(index)}
          renderItem={({ item }) => <UserCard row={item} />}
          ListHeaderComponent={
            <Text variant="emphasis">{`所有用户 (${rows.length || UNKNOWN_FIGURE})`}</Text>
          }
          contentContainerStyle={styles.list}
        />
      ) : (
        <EmptyState icon="users-slash" title="暂无用户数据" hint="还没有任何用户录入数据" />
      )}
    </Screen>
  );
}

function UserCard({ row }: { row: UserStatsRow }) {
  return (
    <ListCard>
      <View style={styles.card}>
        <Icon name="circle-user" size={iconSize.tab} color={hues.primary.bright} />
        <View style={styles.texts}>
          <Text variant="emphasis" numberOfLines={2}>
            {row.userName}
          </Text>
          <View style={styles.badges}>
            {BADGES.filter(({ field }) => (row[field] ?? 0) > 0).map(({ field, label, icon, hue }) => (
              <Badge
                key={field}
                label={`${row[field]} ${label}`}
                icon={icon}
                bg={hue.tint}
                text={hue.strong}
              />
            ))}
          </View>
        </View>
        <View style={styles.total}>
          <Text variant="figure" color={hues.primary.strong}>
            {row.totalCount}
          </Text>
          <Text variant="caption" color={colors.textMuted}>
            条记录
          </Text>
        </View>
      </View>
    </ListCard>
  );
}

const styles = StyleSheet.create({
  list: { padding: space.l, gap: space.m },
  card: { flexDirection: 'row', alignItems: 'center', gap: space.m },
  texts: { flex: 1, gap: space.xs },
  badges: { flexDirection: 'row', flexWrap: 'wrap', gap: space.xs },
  total: { alignItems: 'center' },
});
