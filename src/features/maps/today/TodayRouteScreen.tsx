import { useEffect, useEffectEvent, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { useOnNetworkBack } from '@/core/navigation/focus';
import { useNetBack, useSafeSearchParams } from '@/core/navigation/safeRouter';
import { LoadFailure } from '@/records/base/answers/Unanswered';
import {
  Button,
  colors,
  EmptyState,
  hues,
  IconButton,
  Loading,
  radius,
  Screen,
  shadow,
  space,
  Text,
} from '@/ui';

import { formatDistanceKm } from '../distances';
import { MapView } from '../page/MapView';
import { useWebKey } from '../page/useWebKey';
import { AddStopsSheet } from './AddStopsSheet';
import { generateAmapHtml } from './page';
import { StopPanel } from './StopPanel';
import { isLocated, routeLength } from './stops';
import { TodayRoute } from './TodayRoute';

export function TodayRouteScreen() {
  const { customerIds } = useSafeSearchParams<{ customerIds: string }>();
  const goBack = useNetBack('/');
  const webKey = useWebKey();
  const [route] = useState(() => new TodayRoute());
  const { stops, isLoading, hasFailed, position, candidates } = useWatched(route);

  useEffect(() => void route.locateOnce(), [route]);
  const load = () => route.load(String(customerIds ?? ''));
  const loadNow = useEffectEvent(load);
  useEffect(() => void loadNow(), [customerIds]);
  useOnNetworkBack(() => hasFailed && load());

  return (
    <Screen still>
      {stops.length > 0 ? (
        <>
          <MapView
            title="今日路线"
            html={webKey === null ? null : generateAmapHtml(stops, position, webKey)}
            onReady={(send) => route.attach(send)}
            onMessage={(message) => route.handleMessage(message)}
          />
          <StopPanel route={route} stops={stops} />
        </>
      ) : isLoading ? (
        <Loading text="加载中..." />
      ) : (
        <View style={styles.empty}>
          {hasFailed ? (
            <LoadFailure onRetry={load} />
          ) : (
            <EmptyState icon="route" title="今日路线" hint="点击右上角「添加」按钮，选择客户规划路线" />
          )}
          <Button label="添加客户" icon="plus" onPress={() => route.offerCandidates()} />
          <Button label="返回" kind="outline" onPress={goBack} />
        </View>
      )}
      <View style={styles.top} pointerEvents="box-none">
        <IconButton icon="chevron-left" label="返回" kind="floating" onPress={goBack} />
        {stops.length > 0 && <Summary route={route} />}
      </View>
      {candidates && <AddStopsSheet candidates={candidates} onDone={(chosen) => route.add(chosen)} />}
    </Screen>
  );
}

function Summary({ route }: { route: TodayRoute }) {
  const { stops, position } = useWatched(route);
  const unlocated = stops.filter((stop) => !isLocated(stop)).length;
  const length = routeLength(stops, position);
  return (
    <View style={styles.summary}>
      <View style={styles.figures}>
        <Text variant="badge">{`${stops.length} 个站点`}</Text>
        {length > 0 && (
          <Text variant="badge" color={hues.primary.strong}>{`约 ${formatDistanceKm(length)}`}</Text>
        )}
        {unlocated > 0 && (
          <Text variant="small" color={hues.warning.strong}>{`${unlocated} 个无坐标，无法规划`}</Text>
        )}
      </View>
      <IconButton icon="rotate" label="重新定位" tone="primary" onPress={() => route.locateAgain()} />
    </View>
  );
}

const styles = StyleSheet.create({
  empty: { flex: 1, justifyContent: 'center', gap: space.m, paddingHorizontal: space.xxl },
  top: {
    position: 'absolute',
    top: space.s,
    left: space.m,
    right: space.m,
    flexDirection: 'row',
    gap: space.s,
  },
  summary: {
    flex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    paddingLeft: space.m,
    backgroundColor: colors.surface,
    borderRadius: radius.field,
    ...shadow.float,
  },
  figures: { flex: 1, flexDirection: 'row', flexWrap: 'wrap', columnGap: space.m },
});
