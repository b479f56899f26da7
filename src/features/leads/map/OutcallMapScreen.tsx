import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { UNKNOWN_FIGURE } from '@/core/lib/figures';
import { useWatched } from '@/core/lib/Watched';
import { useNetBack, useSafeRouter } from '@/core/navigation/safeRouter';
import { BELOW_SEARCH_BAR, MapSearchBar, MapView, useWebKey } from '@/features/maps/views';
import { FailureBanner, StaleDataPill } from '@/records/base/answers/Unanswered';
import { useOnDataOutdated } from '@/records/upkeep/useOnDataOutdated';
import {
  colors,
  MAP_BUTTON_COLUMN_WIDTH,
  MapButton,
  MapLegend,
  radius,
  Screen,
  shadow,
  SoftCover,
  space,
  StatTile,
  Text,
} from '@/ui';

import { LeadFilterSheet } from './filters/LeadFilterSheet';
import { LeadMap } from './LeadMap';
import { LeadSheet } from './LeadSheet';
import { generateAmapHtml } from './page/page';

export function OutcallMapScreen() {
  const router = useSafeRouter();
  const goBack = useNetBack('/outcall-list');
  const webKey = useWebKey();
  const [map] = useState(() => new LeadMap());
  const { leads, isLoading, isWhole, location, markers, statusCounts, filterCount, selected } =
    useWatched(map);
  const [isFiltering, setFiltering] = useState(false);
  const [pageCount, setPageCount] = useState(0);

  useEffect(() => {
    void map.start();
    return () => map.close();
  }, [map]);

  useOnDataOutdated(map.renew);
  /** Reloads the map page, too. */
  const refresh = () => {
    setPageCount(pageCount + 1);
    return map.refresh();
  };
  const isUnknown = !isWhole && leads.length === 0;

  const openDetail = (id: string) => {
    map.closeSheet();
    router.push('/outcall-customer-detail', { id });
  };

  return (
    <Screen still>
      <View style={styles.map}>
        <MapView
          key={pageCount}
          title="外呼地图"
          html={webKey === null ? null : generateAmapHtml([], null, webKey)}
          onReady={(send) => map.attach(send)}
          onMessage={(message) => map.handleMessage(message, openDetail)}
          failure={{
            title: '地图组件加载失败',
            hint: '您可以使用外部浏览器查看地图，或使用列表视图',
            action: { label: '外部浏览器打开', onPress: () => map.openExternalMap() },
          }}
          over={leads.length === 0 && isWhole && !isLoading && <NoLeads />}
        />
      </View>
      {isUnknown && !isLoading && <FailureBanner onRetry={refresh} />}
      <View style={styles.counts}>
        <StatTile label="加载客户" value={isUnknown ? UNKNOWN_FIGURE : markers.length} />
        {statusCounts.map(({ key, label, count, color }) => (
          <StatTile key={key} label={label} value={isUnknown ? UNKNOWN_FIGURE : count} color={color} />
        ))}
      </View>
      {!selected && !isUnknown && (
        <View style={styles.legend} pointerEvents="box-none">
          {!isWhole && <StaleDataPill onRetry={map.renew} />}
          <View pointerEvents="none">
            <MapLegend title="按状态" rows={statusCounts} />
          </View>
        </View>
      )}
      <View style={styles.buttons} pointerEvents="box-none">
        <MapButton icon="location-crosshairs" label="定位" onPress={() => map.showOrFindUser()} />
        <MapButton icon="rotate" label="刷新" onPress={refresh} />
        <MapButton icon="sliders" label="筛选" count={filterCount} onPress={() => setFiltering(true)} />
      </View>
      {isLoading && <SoftCover text="加载地图中..." />}
      <MapSearchBar items={markers} onPick={({ id }) => map.centreOn(id)} onBack={goBack} closesOnLeave />

      {selected && (
        <LeadSheet
          lead={selected}
          location={location}
          onOpenDetail={() => openDetail(selected.id)}
          onClose={() => map.closeSheet()}
        />
      )}
      {isFiltering && <LeadFilterSheet map={map} onClose={() => setFiltering(false)} />}
    </Screen>
  );
}

function NoLeads() {
  return (
    <View style={styles.middle} pointerEvents="none">
      <View style={styles.note}>
        <Text variant="emphasis">暂无线索客户</Text>
        <Text variant="small" color={colors.textMuted} align="center">
          在「线索客户名单」中添加客户后，会出现在这里
        </Text>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  map: { flex: 1 },
  counts: {
    flexDirection: 'row',
    backgroundColor: colors.surface,
    borderTopWidth: 1,
    borderTopColor: colors.border,
  },
  legend: {
    position: 'absolute',
    top: BELOW_SEARCH_BAR,
    left: space.m,
    right: MAP_BUTTON_COLUMN_WIDTH,
    alignItems: 'flex-start',
    gap: space.s,
  },
  buttons: { position: 'absolute', top: BELOW_SEARCH_BAR, right: space.m, gap: space.s },
  middle: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    // Keeps a long note between the legend and the buttons.
    paddingHorizontal: MAP_BUTTON_COLUMN_WIDTH,
  },
  note: {
    alignItems: 'center',
    gap: space.xs,
    padding: space.l,
    backgroundColor: colors.surface,
    borderRadius: radius.card,
    ...shadow.float,
  },
});
