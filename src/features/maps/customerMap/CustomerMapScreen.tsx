import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { UNKNOWN_FIGURE } from '@/core/lib/figures';
import { useWatched } from '@/core/lib/Watched';
import { useOnFocus } from '@/core/navigation/focus';
import { useNetBack, useSafeRouter } from '@/core/navigation/safeRouter';
import { lookUp } from '@/records/base/fields';
import { FailurePill, StaleDataPill } from '@/records/base/answers/Unanswered';
import { useOnDataOutdated } from '@/records/upkeep/useOnDataOutdated';
import { MAP_BUTTON_COLUMN_WIDTH, MapButton, MapLegend, MapPill, Screen, SoftCover, space } from '@/ui';

import { BELOW_SEARCH_BAR, MapSearchBar } from '../page/MapSearchBar';
import { MapView } from '../page/MapView';
import { useWebKey } from '../page/useWebKey';
import { CustomerMapCard } from './card/CustomerMapCard';
import { CustomerMap } from './CustomerMap';
import { generateAmapHtml } from './drawing/page';
import { activeCount } from './filters/conditions';
import { CustomerFilterSheet } from './filters/CustomerFilterSheet';
import { scopePillText } from './filters/scopes';
import { NoAddressDialog } from './NoAddressDialog';
import { idOf } from './rows/pickers';

export function CustomerMapScreen() {
  const router = useSafeRouter();
  const goBack = useNetBack('/');
  const webKey = useWebKey();
  const [map] = useState(() => new CustomerMap());
  const data = useWatched(map.rows);
  const { markers, plotted, legend, conditions, selectedIds, card, snapshot, location, isLocated } =
    useWatched(map);
  const [isSearching, setSearching] = useState(false);
  const [sheet, setSheet] = useState<'filter' | 'noAddress' | null>(null);

  useEffect(() => {
    void map.start();
    return () => map.close();
  }, [map]);
  useOnFocus(() => {
    map.setFocus(true);
    return () => map.setFocus(false);
  });

  useOnDataOutdated(map.renew);

  const openDetail = (id: string) => router.push('/customer-detail', { id });
  const closeSheet = () => setSheet(null);
  const initialHtml = webKey === null ? null : generateAmapHtml(webKey);
  const hasSelection = selectedIds.length > 0;
  const scopeText = scopePillText(data);
  const hasNone = data.mapCustomers.length + data.noAddrRows.length === 0;
  const isUnknown = hasNone && (data.isLoading || !data.isWhole);
  // Customers cached from a list, and not from the map, may have no positions.
  const isCounted = data.isWhole || plotted.length > 0;

  return (
    <Screen still>
      <MapView
        title="客户分布"
        html={initialHtml}
        onReady={(send) => map.page.attach(send)}
        onMessage={(message) => map.handleMessage(message, openDetail)}
      />
      <View style={styles.counts} pointerEvents="box-none">
        {isUnknown ? (
          !data.isLoading && <FailurePill onRetry={map.renew} />
        ) : (
          <>
            {!data.isWhole && <StaleDataPill onRetry={map.renew} />}
            <MapPill text={`地图共 ${isCounted ? plotted.length : UNKNOWN_FIGURE} 个客户`} />
            {data.isGeocoding && <MapPill text="正在查找更多客户的位置…" />}
            {data.hasGeocodingFailed && <FailurePill onRetry={map.renew} />}
          </>
        )}
        {data.noAddrRows.length > 0 && (
          <MapPill
            text={`${data.noAddrRows.length} 个客户未填地址 · 查看`}
            tone="warning"
            onPress={() => setSheet('noAddress')}
          />
        )}
      </View>
      <View style={styles.buttons} pointerEvents="box-none">
        <MapButton icon="location-crosshairs" label="定位" onPress={() => map.locate()} />
        <MapButton
          icon="street-view"
          label="附近"
          active={hasSelection}
          onPress={() => map.handleFindNearby()}
        />
        <MapButton
          icon="sliders"
          label="筛选"
          count={activeCount(conditions, location)}
          onPress={() => setSheet('filter')}
        />
        {scopeText !== '' && <MapPill text={scopeText} tone="primary" />}
        {hasSelection && <MapButton icon="xmark" label="清除" onPress={() => map.handleClearSelection()} />}
      </View>
      <View style={styles.bottom} pointerEvents="box-none">
        {!isSearching && !isUnknown && isCounted && <MapLegend {...legend} />}
        {hasSelection && (
          <MapPill text={`已选择 ${selectedIds.length} 个客户`} tone="primary" icon="circle-check" />
        )}
      </View>
      {(data.isLoading || !isLocated) && (
        <SoftCover text={isLocated ? '加载地图中...' : '正在获取当前位置...'} />
      )}
      <MapSearchBar
        items={markers}
        onPick={(marker) => map.pick(marker)}
        onBack={goBack}
        onOpenChange={setSearching}
      />

      {card && (
        <CustomerMapCard
          row={card}
          followup={lookUp(snapshot, idOf(card))}
          user={data}
          location={location}
          onClose={() => map.closeCard()}
        />
      )}
      {sheet === 'filter' && <CustomerFilterSheet map={map} onClose={closeSheet} />}
      {sheet === 'noAddress' && (
        <NoAddressDialog
          rows={data.noAddrRows}
          onOpen={({ id, isDraft }) =>
            isDraft ? router.push('/customer-create', { editId: id }) : openDetail(id)
          }
          onClose={closeSheet}
        />
      )}
    </Screen>
  );
}

const styles = StyleSheet.create({
  counts: {
    position: 'absolute',
    top: BELOW_SEARCH_BAR,
    left: space.m,
    right: MAP_BUTTON_COLUMN_WIDTH,
    flexDirection: 'row',
    flexWrap: 'wrap',
    gap: space.s,
  },
  buttons: {
    position: 'absolute',
    top: BELOW_SEARCH_BAR,
    right: space.m,
    maxWidth: '40%',
    alignItems: 'flex-end',
    gap: space.s,
  },
  // Leaves room for the scale and the buttons of the page.
  bottom: {
    position: 'absolute',
    bottom: space.xxl,
    left: space.m,
    right: MAP_BUTTON_COLUMN_WIDTH,
    alignItems: 'flex-start',
    gap: space.s,
  },
});
