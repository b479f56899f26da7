import { useEffect, useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { useOnNetworkBack } from '@/core/navigation/focus';
import { useNetBack } from '@/core/navigation/safeRouter';
import { lookUp } from '@/records/base/fields';
import {
  Button,
  type ButtonProps,
  colors,
  EmptyState,
  Loading,
  MapPill,
  Screen,
  ScreenHeader,
  space,
} from '@/ui';

import { MapView } from '../page/MapView';
import { AdHocRoute } from './AdHocRoute';
import { isLocated } from './entries';
import { routePage } from './page';
import { EntrySheet, ListSheet, NotLoaded } from './sheets';

const SCOPE_LABELS = { all: '全部可见', self: '仅本人', team: '本团队', own_group: '本小组' };

export function TempCustomerRouteScreen() {
  const goBack = useNetBack('/');
  const [route] = useState(() => new AdHocRoute());
  const { entries, isListed, segments, scope, webKey, securityCode, isLoading, isOffline, sheet } =
    useWatched(route);
  useEffect(() => void route.load(), [route]);
  useOnNetworkBack(() => (isListed && webKey !== null) || route.load());

  if (isOffline) {
    return (
      <Screen style={styles.middle}>
        <EmptyState
          icon="route"
          title="客户路线图仅网络版可用"
          hint="请切换到网络版后使用批量导入、地图打点与导航功能。"
          action={{ label: '返回', onPress: goBack }}
        />
      </Screen>
    );
  }

  const located = entries.filter(isLocated).length;
  const counts = [
    `${located}/${entries.length} 已定位`,
    located < entries.length && `${entries.length - located} 条待解析`,
    segments.length > 0 && `已算 ${segments.length} 段距离`,
  ];
  return (
    <Screen still safeAreaEdges={['left', 'right', 'bottom']}>
      <ScreenHeader
        title="客户路线图"
        subtitle={lookUp(SCOPE_LABELS, scope) ?? '自定义范围'}
        onBack={goBack}
      />
      <Actions route={route} />
      <View style={styles.middle}>
        {isLoading ? (
          <Loading />
        ) : !isListed || webKey === null ? (
          <NotLoaded route={route} />
        ) : webKey ? (
          <MapView title="客户路线图" html={routePage(entries, webKey, securityCode)} />
        ) : (
          <EmptyState icon="map-location-dot" title="未配置高德 Web Key，地图暂不可用" />
        )}
        {isListed && (
          <View style={styles.counts} pointerEvents="none">
            <MapPill text={counts.filter(Boolean).join(' · ')} />
          </View>
        )}
      </View>
      {sheet === 'entry' && <EntrySheet route={route} />}
      {sheet === 'list' && <ListSheet route={route} />}
    </Screen>
  );
}

function Actions({ route }: { route: AdHocRoute }) {
  const actions: ButtonProps[] = [
    { label: '录入名单', icon: 'plus', onPress: () => route.open('entry') },
    { label: '导入表格', icon: 'upload', onPress: () => route.importTable() },
    { label: '解析位置', icon: 'location-crosshairs', onPress: () => route.resolve() },
    { label: '计算距离', icon: 'route', onPress: () => route.measure() },
    { label: '一键导航', icon: 'diamond-turn-right', tone: 'success', onPress: () => route.navigate() },
    { label: '名单列表', icon: 'clipboard-list', onPress: () => route.open('list') },
  ];
  return (
    <ScrollView
      horizontal
      showsHorizontalScrollIndicator={false}
      style={styles.strip}
      contentContainerStyle={styles.actions}
    >
      {actions.map((action) => (
        <Button key={action.label} kind="soft" small {...action} />
      ))}
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  middle: { flex: 1, justifyContent: 'center' },
  strip: { flexGrow: 0, backgroundColor: colors.surface },
  actions: { gap: space.s, paddingHorizontal: space.m, paddingVertical: space.s },
  // Stays above the map's scale.
  counts: {
    position: 'absolute',
    left: space.m,
    right: space.m,
    bottom: space.xxl,
    alignItems: 'flex-start',
  },
});
